import { LocaleCode } from '#api/languages.ts';

/** "system" follows the language of the operating system or browser. */
export type LanguageChoice = 'system' | LocaleCode;

interface LanguageOption {
  key: LanguageChoice;
  /** The language's own name for itself; empty for "system", for which each menu has its own text. */
  label: string;
}

const NATIVE_NAMES: LanguageOption[] = [
  { key: LocaleCode.English, label: 'English' },
  { key: LocaleCode.SimplifiedChinese, label: '简体中文' },
  { key: LocaleCode.TraditionalChinese, label: '繁體中文' },
  { key: LocaleCode.Japanese, label: '日本語' },
  { key: LocaleCode.Arabic, label: 'العربية' },
  { key: LocaleCode.French, label: 'Français' },
  { key: LocaleCode.German, label: 'Deutsch' },
  { key: LocaleCode.Russian, label: 'Русский' },
  { key: LocaleCode.Spanish, label: 'Español' },
  { key: LocaleCode.Korean, label: '한국어' },
  { key: LocaleCode.Italian, label: 'Italiano' },
];

export const LANGUAGE_MENU_OPTIONS: LanguageOption[] = [
  { key: 'system', label: '' },
  ...NATIVE_NAMES,
];

/** The first-run list has room to show the two Chinese scripts as variants of one language. */
export const ONBOARDING_LANGUAGE_OPTIONS: LanguageOption[] = LANGUAGE_MENU_OPTIONS.map((option) => {
  if (option.key === LocaleCode.SimplifiedChinese) return { ...option, label: '中文（简体）' };
  if (option.key === LocaleCode.TraditionalChinese) return { ...option, label: '中文（繁體）' };
  return option;
});
