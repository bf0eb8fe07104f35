/*
 * Checks what is left of a task's steps once `toSharedSteps` has prepared them for anyone with the
 * link, and how `hidePlaces` shortens paths on its own. The cases build raw steps by hand and cast
 * them to `ChatStep`. They search the serialized result, so a secret in an unexpected field fails
 * too, and compare the last step exactly to see what the replacements leave.
 */
import { expect, test } from 'vitest';
import type { ChatStep } from '#api/run-stream.ts';
import { hidePlaces, toSharedSteps } from './shared-steps.ts';

const SECRET = 'the recipe of our best cake';
const FOLDER = '/projects/Our bakery';

/**
 * Returns the start and the end of one tool call, to be spread into a list of steps. The output is
 * the secret unless a case gives another.
 */
function call(toolkit_name: string, method_name: string, input: string, output = SECRET) {
  const data = { toolkit_name, method_name, agent_id: '1', agent_name: 'a', process_task_id: '1' };
  return [
    { step: 'activate_toolkit', data: { ...data, message: input } },
    { step: 'deactivate_toolkit', data: { ...data, message: output } },
  ];
}

test('a shared task tells what was done, but neither the texts of files nor their places', () => {
  // No folder is passed to `toSharedSteps` below, so it is worked out from this file: `path`
  // without `/new/cake.md` at its end leaves `/projects/Our bakery`.
  const file = { filename: 'cake.md', relativePath: 'new/cake.md', path: `${FOLDER}/new/cake.md` };
  const steps = [
    { step: 'confirmed', data: { question: `Look at ${FOLDER}/old.md` } },
    ...call('File Toolkit', 'read file', 'old.md'),
    ...call('Terminal Toolkit', 'shell exec', `cat > new/cake.md <<END\n${SECRET}\nEND`),
    ...call('notes', 'write', JSON.stringify({ text: SECRET })),
    ...call('Browser Toolkit', 'type', `Password: ${SECRET}`),
    ...call('Search Toolkit', 'search web', 'cakes', 'Cakes are good'),
    { step: 'terminal', data: { output: SECRET } },
    {
      step: 'ask',
      data: {
        interaction_type: 'approval',
        question: `Change cake.md?\n\n+ ${SECRET}`,
        target_resources: [file.path],
      },
    },
    { step: 'write_file', data: { file_path: file.path, relative_path: file.relativePath } },
    { step: 'artifact_manifest', data: { artifacts: [{ ...file, asset_ref: { key: SECRET } }] } },
    { step: 'end', data: `It is in ${FOLDER}, in ${FOLDER}/new/cake.md` },
  ] as unknown as ChatStep[];
  const shared = toSharedSteps(steps);
  const text = JSON.stringify(shared);
  expect(text).not.toContain(SECRET);
  expect(text).not.toContain(FOLDER);
  for (const shown of [
    'old.md',
    'cat > new/cake.md',
    'Password',
    'Cakes are good',
    'Change cake.md?',
  ])
    expect(text).toContain(shown);
  // The folder alone becomes a dot; before a separator it disappears together with it.
  expect(shared.at(-1)).toEqual({ step: 'end', data: 'It is in ., in new/cake.md' });
});

test('a shared task tells what agents were answered, but no secrets', () => {
  const exchange = (id: string, question: string, answer: object) => [
    { step: 'ask', data: { interaction_id: id, interaction_type: 'question', question } },
    { step: 'human_reply', data: { interaction_id: id, ...answer } },
  ];
  const steps = [
    { step: 'confirmed', data: { question: 'Write a poem for my site' } },
    ...exchange('1', 'Which rhyme?', { reply: 'AABB' }),
    ...exchange('2', 'What is the password of the site?', { reply: 'tulips' }),
    ...exchange('3', 'Sign in, please. Tell me when it is done.', { reply: 'Done' }),
    ...exchange('4', 'And the passphrase?', { reply: 'correct horse battery staple' }),
    ...exchange('5', 'Who are you?', { decision: { values: { code: 'daisies' } } }),
    ...exchange('6', 'Which one?', { decision: { option_id: 'b', value: 'daisies' } }),
    ...call('Terminal Toolkit', 'shell exec', 'curl -u ann:tulips https://shop.test'),
    { step: 'end', data: 'Done' },
  ] as unknown as ChatStep[];
  const shared = toSharedSteps(steps);
  // `toEqual` ignores undefined keys, so a hidden answer with `option_id: undefined` matches `{}`.
  expect(shared.flatMap(({ step, data }) => (step === 'human_reply' ? data : []))).toEqual([
    { interaction_id: '1', reply: 'AABB' },
    { interaction_id: '2', decision: {} },
    { interaction_id: '3', decision: {} },
    { interaction_id: '4', decision: {} },
    { interaction_id: '5', decision: {} },
    { interaction_id: '6', decision: { option_id: 'b' } },
  ]);
  expect(JSON.stringify(shared)).toContain('curl -u ann:••• https://shop.test');
  // "Done" was withheld as answer 3, but its question contains the word, so it isn't hidden
  // elsewhere.
  expect(shared.at(-1)).toEqual({ step: 'end', data: 'Done' });
});

// The columns are the task's question, earlier messages, the word to look for and, only where it
// must stay, `shown`. In the fourth case no space separates the password from the Chinese text; in
// the fifth only an earlier message tells it.
test.each([
  ['Log in at shop.test with the password tulips', [], 'tulips'],
  ['My password is "red tulips", see order KX-318', [], 'red tulips'],
  ['My password is tulips!2027', [], 'tulips!2027'],
  ['用密码tulips登录shop.test', [], 'tulips'],
  ['Log in as before', ["The password is 'tulips'!"], 'tulips'],
  ['Try order KX-318', [], 'KX-318', 'shown'],
  ['Add a password field', [], 'field', 'shown'],
])('%j, after %j: whoever has the link reads no "%s"', (question, messages, word, shown = '') => {
  const steps = [
    { step: 'confirmed', data: { question } },
    ...call('Browser Toolkit', 'type', 'Repeat your password: daisies'),
    ...call('Browser Toolkit', 'type', 'Colour: yellow'),
    { step: 'end', data: `I used ${word}, and daisies in yellow` },
  ] as unknown as ChatStep[];
  const shared = toSharedSteps(steps, { messages });
  // "daisies" was typed into a password field and "yellow" into an ordinary one, so only the first
  // is hidden.
  expect(shared.at(-1)?.data).toBe(`I used ${shown ? word : '•••'}, and ••• in yellow`);
  expect(JSON.stringify(shared).includes(word)).toBe(shown !== '');
});

// Without a second value the text must come back unchanged. `/Users/ann` has no name left after
// the user's, so only the ellipsis remains. The web address survives because its `/home` follows a
// letter.
test.each([
  ['Read /home/ann/notes/cake.md.', 'Read …/cake.md.'],
  ['cd /Users/ann && ls', 'cd … && ls'],
  ['Sort /bakery/new/cake.md in /bakery', 'Sort new/cake.md in .'],
  ['C:\\Users\\ann\\cake.md and file:///tmp/a/b.txt', '…/cake.md and …/b.txt'],
  ['See https://shop.test/home/ann and GET /api/v1/cakes', undefined],
  ['src/home/page.tsx, ~/data/x or 1/2', undefined],
])('%s', (text, shown = text) => {
  expect(hidePlaces([], '/bakery')(text)).toBe(shown);
});
