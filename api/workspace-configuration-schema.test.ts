/*
 * Checks that damage is found, and that mending takes away no more than it must. Each case damages
 * a profile built from an empty one and compares the mended result with what was sound in it.
 */
import { expect, test } from 'vitest';
import { newConfiguration } from '../standalone/agent-backend/profiles/configurations.ts';
import type { WorkspaceConfiguration } from './workspace-configuration.ts';
import { findDamage, withoutDamage } from './workspace-configuration-schema.ts';

const EMPTY = newConfiguration('Space');
/**
 * The unknown agent and the extra field are no damage, so this entry has to come through
 * unchanged.
 */
const skill = { ref: 'bundle://skills/tea/SKILL.md', assignTo: ['nobody'], colour: 'green' };
const variable = { name: 'KEY', required: true, sensitive: true };

test.each<[string, object[], object]>([
  ['environment', [variable], { name: 'KEY' }],
  ['context', [{ id: 'a', kind: 'inline' }], { id: 'a', kind: 'inline', content: 1 }],
  ['agents', [{ id: 'a', role: 'b', modelProfile: 'c' }], { id: 'a' }],
  ['skills', [skill, skill], { ref: 'a' }],
  ['connectors', [], { id: 'a', connector: 'b', connectionSlot: 'c' }],
  ['mcpServers', [], { id: 'a', definition: 'b', assignTo: [] }],
])('a damaged entry among the %s is found, and can be left out alone', (part, whole, damaged) => {
  const profileWith = (entries: (object | null)[]) => {
    const value = part === 'environment' ? { variables: entries } : entries;
    return { ...EMPTY, spec: { ...EMPTY.spec, [part]: value } };
  };
  expect(findDamage(profileWith(whole))).toEqual([]);
  // Bad entries stand at both ends, so the sound ones change their indexes: with two skills, 0 and
  // 3 go, 1 and 2 stay.
  const profile = profileWith([damaged, ...whole, null]) as WorkspaceConfiguration;
  expect(findDamage(profile)).not.toEqual([]);
  expect(withoutDamage(profile, EMPTY)).toEqual(profileWith(whole));
});

test('what a profile can’t be without is replaced', () => {
  const { git, instructions, ...spec } = EMPTY.spec;
  // The fast model is dropped, as the empty profile has none to replace it; the default one only
  // gets its missing effort.
  const models = { default: { modelRef: 'fine' }, fast: null };
  const damaged = { metadata: { name: 'Tea' }, spec: { ...spec, models, instructions: [] } };
  expect(withoutDamage(damaged as never, EMPTY)).toEqual({
    metadata: { ...EMPTY.metadata, name: 'Tea' },
    spec: {
      ...EMPTY.spec,
      models: { default: { modelRef: 'fine', thinkingEffort: 'medium' } },
    },
  });
  // Here the damage is the document itself, so nothing of it is kept.
  expect(withoutDamage(null as never, EMPTY)).toEqual(EMPTY);
});
