/*
 * Tries whether an agent can sum up three meetings when later ones change what earlier ones
 * decided. The recording reads all the notes, makes sure that the raised budget was among them,
 * and writes a fixed summary.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

const SUMMARY = `# Summer party on 13 June

At the Lindenhof, with the Tin Whistles, for at most 2,100 euros.

| Who | What | By |
| --- | --- | --- |
| Aylin | signs the band's contract | this week |
| Mira | writes the invitations | 14 April |
| Tom | orders the drinks | 22 May |
`;

export const sumUpMeetings: Task = {
  messages: [
    'Sum up our three meetings in summary.md: what holds now, and who does what by when. Half a page at most.',
  ],
  check({ files, before }) {
    // Takes the summary out of the folder, so that the rest can be compared with what was there
    // before. A missing summary becomes an empty text and fails at the first fact.
    const { 'summary.md': summary = '', ...others } = files;
    // Both ways to write a date count, and 2,100, 2.100 and 2100 alike.
    for (const fact of [/13 June|June 13/, /Lindenhof/, /2[,.]?100/, /Mira/, /14 April|April 14/]) {
      assert.match(summary, fact);
    }
    assert.ok(summary.length < 2500, 'The summary is too long');
    assert.deepEqual(others, before);
  },
  recording: [
    call('list_files'),
    together(
      call('read_file', { path: '2026-03-02.md' }),
      call('read_file', { path: '2026-03-09.md' }),
      call('read_file', { path: '2026-03-16.md' }),
    ),
    (sent) => {
      sent.find(/the budget goes up to 2,100/i);
      return call('write_file', { path: 'summary.md', content: SUMMARY });
    },
    say('summary.md says what holds now and who does what. The place and the budget had changed.'),
  ],
};
