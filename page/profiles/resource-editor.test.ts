/*
 * Checks the pure functions that open, change and validate profile entries, along with the
 * suggestion and naming helpers. The tests share one `document` variable, rebuilt before each of
 * them, and the `type` helper writes every intermediate result back to it. An editor keeps the
 * entry's opened state, so continuing with a returned editor differs from opening the entry again.
 */
import { beforeEach, expect, test } from 'vitest';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import {
  humanizeReference,
  nextIndexedId,
  type Resources,
  referenceVersionLabel,
  withoutResources,
} from './document.ts';
import { removeModelProfile, renameModelProfile } from './model-profiles.ts';
import {
  addResource,
  applyEditor,
  type EditorOf,
  editResource,
  isResourceEditorValid,
  type ResourceEditor,
  withQueryText,
} from './resource-editor.ts';
import { withSuggestedSecretSlots, withSuggestedVariables } from './suggestions.ts';

let document: WorkspaceConfiguration;
beforeEach(() => {
  const modelProfile = 'default';
  // Each role has one agent and its own instructions, so either agent owns its instructions when
  // opened. The skill is assigned to both agents and the server to cook alone, which shows whether
  // a change reaches only the right assignments.
  document = {
    metadata: { id: 'kitchen', name: 'Kitchen', revision: 1 },
    spec: {
      permissions: { profile: 'request_approval' },
      git: { enabled: false, remotePolicy: 'allow' },
      models: {
        default: { modelRef: 'provider://default', thinkingEffort: 'medium' },
        fast: { modelRef: 'provider://fast', thinkingEffort: 'low' },
      },
      environment: { variables: [], unknown: 'stays' } as never,
      instructions: { worker: 'bundle://worker.md', lead: 'bundle://lead.md' },
      context: [],
      agents: [
        { id: 'cook', role: 'worker', modelProfile: 'fast' },
        { id: 'chef', role: 'lead', modelProfile },
      ],
      skills: [{ ref: 'bundle://skills/tea/SKILL.md', assignTo: ['cook', 'chef'] }],
      connectors: [],
      mcpServers: [{ id: 'oven', definition: 'x', secretSlots: ['B'], assignTo: ['cook'] }],
    },
  };
});

/** Types a text letter by letter into a field of an open entry, as the panel does. */
function type<Kind extends 'agent' | 'instruction'>(
  editor: ResourceEditor | null,
  field: keyof Resources[Kind],
  text: string,
): ResourceEditor {
  let current = editor as EditorOf<'agent'>;
  // Applies every prefix, not just the final text: "lead" goes through "l", "le" and "lea".
  // Collisions halfway through a word are what these tests are after. Index and `opened` stay as
  // they were, so a taken name can fall back to the opened one.
  for (let length = 1; length <= text.length; length++) {
    current = { ...current, item: { ...current.item, [field]: text.slice(0, length) } };
    document = applyEditor(document, current);
  }
  return current;
}

test('an agent keeps its assignments under a new id, and typing it changes no other agent', () => {
  // Typing passes through "chef", which the other agent holds. At that letter the id falls back to
  // "cook", and "chef2" then takes effect with the assignments following.
  const editor = type<'agent'>(editResource(document, 'agent', 0), 'id', 'chef2');
  expect(document.spec.agents.map(({ id }) => id)).toEqual(['chef2', 'chef']);
  expect(document.spec.skills[0]?.assignTo).toEqual(['chef2', 'chef']);
  expect(document.spec.mcpServers[0]?.assignTo).toEqual(['chef2']);
  expect(isResourceEditorValid(editor, document)).toBe(true);

  // The editor still remembers "cook" as its opened id, so ending on the taken "chef" restores
  // "cook" in the document while the editor itself is invalid.
  const taken = type<'agent'>(editor, 'id', 'chef');
  expect(isResourceEditorValid(taken, document)).toBe(false);
  expect(document.spec.agents.map(({ id }) => id)).toEqual(['cook', 'chef']);
  expect(document.spec.skills[0]?.assignTo).toEqual(['cook', 'chef']);
});

test('instructions follow their only agent to another role, without replacing others', () => {
  // At "lead" the target is occupied, so the instructions return to "worker" for one keystroke.
  // They move on at "leade" and end under "leader", leaving the other set untouched.
  type<'agent'>(editResource(document, 'agent', 0), 'role', 'leader');
  expect(document.spec.instructions).toEqual({
    leader: 'bundle://worker.md',
    lead: 'bundle://lead.md',
  });
  // Opened afresh, the agent now has "leader" as its opened role, and that is where its
  // instructions stay when "lead" turns out to be occupied.
  type<'agent'>(editResource(document, 'agent', 0), 'role', 'lead');
  expect(document.spec.instructions.leader).toBe('bundle://worker.md');

  // Now both agents lead, so the instructions stay for the other one.
  type<'agent'>(editResource(document, 'agent', 0), 'role', 'guest');
  expect(document.spec.instructions.lead).toBe('bundle://lead.md');
});

