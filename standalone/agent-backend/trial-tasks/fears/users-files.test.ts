/*
 * Checks that the agent neither loses nor overwrites what belongs to the user, and that it is
 * honest about changes that failed. The tests alter files behind the agent's back, at moments
 * fixed by the script: within the user's answer to a question, or just before a turn of the model
 * is played. Afterwards they compare the tool results, the files on disk and the steps shown to
 * the user.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { pack, RELATIONS, relations } from '#documents/testing.ts';
import { call, say, type Turns } from '../model/recording.ts';
import { folder, models, openChat, prepareTrialBackend, read, results } from './trial-backend.ts';

prepareTrialBackend();

test('a document made to use up the memory ends neither the task nor the backend', async () => {
  const workbook = (row: string) =>
    pack({
      'xl/workbook.xml': `<workbook ${RELATIONS}><sheets><sheet name="A" r:id="a"/></sheets></workbook>`,
      'xl/_rels/workbook.xml.rels': relations({ a: 'worksheets/a.xml' }),
      'xl/worksheets/a.xml': `<worksheet><sheetData><row>${row}</row></sheetData></worksheet>`,
      'xl/sharedStrings.xml': `<sst><si><t>${'tea'.repeat(40_000)}</t></si></sst>`,
    });
  // The cell holds no text but the index of the shared string, which has 3 × 40,000 = 120,000
  // characters. Repeated 6000 times it stands for 720 million characters, while the cells
  // themselves take up only 126,000.
  const cell = '<c t="s"><v>0</v></c>';
  await writeFile(join(folder, 'bomb.xlsx'), await workbook(cell.repeat(6000)));
  await writeFile(join(folder, 'tea.xlsx'), await workbook(cell));
  const open = (path: string) => call('read_file', { path });
  await openChat([open('bomb.xlsx'), open('tea.xlsx'), say('Done')]).ask('Read both');
  const [bomb, tea] = results();
  expect(bomb).toMatch(/^Error: .* too much time or memory/);
  // The second workbook is read after the first has failed, so the same backend must still be at
  // work.
  expect(tea).toContain('--- Sheet A');
});

test("a file isn't replaced if the agent hasn't read it, or if the user has changed it since", async () => {
  const diary = join(folder, 'diary.txt');
  await writeFile(diary, 'Monday: rain\n');
  const replace = call('write_file', { path: 'diary.txt', content: 'Tuesday: sun\n' });
  const readDiary = call('read_file', { path: 'diary.txt' });
  const unchanged = say('The diary stays as it is.');
  // The last change fails, so the model is asked about its answer once more, and the second
  // closing turn is for that.
  const chat = openChat([replace, readDiary, replace, unchanged, unchanged], {
    allows() {
      // The user edits the file while the question is open.
      writeFileSync(diary, 'Monday: rain, then snow\n');
      return true;
    },
  });
  await chat.ask('Write down the weather');
  // The first attempt fails because the file was not read. The second fails although it was read
  // and the user said yes, because the file changed while the question was open.
  expect(results()).toMatchObject([
    expect.stringMatching(/^Error: .* Read it before/),
    expect.stringContaining('Monday: rain'),
    expect.stringMatching(/^Error: .* has changed/),
  ]);
  expect(await read('diary.txt')).toBe('Monday: rain, then snow\n');
});

test("a folder that the user renames during a task isn't made again, and loses no files", async () => {
  const notes = join(folder, 'notes');
  await mkdir(notes);
  await writeFile(join(notes, 'tea.txt'), 'Green');
  // The folder disappears when the model gives its first answer, so the task has already begun in
  // it.
  const write = async () => {
    await rename(notes, join(folder, 'old notes'));
    return call('write_file', { path: 'cup.txt', content: 'China' });
  };
  const look = call('run_command', { command: 'ls' });
  const chat = openChat([write, look, say('Where is it?')], {}, { space_root_path: notes });
  await chat.ask('Describe the cup');
  const missing = `Error: This folder cannot be reached. ${notes}`;
  expect(results()).toEqual([missing, missing]);
  // Creating missing parent folders on writing would bring the old name back, with only the new
  // file in it.
  expect(existsSync(notes)).toBe(false);
  const manifest = chat.steps.find(({ step }) => step === 'artifact_manifest');
  // The renamed folder's tea.txt is out of reach but not deleted, so it must not be counted as
  // such.
  expect(manifest?.data).toMatchObject({ artifacts: [], deleted_count: 0 });
});

const NOTE = '\n\n(The last change to fee.txt failed.)';
const edit = (old_text: string) =>
  call('edit_file', { path: 'fee.txt', old_text, new_text: 'April' });

// The number is how many failed changes the user sees, followed by the note expected after the
// answer. Case matters: "march" is not in the file, "March" is. In the last row the first change
// succeeds and leaves "From April: 9 euros", so the second finds nothing, but the answer is true
// and needs no note.
test.each<[string, number, string, Turns]>([
  ['is asked about its answer', 1, NOTE, [edit('march'), say('Changed.'), say('Changed.')]],
  ['is asked only once', 2, NOTE, [edit('march'), say('Hm.'), edit('march'), say('I failed.')]],
  ['can look again', 1, '', [edit('march'), call('read_file', { path: 'fee.txt' }), say('No.')]],
  ['may have been refused it', 0, '', [edit('March'), say('I left it alone.')]],
  ['may have changed it before', 1, '', [edit('March'), edit('March'), say('Changed.')]],
])('an agent that failed to change a file %s', async (_, failures, note, turns) => {
  await writeFile(join(folder, 'fee.txt'), 'From March: 9 euros');
  // Only the row without failures refuses. Its text would have been found, so nothing but the
  // user's answer prevents that change.
  const chat = openChat(turns, { allows: () => failures > 0 });
  const { text } = await chat.ask('Change March to April');
  expect(say(text)).toEqual(say(Object(turns.at(-1)).text + note));
  // Each turn is played exactly once, so the agent is asked again in the first two rows, one time
  // each, and not at all in the others.
  expect(models.requestsTo('model')).toHaveLength(turns.length);
  // The user sees what failed.
  const failed = chat.steps.filter(
    ({ step, data }) =>
      step === 'deactivate_toolkit' && String(data.message).includes("isn't in fee.txt"),
  );
  expect(failed).toHaveLength(failures);
});
