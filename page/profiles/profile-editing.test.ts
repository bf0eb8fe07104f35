import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import type { ProfileDraft } from './profile-draft.ts';
import { createProfileEditing } from './profile-editing.ts';
import type { EditorOf } from './resource-editor.ts';

test('a new entry waits while the user looks elsewhere, until it is saved or given up', () => {
  const agents = [{ id: 'cook', role: 'worker', modelProfile: 'default' }];
  const spec = { agents, environment: { variables: [] }, instructions: {} };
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
  editing = createProfileEditing(draft);
  editing.add('agent');
  expect(opened().item.id).toBe('chef');

  editing.save();
  expect(store.getState().document.spec.agents.map(({ id }) => id)).toEqual(['cook', 'chef']);
  editing.add('agent');
  expect(opened().item.id).toBe('agent_1');
  write('waiter');
  editing.finish();
  editing.add('agent');
  expect(opened().item.id).toBe('agent_1');
});
