import { createStore } from 'zustand/vanilla';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { type ResourceKind, resourcesOf, withoutResources } from './document.ts';
import type { ProfileDraft } from './profile-draft.ts';
import {
  addResource,
  applyEditor,
  editResource,
  isResourceEditorValid,
  type ResourceEditor,
} from './resource-editor.ts';

export type ProfileEditing = ReturnType<typeof createProfileEditing>;

/** What the user does to a profile. At most one of its entries is open. */
export function createProfileEditing(draft: ProfileDraft) {
  const store = createStore<{ editor: ResourceEditor | null }>(() => ({ editor: null }));
  const documentNow = () => draft.store.getState().document;
  const open = (editor: ResourceEditor | null) => store.setState({ editor });
  const close = () => open(null);

  draft.store.subscribe((state, before) => {
    const { editor } = store.getState();
    if (editor?.index == null || state.draft === before.draft) return;
    const entryOf = ({ document }: typeof state) =>
      JSON.stringify(document && resourcesOf(document, editor.kind)[editor.index ?? 0]);
    // Changes from another window have come in, and something else is in its place.
    if (entryOf(state) !== entryOf(before)) close();
  });

  function change(edit: (document: WorkspaceConfiguration) => WorkspaceConfiguration): void {
    // An open entry would write back what it knows of the rest. Its own changes are there already.
    if (store.getState().editor?.index != null) close();
    draft.change(edit);
  }

  return {
    draft,
    store,
    close,
    change,

    add(kind: ResourceKind): void {
      const document = documentNow();
      if (document) open(addResource(document, kind));
    },
    edit(kind: ResourceKind, index: number): void {
      const document = documentNow();
      if (document) open(editResource(document, kind, index));
    },
    remove: (kind: ResourceKind, index: number) =>
      change((document) => withoutResources(document, kind, (at) => at === index)),
    removeAll: (kind: ResourceKind) =>
      change((document) => withoutResources(document, kind, () => true)),

    /** An entry that exists is changed with each letter, a new one when it is saved. */
    type(editor: ResourceEditor): void {
      open(editor);
      if (editor.index !== null) draft.change((document) => applyEditor(document, editor));
    },
    save(): void {
      const { editor } = store.getState();
      const document = documentNow();
      if (!editor || !document || !isResourceEditorValid(editor, document)) return;
      if (editor.index === null) draft.change((latest) => applyEditor(latest, editor));
      close();
    },
    reload(): void {
      close();
      void draft.reload();
    },
  };
}
