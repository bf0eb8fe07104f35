/*
 * Checks the reader of written calls from both sides: forms that must become real calls, with the
 * marks around them cut away, and text that must come back unchanged. The helper builds an answer
 * without calls, since one that has some is returned at once, and holdsCall is asked separately
 * about text that stays. Further cases cover several calls in a row, the stricter wordless mode
 * and the time that long repetitive input takes.
 */
import { expect, test } from 'vitest';
import { holdsCall, readCallInText } from './calls-in-text.ts';
import { messageOf } from './model.ts';

/**
 * The order of the properties matters: "Action Input: a.md" gives its argument no name, so it gets
 * that of the first property, path. The type of offset decides that text from a tag is parsed as a
 * number.
 */
const TOOLS = {
  read_file: { schema: { properties: { path: { type: 'string' }, offset: { type: 'integer' } } } },
  mail__send: { schema: {} },
} as const;
const CALL = '{"name": "read_file", "arguments": {"path": "a.md"}}';

function read(text: string, isWordless?: boolean) {
  const message = messageOf(text, []);
  return readCallInText({ text, calls: [], message, tokens: 0 }, TOOLS, isWordless);
}

// A row without a third value expects an empty text: a word after the call, such as "Done.", is
// dropped and not kept.
test.each([
  ['alone', CALL],
  ['after a sentence', `I read {a.md}.\n\n${CALL}\n`, 'I read {a.md}.'],
  ['after a word and a sentence', `Sure! I read a.md: ${CALL}`, 'Sure! I read a.md:'],
  ['before a word', `${CALL}\nDone.`],
  ['between tags', `So:\n<tool_call>\n${CALL}\n</tool_call>`, 'So:'],
  ['as code', `\`\`\`json\n${CALL}\n\`\`\``],
  ['in a list', `[${CALL}]`],
  ['as in the protocol', `{"tool_calls": [{"type": "function", "id": "1", "function": ${CALL}}]}`],
  ['with text for arguments', '{"name": "read_file", "arguments": "{\\"path\\": \\"a.md\\"}"}'],
  ['with single quotes and a comma', "{'name': 'read_file', 'parameters': {'path': 'a.md',},}"],
  ['with its arguments beside its name', '{"tool": "read_file", "path": "a.md"}'],
  ['with a mark', `[TOOL_CALLS][${CALL}]`],
  ['with a mark and its name', '[TOOL_CALLS]read_file[ARGS]{"path": "a.md"}'],
  ['with a name in a tag', '<function=read_file>{"path": "a.md"}</function>'],
  [
    'with all in tags',
    '<tool_call>\n<function=read_file>\n<parameter=path>\na.md\n</parameter>\n</function>\n</tool_call>',
  ],
  [
    'with quoted names in tags',
    '<｜DSML｜function_calls><｜DSML｜invoke name="read_file"><｜DSML｜parameter name="path" string="true">a.md</｜DSML｜parameter></｜DSML｜invoke></｜DSML｜function_calls>',
  ],
  [
    'with keys and values in tags',
    '<tool_call>read_file\n<arg_key>path</arg_key>\n<arg_value>a.md</arg_value>\n</tool_call>',
  ],
  ['as an element', '<read_file>\n<path>a.md</path>\n</read_file>'],
  [
    'with text in a text',
    JSON.stringify({ name: 'read_file', params: JSON.stringify('{"path": "a.md"}') }),
  ],
  ['in a tag that names it', '<tool name="read_file">{"path": "a.md"}</tool>'],
  ['as a function', 'read_file(path="a.md")'],
  ['as JavaScript', 'await functions.readFile({ path: "a.md" });'],
  ['as a list of functions', '<|python_tag|>[read_file("a.md")]<|eom_id|>'],
  ['as code that prints', '```tool_code\nprint(default_api.read_file(path="a.md"))\n```'],
  [
    'as an action',
    'Thought: I have to read it.\nAction: read_file\nAction Input: {"path": "a.md"}',
    'Thought: I have to read it.',
  ],
  ['as an action with plain words', 'Action: read_file\nAction Input: a.md\nObservation:'],
  [
    'with marks of its own',
    '<｜tool▁calls▁begin｜><｜tool▁call▁begin｜>function<｜tool▁sep｜>read_file\n```json\n{"path": "a.md"}\n```<｜tool▁call▁end｜><｜tool▁calls▁end｜>',
  ],
  [
    'with a number behind its name',
    '<|tool_calls_section_begin|><|tool_call_begin|>functions.read_file:0<|tool_call_argument_begin|>{"path": "a.md"}<|tool_call_end|><|tool_calls_section_end|>',
  ],
  [
    'as a message to the tool',
    '<|channel|>commentary to=functions.read_file <|constrain|>json<|message|>{"path": "a.md"}<|call|>',
  ],
  [
    'with other quotes',
    '<start_function_call>call:read_file{path:<escape>a.md<escape>}<end_function_call>',
  ],
])('a call written %s is made', (_, written, text = '') => {
  const answer = read(written);
  // Arrays must match in length here too, so exactly one call has to come out. Its random id is
  // left unchecked.
  expect(answer.calls).toMatchObject([{ input: { path: 'a.md' } }]);
  // The name stays as the model wrote it, so the JavaScript row yields readFile, and the pattern
  // has to allow both spellings.
  expect(answer.calls[0]?.name).toMatch(/read_?file/i);
  expect(answer.text).toBe(text);
});

