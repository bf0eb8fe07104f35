import { createStore } from 'zustand/vanilla';
import type {
  MemoryEntry,
  MemoryReconciliationItem,
  MemoryScope,
  MemoryScopeState,
} from '#api/memory.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { registerUserCache } from '#page/foundation/account/clear-user-data.ts';
import { once } from '#page/foundation/requests/once.ts';
import { isConflict, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { fetchMemoryEntries, fetchMemoryReconciliation, type MemorySetting } from './memory-api.ts';
import { createNoteDrafts } from './note-drafts.ts';
import {
  chooseMemorySwitch,
  findSavedSwitch,
  tellSwitchFailure,
  withChosenSwitches,
} from './scope-switches.ts';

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
  const running = new Map<string, Promise<boolean>>();
  let newest = 0;

  async function reload({ keepsError = false } = {}): Promise<void> {
    newest += 1;
    const load = newest;
    setState(keepsError ? { loading: true } : { loading: true, error: '' });
    try {
      const found = await fetchMemoryEntries(scope, getState().showsArchived);
      if (load !== newest) return;
      const { items: entries, sync_status } = found;
      const scopeState = withChosenSwitches(scope, found.scope_state);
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

    /** Shown at once. */
    async changeSetting(setting: MemorySetting, value: boolean): Promise<void> {
      const show = (change: Partial<MemoryScopeState>) =>
        setState(({ scopeState }) => ({ scopeState: scopeState && { ...scopeState, ...change } }));
      setState({ error: '' });
      show({ [setting]: value });
      try {
        const { isLast } = await chooseMemorySwitch(scope, setting, value);
        // A list that was on its way may have reset it.
        if (isLast) show({ [setting]: value });
      } catch (error) {
        show({ [setting]: findSavedSwitch(scope, setting) });
        tellSwitchFailure(error);
      }
    },
  };
}
