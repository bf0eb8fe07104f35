import { createContext, useContext } from 'react';
import type { AppCommandId } from '#bridge/app-commands.ts';

/** Where the user came from, as it travels in the router's state. */
export const FROM_STATE_KEY = 'from';
/** Where a detail page returns to. */
const DETAIL_FROM_STATE_KEY = 'detailFrom';

type NavigationState = Record<string, unknown>;

export function fromState(path: string): NavigationState {
  return { [FROM_STATE_KEY]: path };
}

/** Whether it is a path within the application: "//" would start the name of another host. */
export function isAppRelativePath(value: unknown): value is string {
  return typeof value === 'string' && value.startsWith('/') && !value.startsWith('//');
}

export function withDetailFrom(
  state: NavigationState | null | undefined,
  path: string,
): NavigationState {
  return { ...state, [DETAIL_FROM_STATE_KEY]: path };
}

export function withoutDetailFrom(
  state: NavigationState | null | undefined,
): NavigationState | undefined {
  if (!state) return undefined;
  const { [DETAIL_FROM_STATE_KEY]: _removed, ...others } = state;
  return others;
}

export function getReturnPath(state: NavigationState | null | undefined): string | null {
  const candidates = [state?.[DETAIL_FROM_STATE_KEY], state?.[FROM_STATE_KEY]];
  return candidates.find(isAppRelativePath) ?? null;
}

/** The home page with the list of all Spaces. */
export const HOME_PATH = '/home?section=spaces';

export function isHomeOrSettingsPath(pathname: string): boolean {
  return /^\/(home|settings)\/?$/i.test(pathname);
}

/** An editor whose changes must be saved before the user leaves it. */
interface PendingSaveGuard {
  hasPendingChanges(): boolean;
  /** False: not saved, so the page stays. */
  flushSave(): Promise<boolean>;
}

let guard: PendingSaveGuard | null = null;
let saving: Promise<boolean> | null = null;

/** At most one editor is open at a time. Returns a function that removes its guard. */
export function registerPendingSaveGuard(registered: PendingSaveGuard): () => void {
  guard = registered;
  // A save in progress belongs to the previous editor.
  saving = null;
  return () => {
    // Another editor may have opened before this one closed.
    if (guard === registered) guard = null;
  };
}

export async function flushPendingSave(): Promise<boolean> {
  if (!guard?.hasPendingChanges()) return true;
  if (saving) return saving;
  const current = guard.flushSave();
  saving = current;
  try {
    return await current;
  } finally {
    if (saving === current) saving = null;
  }
}

/** Every navigation that may leave unsaved edits goes through it. False: the action didn't run. */
export async function runAfterPendingSave(action: () => unknown): Promise<boolean> {
  if (!(await flushPendingSave())) return false;
  await action();
  return true;
}

export const AppCommandContext = createContext<((command: AppCommandId) => void) | null>(null);

export function useAppCommand(): (command: AppCommandId) => void {
  const dispatch = useContext(AppCommandContext);
  if (!dispatch) throw new Error('useAppCommand must be used within AppCommandProvider');
  return dispatch;
}