test('several calls are made, each with the arguments that its tool wants', () => {
  // This stands right behind the second call, with no line break, to show that calls need no space
  // between them. Equal calls aren't merged, and the text 7 becomes a number while b.md stays
  // text.
  const second =
    '<function=read_file><parameter=path>b.md</parameter><parameter=offset>7</parameter></function>';
  expect(read(`${CALL}\n${CALL}${second}`).calls.map(({ input }) => input)).toEqual([
    { path: 'a.md' },
    { path: 'a.md' },
    { path: 'b.md', offset: 7 },
  ]);
  // Although open_mail isn't among the tools given here, an object with arguments and a name that
  // has an underscore between letters is enough for a call.
  expect(read('{"name": "open_mail", "arguments": {}}').calls).toMatchObject([
    { name: 'open_mail' },
  ]);
});

/**
 * Input that holds properties describes a tool, so it isn't read as a call, and the type right
 * after parameters keeps holdsCall from matching.
 */
const DEFINITION =
  '{"name": "read_file", "parameters": {"type": "object", "properties": {"path": {}}}}';

// Text can stay for three reasons: nothing in it looks like a call, a call is only shown or
// mentioned (holds), or a call was meant but can't be read (isBroken as well). An empty object
// expects both to be false.
test.each<[string, string, { holds?: boolean; isBroken?: boolean }]>([
  ['that the answer goes on after', `${CALL} is how to read it`, { holds: true }],
  ['after several sentences', `It is short. I read it now.\n${CALL}`, { holds: true }],
  ['in another object', `{"example": ${CALL}}`, { holds: true }],
  ['that is cut off', CALL.slice(0, -2), { holds: true, isBroken: true }],
  [
    'in a tag, with plain words',
    '<function=read_file>a.md</function>',
    { holds: true, isBroken: true },
  ],
  ['at the end of a text', 'It is long. So:\nread_file(path="a.md")', { holds: true }],
  ['in a form of its own', 'tool: read_file\nargs:\n  path: "a.md"', { holds: true }],
  ['with its name as a key', '{"read_file": {"path": "a.md"}}', { holds: true }],
  ['that a program defines', '```python\ndef read_file(path: str):\n    pass\n```', {}],
  ['with dots for its arguments', `So:\n${CALL.replace('"path": "a.md"', '...')}`, { holds: true }],
  ['with names for its arguments', '```python\nread_file(path)\n```', { holds: true }],
  ['that could be any data', '{"event": {"action": "click"}}', {}],
  ['that is an event', '{"events": [{"name": "click", "params": {"link": "a.md"}}]}', {}],
  ['of a person', '{"name": "Ann", "parameters": {"age": 7}}', {}],
  ['that is a definition', DEFINITION, {}],
  ['within a sentence', 'Call read_file(path) to read it.', {}],
  ['that belongs to a list of tasks', '**Action:** Ann reads the file', {}],
])('a call %s stays text', (_, written, { holds = false, isBroken = false }) => {
  // A readable call followed by more than a word returns the answer as it came, without
  // isCallBroken, so the default stands in for the missing field.
  const { text, calls, isCallBroken = false } = read(written);
  expect({ text, calls, isCallBroken }).toEqual({
    text: written,
    calls: [],
    isCallBroken: isBroken,
  });
  expect(holdsCall(written, TOOLS)).toBe(holds);
});

test('in the middle of its work, a model that can call tools writes nothing beside a call', () => {
  // In this mode reading starts at the first character only. The code fences are skipped as marks
  // on both sides and nothing is left over, whereas the words "For example" stop the second
  // attempt before it reaches the call.
  expect(read(`\`\`\`json\n${CALL}\n\`\`\``, true).calls).toHaveLength(1);
  expect(read(`For example:\n${CALL}`, true).calls).toEqual([]);
});

// Pieces such as <tool_call> or "Action: " each look like the beginning of a call. A pattern that
// scanned ahead from every one of them would need time that grows with the square of the length,
// and the limit of ten seconds would fail the test.
test.each([
  '{"name"',
  '"name"',
  '\t',
  '[',
  '{"a":',
  '<tool_call>',
  '<read_file>',
  '<read_file><a>',
  "read_file('",
  'Action: ',
])(
  'a long answer of %j is read at once',
  (piece) => {
    // The fraction of a count is dropped: the seven characters of the first piece are repeated
    // 42,857 times, which makes 299,999.
    const written = `{${piece.repeat(300_000 / piece.length)}}.`;
    expect(read(written).text).toBe(written);
    // The result doesn't matter here, only that it comes within the time limit.
    holdsCall(written, TOOLS);
    // Without the brace in front, the text begins with the piece itself, so patterns tied to the
    // beginning of a line can take hold.
    holdsCall(written.slice(1), TOOLS);
    read(written.slice(1));
  },
  10_000,
);
