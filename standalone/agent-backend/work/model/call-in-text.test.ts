/*
 * Checks that a call written as JSON at the end of an answer becomes a real one and leaves the
 * text before it, while an answer that goes on, names an unknown tool or is cut off stays as it
 * was.
 */
import { expect, test } from 'vitest';
import { readCallInText } from './call-in-text.ts';
import { messageOf } from './model.ts';

const TOOLS = { read_file: {} };
const CALL = '{"name": "read_file", "arguments": {"path": "a.md"}}';

function read(text: string) {
  const message = messageOf(text, []);
  return readCallInText({ text, calls: [], message } as never, TOOLS);
}

test.each([
  ['alone', CALL, ''],
  ['after a sentence', `I read {a.md}.\n\n${CALL}\n`, 'I read {a.md}.'],
  ['between tags', `So:\n<tool_call>\n${CALL}\n</tool_call>`, 'So:'],
  ['as code', `\`\`\`json\n${CALL}\n\`\`\``, ''],
])('a call written %s is made', (_, written, text) => {
  const answer = read(written);
  expect(answer.calls).toMatchObject([{ name: 'read_file', input: { path: 'a.md' } }]);
  expect(answer.text).toBe(text);
});

test.each([
  ['that the answer goes on after', `${CALL} is how to read it`],
  ['of an unknown tool', CALL.replace('read_file', 'fly')],
  ['that is cut off', CALL.slice(0, -1)],
])('a call %s stays text', (_, written) => {
  expect(read(written)).toMatchObject({ text: written, calls: [] });
});

test.each(['{"name"', '"name"', '\t'])(
  'a long answer of %j is read at once',
  (piece) => {
    // The search for a call runs before the check for a closing brace, so the full stop at the end
    // doesn't spare the pattern its work on the long text.
    const written = `{${piece.repeat(300_000 / piece.length)}}.`;
    expect(read(written).text).toBe(written);
  },
  10_000,
);
