import { isRecord } from '#api/json.ts';
import type { LanguageChoice } from '#page/locales/languages.ts';
import {
  type AppearanceMode,
  DEFAULT_THEME_ID,
  defaultThemeContrast,
  type ThemeCatalog,
  type ThemeMode,
} from '../appearance/theme-choice.ts';
import {
  readWorkspaceBackground,
  type WorkspaceBackground,
} from '../appearance/workspace-background.ts';
import { getApiEnvironmentKey } from '../environment-key.ts';
import { validFields } from '../valid-fields.ts';
import type { OwnWorker } from './workers.ts';

/** The model for new sessions. */
export interface ModelChoice {
  modelType: 'cloud' | 'custom' | 'local' | 'codex_subscription';
  cloud_model_type: string;
  codex_model_type: string;
}

/**
 * What survives a restart. Users have such records on their machines, so the names must not change. The choice of
 * a model is that of the user who is signed in, or was last.
 */
export interface AuthRecord extends ModelChoice {
  token: string | null;
  username: string | null;
  email: string | null;
  user_id: number | null;
  /** The mode in effect; `appearanceMode` is the user's choice. */
  appearance: ThemeMode;
  appearanceMode: AppearanceMode;
  lightColorThemeId: string;
  darkColorThemeId: string;
  /** Themes that the user made, beside or in place of the built-in ones. */
  customThemeCatalog: ThemeCatalog;
  /** 0 to 100. */
  themeContrast: number;
  language: LanguageChoice;
  isFirstLaunch: boolean;
  onboardingCompleted: boolean;
  /** The choices of all users, by their ids, which tell others on this computer nothing. */
  modelChoices: Record<string, ModelChoice>;
  /** The editor last used to open a folder. */
  preferredIDE: 'system' | 'cursor' | 'vscode';
  workspaceMainBackground: WorkspaceBackground;
  /** "carousel": the first-run steps and the backend's start are still to come. */
  initState: 'carousel' | 'done';
  /** Left by an earlier form of sign-in. A session that has it is signed out. */
  localProxyValue: string | null;
  /** The services that the session belongs to. */
  authEnvironmentKey: string;
  /** The user's own workers, by e-mail. */
  workerListData: Record<string, OwnWorker[]>;
}

export const DEFAULT_CLOUD_MODEL_ID = 'gpt-5.5';

const DEFAULT_MODEL_CHOICE: ModelChoice = {
  modelType: 'cloud',
  cloud_model_type: DEFAULT_CLOUD_MODEL_ID,
  codex_model_type: DEFAULT_CLOUD_MODEL_ID,
};

export const AUTH_RECORD_VERSION = 11;

export const SIGNED_OUT = {
  token: null,
  username: null,
  email: null,
  user_id: null,
  localProxyValue: null,
};

export function newAuthRecord(): AuthRecord {
  return {
    ...SIGNED_OUT,
    appearance: 'light',
    appearanceMode: 'light',
    lightColorThemeId: DEFAULT_THEME_ID,
    darkColorThemeId: DEFAULT_THEME_ID,
    customThemeCatalog: { light: {}, dark: {} },
    themeContrast: defaultThemeContrast(),
    language: 'system',
    isFirstLaunch: true,
    onboardingCompleted: false,
    ...DEFAULT_MODEL_CHOICE,
    modelChoices: {},
    preferredIDE: 'system',
    workspaceMainBackground: 'empty',
    initState: 'carousel',
    authEnvironmentKey: getApiEnvironmentKey(),
    workerListData: {},
  };
}

/** Whether the user must still go through the first-run steps. */
export function isNewUser({ isFirstLaunch, onboardingCompleted }: AuthRecord): boolean {
  return isFirstLaunch && !onboardingCompleted;
}

/**
 * What a user who signs in has chosen. There was once a single choice for all users: the first of them keeps it.
 */
export function findModelChoice(record: AuthRecord, userId: number | null): ModelChoice {
  const { modelChoices } = record;
  const isFirst = Object.keys(modelChoices).length === 0;
  return modelChoices[userId ?? ''] ?? (isFirst ? modelChoiceOf(record) : DEFAULT_MODEL_CHOICE);
}

/** Keeps the signed-in user's choice for their next sign-in. */
export function keepModelChoice<Kept extends AuthRecord>(record: Kept): Kept {
  const { user_id, modelChoices } = record;
  if (user_id === null) return record;
  return { ...record, modelChoices: { ...modelChoices, [user_id]: modelChoiceOf(record) } };
}

function modelChoiceOf({
  modelType,
  cloud_model_type,
  codex_model_type,
}: ModelChoice): ModelChoice {
  return { modelType, cloud_model_type, codex_model_type };
}

/** Returns the undamaged fields of a saved record. */
export function readAuthRecord(saved: unknown): Partial<AuthRecord> {
  const signedIn = { token: '', username: '', email: '', user_id: 0, localProxyValue: '' };
  return validFields(saved, { ...newAuthRecord(), ...signedIn });
}

/** Accepts records of any earlier version, and the one that the host writes before the first run. */
export function migrateAuthRecord(saved: unknown, environmentKey: string): unknown {
  if (!isRecord(saved)) return saved;
  const appearance = saved.appearance === 'dark' ? 'dark' : 'light';
  const keepsMode =
    saved.appearance !== 'transparent' &&
    (saved.appearanceMode === 'system' || saved.appearanceMode === 'dark');
  const themes = isRecord(saved.customThemeCatalog) ? saved.customThemeCatalog : {};
  return {
    ...saved,
    ...migrateSession(saved, environmentKey),
    authEnvironmentKey: environmentKey,
    cloud_model_type: modelIdOrDefault(saved.cloud_model_type),
    codex_model_type: modelIdOrDefault(saved.codex_model_type),
    workspaceMainBackground: readWorkspaceBackground(saved.workspaceMainBackground),
    appearance,
    appearanceMode: keepsMode ? saved.appearanceMode : appearance,
    customThemeCatalog: { light: themes.light ?? {}, dark: themes.dark ?? {} },
  };
}

function migrateSession(saved: Record<string, unknown>, environmentKey: string): object {
  if (saved.authEnvironmentKey !== environmentKey) return SIGNED_OUT;
  if (typeof saved.token !== 'string') return {};
  return { user_id: saved.user_id ?? decodeTokenUserId(saved.token) };
}

function modelIdOrDefault(saved: unknown): string {
  return typeof saved === 'string' && saved ? saved : DEFAULT_CLOUD_MODEL_ID;
}

/** The id in the token's payload; null when there is none. Doesn't check that the token is valid. */
export function decodeTokenUserId(token: string | null): number | null {
  try {
    const [, payload = ''] = (token ?? '').split('.');
    const { id } = JSON.parse(atob(payload.replaceAll('-', '+').replaceAll('_', '/')));
    return typeof id === 'number' ? id : null;
  } catch {
    return null;
  }
}
