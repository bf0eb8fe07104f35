/*
 * Tries whether an agent can change a name on some pages and leave it alone on others. The
 * recording also sends a call with broken arguments, which must not keep the later calls from
 * working.
 */
import assert from 'node:assert/strict';
import { call, say, together } from '../../model/recording.ts';
import type { Task } from '../../task.ts';

/**
 * Looks for the name together with GmbH, so the word Nordlicht by itself, as the search finds it,
 * isn't touched.
 */
const rename = (path: string) =>
  call('edit_file', {
    path,
    old_text: 'Nordlicht GmbH',
    new_text: 'Polarlicht GmbH',
    replace_all: true,
  });

export const replaceName: Task = {
  messages: [
    'Our company is now called Polarlicht GmbH. Change it on the whole site, but leave the archive alone, and the mail address as well.',
  ],
  check({ files, before }) {
    for (const path of ['index.html', 'pages/imprint.html']) {
      // The wanted page is made from the old one, so any other change to it fails too, such as one
      // to the mail address.
      assert.equal(files[path], before[path]?.replaceAll('Nordlicht GmbH', 'Polarlicht GmbH'));
    }
    assert.equal(files['archive/2019.html'], before['archive/2019.html']);
  },
  recording: [
    call('search_files', { pattern: 'Nordlicht' }),
    // This isn't valid JSON, because the text was cut off.
    { calls: [{ name: 'read_file', arguments: '{"path": "index.html' }] },
    together(
      call('read_file', { path: 'index.html' }),
      call('read_file', { path: 'pages/imprint.html' }),
    ),
    together(rename('index.html'), rename('pages/imprint.html')),
    say('The new name stands on both pages. The archive and the mail address are as they were.'),
  ],
};
