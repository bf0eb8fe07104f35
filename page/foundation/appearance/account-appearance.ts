import type { AuthRecord } from '../account/auth-record.ts';
import { getAuthStore, useAuthStore } from '../account/auth-store.ts';
import type { ThemeMode } from './theme-choice.ts';

/** How the user wants the page to look, which is kept with the account. */
export type Appearance = Pick<
  AuthRecord,
  | 'appearance'
  | 'appearanceMode'
  | 'lightColorThemeId'
  | 'darkColorThemeId'
  | 'customThemeCatalog'
  | 'themeContrast'
>;

export function useAppearance<Selected>(select: (appearance: Appearance) => Selected): Selected {
  return useAuthStore(select);
}

/** Records the mode in effect, which follows the system where the user wants that. */
export function setResolvedAppearance(mode: ThemeMode): void {
  getAuthStore().setResolvedAppearance(mode);
}
