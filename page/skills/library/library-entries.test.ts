/*
 * Checks how library entries are named, identified, sorted and filtered. One list, built from two
 * skills of this computer and the profiles of two Spaces, serves both tests, which only read it.
 */
import { expect, test } from 'vitest';
import type { SkillRecord } from '../skills-store.ts';
import {
  buildSkillLibraryEntries,
  filterSkillLibrary,
  type SpaceProfile,
} from './library-entries.ts';

/**
 * Without a skillDirName, the entry id falls back to the record's id, which here equals the name:
 * `global:Coffee`.
 */
const skill = (name: string, more: Partial<SkillRecord> = {}) =>
  ({
    id: name,
    name,
    description: `Makes ${name}`,
    enabled: true,
    scope: { isGlobal: true, selectedAgents: [] },
    ...more,
  }) as SkillRecord;

const profile = (id: string, ...refs: string[]) =>
  ({
    space: { id, name: `Space ${id}` },
    draft: { document: { spec: { skills: refs.map((ref) => ({ ref, assignTo: [] })) } } },
  }) as unknown as SpaceProfile;

/**
 * Space 1 lists the same pots reference at positions 0 and 2, so both ids need a suffix. Space 2
 * has it once and gets none. The spelling `skill.MD` shows that case doesn't matter when the file
 * name is cut off.
 */
const ENTRIES = buildSkillLibraryEntries(
  [skill('Tea', { skillDirName: 'tea', isExample: true }), skill('Coffee', { enabled: false })],
  [
    profile(
      '1',
      'bundle://skills/pots/skill.MD',
      'registry://skills/cups@1.0',
      'bundle://skills/pots/skill.MD',
    ),
    profile('2', 'bundle://skills/pots/SKILL.md'),
  ],
);

test('the library lists skills of this computer and of Spaces, each with its own id', () => {
  // Sorted by name and then by id. The collator puts "cups" between "Coffee" and "pots", where a
  // plain comparison of strings would put all capitals first.
  expect(ENTRIES.map(({ name, id, kind }) => [name, id, kind])).toEqual([
    ['Coffee', 'global:Coffee', 'global'],
    ['cups@1.0', 'space:1:registry://skills/cups@1.0', 'space'],
    ['pots', 'space:1:bundle://skills/pots/skill.MD:assignment-0', 'space'],
    ['pots', 'space:1:bundle://skills/pots/skill.MD:assignment-2', 'space'],
    ['pots', 'space:2:bundle://skills/pots/SKILL.md', 'space'],
    ['Tea', 'global:tea', 'builtin'],
  ]);
});

// The argument types are taken from filterSkillLibrary without its first parameter, so the rows
// follow its signature.
test.each<
  [
    string,
    Parameters<typeof filterSkillLibrary> extends [unknown, ...infer Rest] ? Rest : never,
    string,
  ]
>([
  ['a text in the description', [' MAKES t', 'all'], 'Tea'],
  ['the name of a Space', ['space 1', 'all'], 'cups@1.0 pots pots'],
  ['a kind', ['', 'builtin'], 'Tea'],
  ['a status', ['', 'all', 'disabled'], 'Coffee'],
  ['skills of profiles', ['pots', 'all', 'profile'], 'pots pots pots'],
  ['one Space', ['', 'all', 'all', '2'], 'pots'],
  ['an unknown status', ['', 'all', 'lost'], ''],
])('%s narrows the list', (_, filter, names) => {
  expect(
    filterSkillLibrary(ENTRIES, ...filter)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(names);
});
