import { useStore } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { createStore } from 'zustand/vanilla';
import type { AppearanceMode, ThemeMode, ThemeSeed } from '../appearance/theme-choice.ts';
import { getApiEnvironmentKey } from '../environment-key.ts';
import { storageOfRecords } from '../kept-text.ts';
import {
  trackModelConfigured,
  trackModelTypeChanged,
  trackUserIdentityAvailable,
  trackUserSessionCleared,
} from '../usage-events.ts';
import {
  AUTH_RECORD_VERSION,
  type AuthRecord,
  decodeTokenUserId,
  findModelChoice,
  keepModelChoice,
  migrateAuthRecord,
  newAuthRecord,
  readAuthRecord,
  SIGNED_OUT,
} from './auth-record.ts';
import { clearCachedUserData } from './clear-user-data.ts';
import { resetSpacesForUser, syncSpacesForUser } from './user-spaces.ts';
import type { OwnWorker } from './workers.ts';
import { workersWithoutTool } from './workers.ts';

export interface SignIn {
  token: string;
  username: string | null;
  email: string | null;
  user_id?: number | null;
}

type SignedInUser = Pick<SignIn, 'email' | 'user_id'> & { token: string | null };

export interface AuthStore extends AuthRecord {
  /** Determined at each start. */
  hasModelConfigured: boolean;
  /**
   * Changes with each sign-in and sign-out, so that a user who signs in again isn't mistaken for one who
   * stayed. Renewing an expired token is neither.
   */
  sessionNumber: number;

  setAuth(signIn: SignIn): void;
  /**
   * Call when the cloud no longer accepts this token. It stays the user's session: their tasks go on, and
   * everything is as they left it once they have signed in again.
   */
  expireToken(token: string): void;
  logout(): void;
  setAppearanceMode(mode: AppearanceMode): void;
  setResolvedAppearance(appearance: ThemeMode): void;
  setColorThemeForMode(mode: ThemeMode, themeId: string): void;
  upsertCustomThemeTemplate(mode: ThemeMode, id: string, seed: ThemeSeed): void;
  removeCustomThemeTemplate(mode: ThemeMode, id: string): void;
  setThemeContrast(contrast: number): void;
  setLanguage(language: AuthRecord['language']): void;
  setInitState(initState: AuthRecord['initState']): void;
  setModelType(modelType: AuthRecord['modelType']): void;
  setCloudModelType(modelId: string): void;
  setCodexModelType(modelId: string): void;
  setHasModelConfigured(isConfigured: boolean): void;
  setIsFirstLaunch(isFirst: boolean): void;
  setOnboardingCompleted(isCompleted: boolean): void;
  setPreferredIDE(editor: AuthRecord['preferredIDE']): void;
  setWorkspaceMainBackground(background: AuthRecord['workspaceMainBackground']): void;
  setLocalProxyValue(value: string | null): void;
  /** Replaces the signed-in user's workers. */
  setWorkerList(workers: OwnWorker[]): void;
  /** Takes a removed connector, given by name or key, from the user's workers. */
  checkAgentTool(tool: string): void;
}

const SAVED_FIELDS = new Set(Object.keys(newAuthRecord()));
const RECORD_NAME = 'auth-storage';