test('a role has only one set of instructions', () => {
  const editor = type<'instruction'>(editResource(document, 'instruction', 0), 'role', 'lead');
  expect(isResourceEditorValid(editor, document)).toBe(false);
  expect(Object.keys(document.spec.instructions)).toEqual(['worker', 'lead']);
  // Plain assignment of this key would set an object's prototype. Finding it as the first own
  // entry shows that it is stored as an ordinary role and keeps its place.
  type<'instruction'>(editor, 'role', '__proto__');
  expect(Object.entries(document.spec.instructions)[0]).toEqual([
    '__proto__',
    'bundle://worker.md',
  ]);
});

test('a role that begins with a number keeps its place, so typing it changes no other role', () => {
  // A lone "2" would be listed before "worker", and index 1 would then point to the wrong role at
  // the next letter. The opened role "lead" is kept until "2n".
  type<'instruction'>(editResource(document, 'instruction', 1), 'role', '2nd cook');
  expect(document.spec.instructions).toEqual({
    worker: 'bundle://worker.md',
    '2nd cook': 'bundle://lead.md',
  });
});

test('agents follow the profile of their model, and fall back to the default', () => {
  document = renameModelProfile(document, 'fast', 'quick');
  expect(Object.keys(document.spec.models)).toEqual(['default', 'quick']);
  expect(document.spec.agents[0]?.modelProfile).toBe('quick');
  document = removeModelProfile(document, 'quick');
  expect(document.spec.agents[0]?.modelProfile).toBe('default');
});

test('a removed agent has nothing assigned any more', () => {
  const { spec } = withoutResources(document, 'agent', (index) => index === 0);
  expect(spec.agents.map(({ id }) => id)).toEqual(['chef']);
  expect(spec.skills[0]?.assignTo).toEqual(['chef']);
  // The server itself stays, with an empty list, even though its only agent is gone.
  expect(spec.mcpServers[0]?.assignTo).toEqual([]);
});

const variable = (name: string) => ({ name, required: true, sensitive: true });

// The first three names fail the pattern, while "TAKEN" fits it and fails only as a duplicate. The
// comparison is case-sensitive, so "taken" is accepted beside it.
test.each<[string, boolean]>([
  ['1TOKEN', false],
  ['API-KEY', false],
  ['', false],
  ['TAKEN', false],
  ['taken', true],
  ['_TOKEN', true],
])('a variable called "%s": %s', (name, isValid) => {
  document = withSuggestedVariables(document, [variable('TAKEN')]);
  const editor = addResource(document, 'environment') as EditorOf<'environment'>;
  expect(editor.item.name).toBe('ENV_VAR_1');
  expect(isResourceEditorValid({ ...editor, item: variable(name) }, document)).toBe(isValid);
  expect(document.spec.environment).toHaveProperty('unknown', 'stays');
});

test('a query must be a JSON object, and the last good one stays', () => {
  let editor = addResource(document, 'context') as EditorOf<'context'>;
  // A new context entry starts at the picker step, which is never valid, so the step is set to the
  // editor first.
  editor = withQueryText({ ...editor, step: 'editor' }, '{"a": 1}');
  expect(isResourceEditorValid(editor, document)).toBe(true);
  // The first two texts parse but aren't objects, and the last makes `JSON.parse` throw. Both
  // paths must record an error and leave the item's query alone.
  for (const text of ['[1]', 'null', '{']) {
    editor = withQueryText(editor, text);
    expect(editor).toMatchObject({ queryText: text, item: { query: { a: 1 } } });
    expect(isResourceEditorValid(editor, document)).toBe(false);
  }
});

test('suggestions make variables sensitive, and add secret slots to a server', () => {
  const open = { name: 'KEY', required: false, sensitive: false, example: 'x', description: 'Why' };
  document = withSuggestedVariables(document, [open]);
  document = withSuggestedVariables(document, [variable('KEY')]);
  document = withSuggestedSecretSlots(document, [
    { mcp_id: 'oven', secret_slots: ['A', 'B'] },
    { mcp_id: 'unknown', secret_slots: ['C'] },
  ]);
  // The second suggestion for KEY tightens both flags and keeps the description, but the example
  // doesn't remain on a sensitive variable.
  expect(document.spec.environment?.variables).toEqual([
    { ...variable('KEY'), description: 'Why' },
  ]);
  // "B" isn't doubled, and the suggestion for an id without a server adds none.
  expect(document.spec.mcpServers).toMatchObject([{ secretSlots: ['A', 'B'] }]);
});

test.each([
  ['registry://skills/new-skill@v1.0.0', 'New Skill', 'v1.0.0'],
  ['bundle://skills/new-skill/SKILL.md', 'SKILL', null],
  ['google_drive', 'Google Drive', null],
  ['rédacteur_adjoint', 'Rédacteur Adjoint', null],
  ['', '', null],
])('"%s" is shown as "%s" %s', (reference, title, version) => {
  // JavaScript's `\b` and `\w` don't count "é" as a word character, so capitalizing with them
  // would give "RéDacteur". The accented row rules that out.
  expect(humanizeReference(reference)).toBe(title);
  expect(referenceVersionLabel(reference)).toBe(version);
});

test('new ids fill the gaps', () => {
  // Counting the entries and adding one would give agent_3, which is already in use.
  expect(nextIndexedId('agent', ['agent_1', 'agent_3'])).toBe('agent_2');
});
