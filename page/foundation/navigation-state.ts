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
