/*
 * Drives the editing actions against a bare zustand store in place of a full draft, reading
 * results from the open editor and the document. Unsaved new entries live in a module-level map
 * keyed by email, space and kind, so they outlast a single editing object. Replacing the document
 * with a new `draft` value plays the part of another window.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import type { ProfileDraft } from './profile-draft.ts';
import { createProfileEditing } from './profile-editing.ts';
import type { EditorOf } from './resource-editor.ts';

test('a new entry waits while the user looks elsewhere, until it is saved or given up', () => {
  const agents = [{ id: 'cook', role: 'worker', modelProfile: 'default' }];
  const spec = { agents, environment: { variables: [] }, instructions: {} };
  // There is no `draft` field here, so the subscriber sees it unchanged and ignores these updates.
  const store = createStore(() => ({ document: { spec } as unknown as WorkspaceConfiguration }));
  const change: ProfileDraft['change'] = (edit) =>
    store.setState(({ document }) => ({ document: edit(document) }));
  const user = { email: 'ann@example.test' };
  const draft = { store, change, user, spaceId: 's1' } as unknown as ProfileDraft;
  let editing = createProfileEditing(draft);
  const opened = () => editing.store.getState().editor as EditorOf<'agent'>;
  const write = (id: string) => editing.type({ ...opened(), item: { ...opened().item, id } });

  editing.add('agent');
  write('chef');
  editing.edit('agent', 0);
  expect(opened().item.id).toBe('cook');
  editing.add('environment');
  // A second instance starts with no open editor, so "chef" can only come back from the shared
  // map.
  editing = createProfileEditing(draft);
  editing.add('agent');
  expect(opened().item.id).toBe('chef');

  editing.save();
  expect(store.getState().document.spec.agents.map(({ id }) => id)).toEqual(['cook', 'chef']);
  editing.add('agent');
  expect(opened().item.id).toBe('agent_1');
  write('waiter');
  // Unlike `close`, this also drops the map entry, so "waiter" is gone and agent_1 is offered
  // afresh.
  editing.finish();
  editing.add('agent');
  expect(opened().item.id).toBe('agent_1');
});

test('the open entry stays open when another window has removed one above it, or changed it too', () => {
  const variable = (name: string, more = {}) => ({ name, required: true, ...more });
  const documentOf = (...variables: object[]) => ({ spec: { environment: { variables } } });
  const store = createStore(() => ({
    draft: 1,
    document: documentOf(variable('CUP'), variable('POT'), variable('TEA')),
  }));
  const change = (edit: (document: unknown) => unknown) =>
    store.setState(({ document }) => ({ document: edit(document) as typeof document }));
  const draft = { store, change, user: { email: 'ann@example.test' } } as unknown as ProfileDraft;
  const editing = createProfileEditing(draft);
  const opened = () => editing.store.getState().editor as EditorOf<'environment'>;

  editing.edit('environment', 1);
  editing.type({ ...opened(), item: { ...opened().item, description: 'Made of' } });
  const { id } = opened();
  // POT moves from index 1 to 0. Its new example defeats the exact JSON match, so it is found by
  // name.
  store.setState({
    draft: 2,
    document: documentOf(
      variable('POT', { description: 'Made of', example: 'clay' }),
      variable('TEA'),
    ),
  });
  expect(opened().id).toBe(id);
  editing.type({ ...opened(), item: { ...opened().item, description: 'Made of clay' } });
  // The other window's example survives because it was merged into the open item before the next
  // keystroke replaced the entry.
  expect(store.getState().document).toEqual(
    documentOf(variable('POT', { description: 'Made of clay', example: 'clay' }), variable('TEA')),
  );
  store.setState({ draft: 3, document: documentOf(variable('TEA')) });
  expect(opened()).toBeNull();
});
