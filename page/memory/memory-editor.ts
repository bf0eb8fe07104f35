import { createStore } from 'zustand/vanilla';
import type {
  MemoryEntry,
  MemoryReconciliationItem,
  MemoryScope,
  MemoryScopeState,
} from '#api/memory.ts';
import { createTurns } from '#api/turns.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { once } from '#page/foundation/requests/once.ts';
import { changeVersion } from '#page/foundation/requests/saving.ts';
import { isConflict, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  fetchMemoryEntries,
  fetchMemoryReconciliation,
  type MemorySetting,
  updateMemoryScopeSettings,
} from './memory-api.ts';
import { createNoteDrafts } from './note-drafts.ts';

interface EditorState {
  entries: MemoryEntry[];
  /** Notes that were changed on another device too. */
  conflicts: MemoryReconciliationItem[];
  /** Null until the first answer. */
  scopeState: MemoryScopeState | null;
  syncState: string;
  loading: boolean;
  /** Why the notes couldn't be loaded or changed. */
  error: string;
  showsArchived: boolean;
}

type Tell = (reason: string) => void;

export type MemoryEditor = ReturnType<typeof createMemoryEditor>;

const editors = new Map<string, MemoryEditor>();
registerUserCache(() => editors.clear());

/**
 * Opens the notes of one scope. If they were open before, they are shown immediately while they load again,
 * with what the user had typed.
 */
export function openMemoryEditor(scope: MemoryScope): MemoryEditor {
  const { user_id, sessionNumber } = getAuthStore();
  const key = JSON.stringify([user_id, sessionNumber, scope.scope_type, scope.scope_id]);
  const editor = editors.get(key) ?? createMemoryEditor(scope);
  editors.set(key, editor);
  return editor;
}

export function createMemoryEditor(scope: MemoryScope) {
  const store = createStore<EditorState>(() => ({
    entries: [],
    conflicts: [],
    scopeState: null,
    syncState: 'unknown',
    loading: true,
    error: '',
    showsArchived: false,
  }));
  const { getState, setState } = store;
  const inTurn = createTurns();
  const running = new Map<string, Promise<boolean>>();
  /** The user's last choice for each switch. */
  const chosen: Partial<Record<MemorySetting, boolean>> = {};
  let newest = 0;

  async function reload({ keepsError = false } = {}): Promise<void> {
    newest += 1;
    const load = newest;
    setState(keepsError ? { loading: true } : { loading: true, error: '' });
    try {
      const found = await fetchMemoryEntries(scope, getState().showsArchived);
      if (load !== newest) return;
      const { items: entries, scope_state: scopeState, sync_status } = found;
      setState({ entries, scopeState, syncState: sync_status?.state ?? 'unknown' });
      const conflicts = await fetchMemoryReconciliation(scope).then(
        ({ items }) => items,
        () => [],
      );
      if (load === newest) setState({ conflicts });
    } catch (error) {
      if (load === newest)
        setState({ error: reasonOf(error, translate('setting.backend-unreachable')) });
    } finally {
      if (load === newest) setState({ loading: false });
    }
  }

  async function makeChange(change: () => Promise<unknown>, tell: Tell): Promise<boolean> {
    setState({ error: '' });
    try {
      await change();
    } catch (error) {
      await report(error, tell);
      return false;
    }
    await reload();
    return true;
  }

  /** After a conflict, shows the other window's version. */
  async function report(error: unknown, tell: Tell): Promise<void> {
    tell(reasonOf(error, translate('setting.backend-unreachable')));
    if (isConflict(error)) await reload({ keepsError: true });
  }

  return {
    store,
    drafts: createNoteDrafts(),
    reload: () => reload(),
    /** Loads the notes, without archived ones. */
    start(): void {
      setState(({ entries }) => ({
        showsArchived: false,
        entries: entries.filter((entry) => !entry.deleted_at),
      }));
      void reload();
    },

    /**
     * Makes a change and shows its result. Resolves to whether it was made. A second click on the same
     * button doesn't repeat the change, which `key` identifies. Why it failed is shown above the notes, unless
     * the button is too far from there and has `tell` say it.
     */
    act: (
      key: string,
      change: () => Promise<unknown>,
      tell: Tell = (error) => setState({ error }),
    ): Promise<boolean> => once(running, key, () => makeChange(change, tell)),

    showArchived(showsArchived: boolean): void {
      setState({ showsArchived });
      void reload();
    },

    /** Shown at once. The changes are sent one after the other, because each needs the last revision. */
    changeSetting(setting: MemorySetting, value: boolean): Promise<void> {
      const show = (shown: boolean) =>
        setState(({ scopeState }) => ({
          scopeState: scopeState && { ...scopeState, [setting]: shown },
        }));
      setState({ error: '' });
      chosen[setting] = value;
      show(value);
      return inTurn(async () => {
        const { scopeState } = getState();
        if (!scopeState) return;
        try {
          // Later changes wait for the answer.
          const { revision } = scopeState;
          const saved = await changeVersion(
            () => answerInTime(updateMemoryScopeSettings(scope, revision, { [setting]: value })),
            async () => {
              const { scope_state: now } = await answerInTime(fetchMemoryEntries(scope));
              return now[setting] === value ? now : undefined;
            },
          );
          // Both switches may have been changed since, and a list that was on its way may have reset this one.
          setState(({ scopeState: shown }) => ({
            scopeState: shown && { ...shown, revision: saved.revision, [setting]: chosen[setting] },
          }));
        } catch (error) {
          show(!value);
          await report(error, toast.error);
        }
      });
    },
  };
}
