import { createStore } from 'zustand/vanilla';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { mergeChanges } from '#page/foundation/merge-changes.ts';
import { type ResourceKind, type Resources, resourcesOf, withoutResources } from './document.ts';
import type { ProfileDraft } from './profile-draft.ts';
import {
  addResource,
  applyEditor,
  editResource,
  isResourceEditorValid,
  type ResourceEditor,
} from './resource-editor.ts';

export type ProfileEditing = ReturnType<typeof createProfileEditing>;

/** New entries that aren't saved yet. The user may look elsewhere before going on with them. */
const begun = new Map<string, ResourceEditor>();

/** The user's actions on a profile. At most one of its entries is open. */
export function createProfileEditing(draft: ProfileDraft) {
  const store = createStore<{ editor: ResourceEditor | null }>(() => ({ editor: null }));
  const documentNow = () => draft.store.getState().document;
  const open = (editor: ResourceEditor | null) => store.setState({ editor });
  const close = () => open(null);
  const keyOf = (kind: ResourceKind) => `${draft.user.email} ${draft.spaceId} ${kind}`;

  /** Other windows may have moved the open entry, changed it too, or removed it. */
  draft.store.subscribe((state, before) => {
    const { editor } = store.getState();
    if (editor?.index == null || state.draft === before.draft) return;
    const entriesOf = ({ document }: typeof state): Resources[ResourceKind][] =>
      document ? resourcesOf(document, editor.kind) : [];
    const known = entriesOf(before)[editor.index];
    const entries = entriesOf(state);
    const same = entries.findIndex((one) => JSON.stringify(one) === JSON.stringify(known));
    const index = same < 0 ? entries.findIndex((one) => nameOf(one) === nameOf(known)) : same;
    const entry = entries[index];
    if (!known || !entry) return close();
    const item = mergeChanges<object>(known, editor.item, entry).value;
    open({ ...editor, index, item } as ResourceEditor);
  });

  function change(edit: (document: WorkspaceConfiguration) => WorkspaceConfiguration): void {
    // The open entry is outdated after the change. What was typed in it is in the document already.
    if (store.getState().editor?.index != null) close();
    draft.change(edit);
  }

  /** Closes the open entry. A new one is forgotten. */
  function finish(): void {
    const { editor } = store.getState();
    if (editor?.index === null) begun.delete(keyOf(editor.kind));
    close();
  }

  return {
    draft,
    store,
    /** Closes the open entry. A new one appears again when the user adds one of its kind. */
    close,
    finish,
    change,

    add(kind: ResourceKind): void {
      const document = documentNow();
      if (document) open(begun.get(keyOf(kind)) ?? addResource(document, kind));
    },
    edit(kind: ResourceKind, index: number): void {
      const document = documentNow();
      if (document) open(editResource(document, kind, index));
    },
    remove: (kind: ResourceKind, index: number) =>
      change((document) => withoutResources(document, kind, (at) => at === index)),
    removeAll: (kind: ResourceKind) =>
      change((document) => withoutResources(document, kind, () => true)),

    /** Applies each keystroke to an existing entry. A new one is only added by `save`. */
    type(editor: ResourceEditor): void {
      open(editor);
      if (editor.index === null) begun.set(keyOf(editor.kind), editor);
      else draft.change((document) => applyEditor(document, editor));
    },
    save(): void {
      const { editor } = store.getState();
      const document = documentNow();
      if (!editor || !document || !isResourceEditorValid(editor, document)) return;
      if (editor.index === null) draft.change((latest) => applyEditor(latest, editor));
      finish();
    },
    reload(): void {
      close();
      void draft.reload();
    },
  };
}

function nameOf(entry: object | undefined): unknown {
  const { id, name, role, ref } = Object(entry);
  return id ?? name ?? role ?? ref;
}