export const authStore = createStore<AuthStore>()(
  persist(
    (set, get) => ({
      ...newAuthRecord(),
      hasModelConfigured: false,
      sessionNumber: 0,

      setAuth({ token, username, email, user_id }) {
        const id = user_id ?? decodeTokenUserId(token);
        const last = get();
        const isRenewed = isSameUser(last, { token, email, user_id: id });
        if (last.user_id !== null && !isRenewed) clearCachedUserData(last.user_id);
        // Before the session changes: nobody may see one user's Spaces under another's name.
        resetSpacesForUser(id);
        const authEnvironmentKey = getApiEnvironmentKey();
        const sessionNumber = last.sessionNumber + (isRenewed ? 0 : 1);
        const session = { token, username, email, user_id: id, authEnvironmentKey, sessionNumber };
        set((state) => keepModelChoice({ ...state, ...session, ...findModelChoice(state, id) }));
        syncSpacesForUser(id);
        trackUserIdentityAvailable({ id, email, username });
      },
      expireToken(token) {
        // In another tab the user may have signed in again, or out.
        takeOverRecord();
        if (get().token === token) set({ token: null });
      },
      logout() {
        const last = get().user_id;
        if (last !== null) clearCachedUserData(last);
        const authEnvironmentKey = getApiEnvironmentKey();
        const sessionNumber = get().sessionNumber + 1;
        set({ ...SIGNED_OUT, initState: 'carousel', authEnvironmentKey, sessionNumber });
        trackUserSessionCleared();
        resetSpacesForUser(null);
      },

      setAppearanceMode: (appearanceMode) => set({ appearanceMode }),
      setResolvedAppearance: (appearance) => set({ appearance }),
      setColorThemeForMode: (mode, themeId) =>
        set(mode === 'dark' ? { darkColorThemeId: themeId } : { lightColorThemeId: themeId }),
      upsertCustomThemeTemplate: (mode, id, seed) =>
        set(({ customThemeCatalog: catalog }) => ({
          customThemeCatalog: {
            ...catalog,
            [mode]: { ...catalog[mode], [id]: { id, mode, seed } },
          },
        })),
      removeCustomThemeTemplate(mode, id) {
        const { customThemeCatalog: catalog } = get();
        if (!Object.hasOwn(catalog[mode], id)) return;
        const { [id]: _removed, ...others } = catalog[mode];
        set({ customThemeCatalog: { ...catalog, [mode]: others } });
      },
      setThemeContrast: (contrast) =>
        set({ themeContrast: Math.min(100, Math.max(0, Math.round(contrast))) }),

      setLanguage: (language) => set({ language }),
      setInitState: (initState) => set({ initState }),
      setIsFirstLaunch: (isFirstLaunch) => set({ isFirstLaunch }),
      setOnboardingCompleted: (onboardingCompleted) => set({ onboardingCompleted }),
      setPreferredIDE: (preferredIDE) => set({ preferredIDE }),
      setWorkspaceMainBackground: (workspaceMainBackground) => set({ workspaceMainBackground }),
      setLocalProxyValue: (localProxyValue) => set({ localProxyValue }),

      setModelType(modelType) {
        const from = get().modelType;
        if (from !== modelType) trackModelTypeChanged({ from, to: modelType });
        set((state) => keepModelChoice({ ...state, modelType }));
      },
      setCloudModelType: (modelId) =>
        set((state) => keepModelChoice({ ...state, cloud_model_type: modelId })),
      setCodexModelType: (modelId) =>
        set((state) => keepModelChoice({ ...state, codex_model_type: modelId })),
      setHasModelConfigured(hasModelConfigured) {
        if (hasModelConfigured && !get().hasModelConfigured)
          trackModelConfigured(modelInUse(get()));
        set({ hasModelConfigured });
      },

      setWorkerList: (workers) =>
        set(({ email, workerListData }) =>
          email ? { workerListData: { ...workerListData, [email]: workers } } : {},
        ),
      checkAgentTool(tool) {
        const { email, workerListData, setWorkerList } = get();
        const workers = email && workerListData[email];
        if (workers) setWorkerList(workersWithoutTool(workers, tool));
      },
    }),
    {
      name: RECORD_NAME,
      version: AUTH_RECORD_VERSION,
      storage: createJSONStorage(storageOfRecords),
      partialize: (state) => onlySavedFields(state) as AuthRecord,
      migrate: (saved) => migrateAuthRecord(saved, getApiEnvironmentKey()) as AuthRecord,
      // A record without a session ends that of this page.
      merge: (saved, current) =>
        keepModelChoice({ ...current, ...SIGNED_OUT, ...readAuthRecord(saved) }),
    },
  ),
);

export const getAuthStore = authStore.getState;

/** A cloud that was set up anew gives known ids to other people, so the address counts too. */
export function isSameUser(one: SignedInUser, other: SignedInUser): boolean {
  return idOf(one) === idOf(other) && one.email === other.email;
}

/**
 * For what takes several steps. Returns a function that tells whether the user has left since: the next
 * steps would be taken as nobody, or as whoever has signed in.
 */
export function noticeLeaving(): () => boolean {
  const { sessionNumber } = getAuthStore();
  return () => getAuthStore().sessionNumber !== sessionNumber;
}

function idOf({ user_id, token }: SignedInUser): number | null {
  return user_id ?? decodeTokenUserId(token);
}

export function useAuthStore<Selected>(select: (state: AuthStore) => Selected): Selected {
  return useStore(authStore, select);
}

/**
 * Call once at each start, after the user's Spaces are registered. Ends a session that belongs to
 * other services than this build's; otherwise loads its user's Spaces.
 */
export function authStartupCheck(): void {
  clearAuthForEnvironmentChange();
  const { token, user_id: id, email, username } = getAuthStore();
  syncSpacesForUser(id);
  if (token && id !== null) trackUserIdentityAvailable({ id, email, username });
}

/**
 * Call once. Takes over what another tab has changed, above all who is signed in: this page would
 * otherwise write the ended session back with its next setting.
 */
export function followOtherTabs(): void {
  window.addEventListener('storage', ({ key }) => {
    // Without a key, everything was removed.
    if (key === null || key === RECORD_NAME) takeOverRecord();
  });
}

function takeOverRecord(): void {
  const last = getAuthStore();
  // Missing where the browser allows the page no storage.
  void authStore.persist?.rehydrate();
  const { user_id, sessionNumber } = getAuthStore();
  if (isSameUser(getAuthStore(), last)) return;
  authStore.setState({ sessionNumber: sessionNumber + 1 });
  if (last.user_id !== null) clearCachedUserData(last.user_id);
  syncSpacesForUser(user_id);
}

function clearAuthForEnvironmentChange(): void {
  const { token, email, user_id, authEnvironmentKey } = getAuthStore();
  if (authEnvironmentKey === getApiEnvironmentKey()) return;
  if (user_id !== null) clearCachedUserData(user_id);
  authStore.setState({ ...SIGNED_OUT, authEnvironmentKey: getApiEnvironmentKey() });
  resetSpacesForUser(null);
  if (token || email || user_id !== null) {
    console.warn('[authStore] Cleared persisted auth after API environment changed.');
  }
}

function modelInUse(state: AuthRecord): { model_type: string; model_id?: string } {
  const { modelType } = state;
  if (modelType === 'cloud') return { model_type: modelType, model_id: state.cloud_model_type };
  if (modelType === 'codex_subscription') {
    return { model_type: modelType, model_id: state.codex_model_type };
  }
  return { model_type: modelType };
}

function onlySavedFields(state: object): Partial<AuthRecord> {
  return Object.fromEntries(Object.entries(state).filter(([name]) => SAVED_FIELDS.has(name)));
}
