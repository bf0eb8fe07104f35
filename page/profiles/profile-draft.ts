import { createStore } from 'zustand/vanilla';
import { createTurns } from '#api/turns.ts';
import type { User } from '#api/user.ts';
import type {
  WorkspaceConfiguration,
  WorkspaceConfigurationDraft,
} from '#api/workspace-configuration.ts';
import { actorIdOf } from '#page/foundation/account/current-user.ts';
import { mergeChanges } from '#page/foundation/merge-changes.ts';
import { localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { isConflict, reasonOf } from '#page/foundation/requests/service-response.ts';
import { noticePermissionChange } from '#page/foundation/spaces/permission-profile.ts';
import { fetchWorkspaceConfiguration } from '#page/foundation/spaces/workspace-configuration.ts';
import { translate } from '#page/foundation/texts/translation.ts';

const AUTOSAVE_DELAY_MS = 700;
/** A save without an answer must not block the editor forever. */
const SAVE_LIMIT_MS = 30_000;

export type DraftSaveState = 'idle' | 'loading' | 'saving' | 'saved' | 'needs_attention';

interface DraftState {
  /** As the backend last returned it. */
  draft: WorkspaceConfigurationDraft | null;
  /** With the user's changes. */
  document: WorkspaceConfiguration | null;
  saveState: DraftSaveState;
  /** Why the last load or save failed. */
  error: string | null;
}

interface DraftOptions {
  spaceId: string;
  /** The name of a profile that was never saved. */
  spaceName: string;
  user: User;
}

export type ProfileDraft = ReturnType<typeof createProfileDraft>;

/** Saves that are still in progress after their editor was closed, by Space. */
const leaving = new Map<string, Promise<unknown>>();
/**
 * Changes that couldn't be saved when the user left, by user and Space. The next draft continues with them.
 */
const unsaved = new Map<string, Pick<DraftState, 'draft' | 'document'>>();

/** A Space's profile while the user edits it. Saves changes automatically. */
export function createProfileDraft({ spaceId, spaceName, user }: DraftOptions) {
  const store = createStore<DraftState>(() => ({
    draft: null,
    document: null,
    saveState: 'loading',
    error: null,
  }));
  const { getState, setState } = store;
  const inTurn = createTurns();
  const key = `${user.email} ${spaceId}`;
  let name = spaceName;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** Increases with each reload that discards changes, so that their late answers are ignored. */
  let generation = 0;
  let savedText = '';
  /** A document whose save got no answer, so the backend may have stored it. */
  let unanswered: string | null = null;
  let isSending = false;

  function isChanged(): boolean {
    const { document, draft } = getState();
    if (!document || document === draft?.document) return false;
    // What the user has undone since may be stored all the same.
    return unanswered !== null || JSON.stringify(document) !== savedText;
  }

  // A change that was undone during a save must be saved again afterwards.
  const hasPendingChanges = () => isSending || isChanged();

  function adopt(draft: WorkspaceConfigurationDraft, document = draft.document): void {
    savedText = JSON.stringify(draft.document);
    unanswered = null;
    setState({ draft, document });
    settle(draft);
  }

  /** The backend has what the user sees. */
  const settle = ({ persisted }: WorkspaceConfigurationDraft) =>
    setState({ saveState: persisted ? 'saved' : 'idle', error: null });

  const fail = (error: unknown) =>
    setState({
      saveState: 'needs_attention',
      error: reasonOf(error, translate('setting.backend-unreachable')),
    });

  function saveSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(() => void save(), AUTOSAVE_DELAY_MS);
  }

  /** Loads the profile again, without the changes that aren't saved. */
  function reload(): Promise<void> {
    clearTimeout(timer);
    const { document: before } = getState();
    generation += 1;
    const started = generation;
    setState({ saveState: 'loading', error: null });
    // Waits for a save that is in progress.
    return inTurn(async () => {
      try {
        await leaving.get(spaceId);
        const left = unsaved.get(key);
        unsaved.delete(key);
        if (left?.draft && getState().document === null) {
          savedText = JSON.stringify(left.draft.document);
          setState({ ...left, saveState: 'saving' });
          void save();
          return;
        }
        const draft = await fetchWorkspaceConfiguration(spaceId, user, name);
        if (generation !== started) return;
        const { document: shown } = getState();
        if (!before || !shown || shown === before) return adopt(draft);
        // The user has gone on typing.
        adopt(draft, mergeChanges(before, shown, draft.document).value);
        saveSoon();
      } catch (error) {
        if (generation === started) fail(error);
      }
    });
  }

  async function put(
    document: WorkspaceConfiguration,
    base: WorkspaceConfigurationDraft,
  ): Promise<WorkspaceConfigurationDraft> {
    const answer = await localPut(
      at('/spaces/{spaceId}/workspace-configuration', { spaceId }),
      {
        ...user,
        expected_version: base.version,
        base_revision_id: base.base_revision_id,
        document,
        updated_by: actorIdOf(user),
      },
      undefined,
      { signal: AbortSignal.timeout(SAVE_LIMIT_MS) },
    );
    return { ...answer, document: withId(document, answer.document.metadata.id) };
  }

  /** Resolves to the draft as it was stored, which may include changes of other windows. */
  async function send(
    document: WorkspaceConfiguration,
    base: WorkspaceConfigurationDraft,
    isDecided: boolean,
  ): Promise<WorkspaceConfigurationDraft> {
    const text = JSON.stringify(document);
    try {
      return await put(document, base);
    } catch (error) {
      if ((error as { status?: number }).status === undefined) unanswered = text;
      if (!isConflict(error)) throw error;
      const stored = await fetchWorkspaceConfiguration(spaceId, user);
      // The conflict may be with this save or the last one, of which only the answer was lost.
      const storedText = JSON.stringify(withId(stored.document, document.metadata.id));
      if (storedText === text) return stored;
      const isOurs = storedText === unanswered;
      const known = isOurs ? stored.document : base.document;
      const { value: merged, hasConflict } = mergeChanges(known, document, stored.document);
      if (hasConflict && !isDecided) throw error;
      return await put(merged, stored);
    }
  }

  /**
   * Resolves to whether the backend has the document as it was at the start of the save. Conflicting
   * changes of another window are only replaced if `isDecided`.
   */
  function save(isDecided = false): Promise<boolean> {
    clearTimeout(timer);
    const started = generation;
    return inTurn(async () => {
      const { document, draft } = getState();
      if (generation !== started) return false;
      if (!document || !draft) return true;
      if (!isChanged()) {
        // The change that couldn't be saved was undone.
        if (getState().error !== null) settle(draft);
        return true;
      }
      setState({ saveState: 'saving', error: null });
      isSending = true;
      try {
        const saved = await send(document, draft, isDecided);
        if (generation !== started) return false;
        savedText = JSON.stringify(saved.document);
        unanswered = null;
        const latest = getState().document ?? document;
        // The user may have typed meanwhile. `isChanged` takes the same object for an unchanged document.
        const shown =
          latest === document
            ? saved.document
            : mergeChanges(document, latest, saved.document).value;
        setState({ draft: saved, document: shown });
        setState({ saveState: isChanged() ? 'saving' : 'saved' });
        return true;
      } catch (error) {
        if (generation === started) fail(error);
        return false;
      } finally {
        isSending = false;
        const { profile } = draft.document.spec.permissions;
        // A save that failed may have arrived all the same.
        if (document.spec.permissions.profile !== profile) noticePermissionChange(spaceId);
      }
    });
  }

  /** Resolves to whether the backend has exactly what the user sees. */
  async function flushSave(isDecided = false): Promise<boolean> {
    const started = generation;
    do {
      if (!(await save(isDecided))) return false;
    } while (generation === started && isChanged());
    return generation === started;
  }

  return {
    spaceId,
    user,
    store,
    reload,
    flushSave: () => flushSave(),
    /** Replaces conflicting changes of other windows: the user has seen why the last save failed. */
    retry: () => flushSave(true),
    hasPendingChanges,

    change(edit: (document: WorkspaceConfiguration) => WorkspaceConfiguration): void {
      const { document } = getState();
      if (!document) return;
      setState({ document: edit(document) });
      saveSoon();
    },

    /** Renames a profile that was never saved, because it is named after its Space. */
    async renameSpace(newName: string): Promise<void> {
      if (newName === name) return;
      name = newName;
      if (!(await flushSave()) || getState().draft?.persisted !== false) return;
      const draft = await fetchWorkspaceConfiguration(spaceId, user, name).catch(() => null);
      // The user may have typed or renamed the Space again meanwhile.
      if (draft && name === newName && !hasPendingChanges()) adopt(draft);
    },

    /** For a Space that was deleted: a late save would bring its profile back. */
    abandon(): void {
      clearTimeout(timer);
      generation += 1;
    },

    /** Call this when the editor is closed. Resolves to whether all changes were saved. */
    async leave(): Promise<boolean> {
      if (!hasPendingChanges()) return true;
      const saving = flushSave().then((isSaved) => {
        const { draft, document } = getState();
        if (!isSaved) unsaved.set(key, { draft, document });
        return isSaved;
      });
      leaving.set(spaceId, saving);
      try {
        return await saving;
      } finally {
        if (leaving.get(spaceId) === saving) leaving.delete(spaceId);
      }
    },
  };
}

/** Takes over the id that the backend has chosen. Returns the same document if it has the id already. */
function withId(document: WorkspaceConfiguration, id: string): WorkspaceConfiguration {
  const { metadata } = document;
  return metadata.id === id ? document : { ...document, metadata: { ...metadata, id } };
}
