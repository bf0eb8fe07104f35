/*
 * Checks which name and description a Markdown file gets, and how a file's extension, first bytes
 * and size decide what it is read as.
 */
import { expect, test } from 'vitest';
import { describeMarkdown, readSkillFile } from './skill-file.ts';

// "## When" is no title, so the third row falls back to the file name, losing only its last
// extension.
test.each([
  ['x.md', '---\nname: A\ndescription: b\n---\n# C', 'A', 'b'],
  ['plan.md', '# Weekly plan\n\n## When\n\n  On Mondays.', 'Weekly plan', 'On Mondays.'],
  ['plan.v2.md', '## When\n## Where', 'plan.v2', ''],
  ['plan.md', 'On Mondays.', 'plan', ''],
])('%s with %j is the skill "%s"', (file, text, name, description) => {
  expect(describeMarkdown(file, text)).toMatchObject({ name, description });
});

const MIB = 1024 * 1024;
const zeros = (size: number) => new Uint8Array(size);

// The limits are inclusive: 50 MiB passes and one byte more doesn't. A .zip is believed by its
// name, a .skill only by its first four bytes.
test.each([
  ['Skill.ZIP', 'PK', { archive: expect.anything() }],
  ['a.skill', 'PK\x03\x04…', { archive: expect.anything() }],
  ['a.skill', '---\n', { markdown: '---\n' }],
  ['a.md', Uint8Array.from([0xff, 0xfe, 0x54, 0, 0xe9, 0]), { markdown: 'Té' }],
  ['a.md', Uint8Array.from([0xe9, 0x54]), { markdown: 'éT' }],
  ['notes.TXT', 'PK', 'other-type'],
  ['a.md', zeros(MIB + 1), 'markdown-too-large'],
  ['a.zip', zeros(50 * MIB), { archive: expect.anything() }],
  ['a.zip', zeros(50 * MIB + 1), 'archive-too-large'],
])('%s is read by what it is', async (name, content, expected) => {
  expect(await readSkillFile(new File([content], name))).toEqual(expected);
});
