/*
 * Checks that the header of a skill survives being read, written, completed and renamed.
 * Hand-written tables cover odd headers, two tests with time limits cover long ones, and generated
 * names and descriptions go through writer and reader. The reader remembers parsed headers for the
 * whole module, so all these tests share that memory. Two tables at the end fix how names and user
 * ids are converted.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import {
  buildSkillMarkdown,
  completeSkillMarkdown,
  parseSkillMarkdown,
  renameSkillMarkdown,
  splitFrontMatter,
} from './skill-markdown.ts';
import { sanitizeUserIdPart, toSkillDirName } from './skill-names.ts';

// In "Use when: always" the second colon is an error in YAML, so the lenient field reader takes
// over, which also lowercases the keys. The `name: x` under `metadata` is indented and must not
// replace `a`.
test.each<[string, object | null]>([
  ['---\nname: a\ndescription: b\n---\n\nDo it', { name: 'a', description: 'b', body: 'Do it' }],
  [
    '\uFEFF\n---\r\nname: a\r\ndescription: >-\r\n  two\r\n  lines\r\n---\r\nx',
    { description: 'two lines' },
  ],
  [
    '---\nName: a\nDescription: Use when: always\n---',
    { name: 'a', description: 'Use when: always' },
  ],
  [
    '---\nname: a\ndescription: >-\r\n  Use when:\r\n\r\n  always\r\nmetadata:\n  name: x\nargument-hint: [file] [page]\n---',
    { name: 'a', description: 'Use when: always' },
  ],
  ['---\nname: a\ndescription: {{purpose}}\n---', { description: '{{purpose}}' }],
  ['---\nname: a\ndescription: "C:\\x and \\"y\\""\n---', { description: 'C:\\x and "y"' }],
  ['---\nname: a\n---', null],
  ['---\nname: a\ndescription: b', null],
  ['Do it', null],
])('%j is read as %o', (text, expected) => {
  const skill = parseSkillMarkdown(text);
  // Compares just the fields that the row lists.
  if (expected) expect(skill).toMatchObject(expected);
  else expect(skill).toBeNull();
});

test('a long header is read at once, and stays as it is', { timeout: 20_000 }, () => {
  const fields = Array.from({ length: 20_000 }, (_, index) => `k${index}:`).join('\n');
  // Each `k` field occurs twice, which strict YAML refuses, so reading has to pick out the two
  // needed fields and renaming has to accept duplicates.
  const text = `---\n${fields}\nname: a\ndescription: >-\n  two\n  lines\n${fields}\n---\nx`;
  expect(parseSkillMarkdown(text)).toEqual({ name: 'a', description: 'two lines', body: 'x' });
  expect(completeSkillMarkdown(text, { name: '', description: '' }).text === text).toBe(true);
  expect(parseSkillMarkdown(renameSkillMarkdown(text, 'b'))?.name).toBe('b');
});

test('many skills with long headers can be listed again and again', { timeout: 20_000 }, () => {
  const fields = Array.from({ length: 800 }, (_, index) => `k${index}:`).join('\n');
  for (let index = 0; index < 1500; index += 1) {
    const read = parseSkillMarkdown(`---\nname: ${index}\ndescription: b\n${fields}\n---\n`);
    // YAML reads this name as a number, and 0 must not count as missing.
    expect(read?.name).toBe(String(index));
    // Only the whole header tells what this one means.
    const inBraces = `{ name: a, description: b, ${fields.replaceAll(':\n', ', ')} }`;
    // No line begins with `name:`, so the whole header is parsed, once. The later rounds find it
    // remembered.
    expect(parseSkillMarkdown(`---\n${inBraces}\n---\n`)?.name).toBe('a');
  }
});

test('a name and a description are read back as written, whatever they contain', () => {
  // Cleans the text as the writer does, since line breaks couldn't come back unchanged.
  const line = fc
    .string({ unit: 'binary' })
    .map((text) => text.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').trim());
  const samples = fc.oneof(
    line,
    fc.constantFrom('no', '1.5', '# x', 'a: b', 'C:\\x', 'a "b"', '~', '- x'),
  );
  fc.assert(
    fc.property(samples, samples, (name, description) => {
      const text = buildSkillMarkdown({ name, description, body: 'Do it' });
      // A strict parser must agree, because the module's own reader also accepts broken YAML.
      expect(parse(splitFrontMatter(text).frontmatter ?? '')).toEqual({ name, description });
      expect(parseSkillMarkdown(text)).toEqual({ name, description, body: 'Do it' });
    }),
  );
});

test('a line break does not start another field', () => {
  // Left as it is, the `---` line would end the header early.
  const text = buildSkillMarkdown({
    name: 'a\nexample: true',
    description: 'b\r\n---\nc',
    body: '',
  });
  const { frontmatter } = splitFrontMatter(text);
  expect(parse(frontmatter ?? '')).toEqual({ name: 'a example: true', description: 'b --- c' });
});

test.each([
  [
    '---\nname: a\ndescription: b\nlicense: MIT\n---\nx',
    '---\nname: a\ndescription: b\nlicense: MIT\n---\nx',
  ],
  ['Do it', '---\nname: given\ndescription: "too"\n---\n\nDo it'],
  ['---\nname: a\n---\nx', '---\nname: a\ndescription: "too"\n---\n\nx'],
])('%j is written as %j', (text, written) => {
  // The third row keeps its own name `a` and takes only the description from here.
  const given = { name: 'given', description: 'too' };
  expect(completeSkillMarkdown(text, given).text).toBe(written);
});

test.each([
  ['My: Skill / two', 'My-Skill-two'],
  ['???', 'skill'],
  ['..', 'skill'],
  ['/.', 'skill'],
  ['v1.2', 'v1.2'],
  ['.drafts', 'drafts'],
])('the skill "%s" is in the folder "%s"', (name, folder) => {
  expect(toSkillDirName(name)).toBe(folder);
});

test.each([
  ['a/b', 'a_b'],
  ['jo.doe', 'jo.doe'],
  ['..', null],
  [0, '0'],
  [null, null],
])('the backend knows the user %s as %s', (id, known) => {
  expect(sanitizeUserIdPart(id)).toBe(known);
});
