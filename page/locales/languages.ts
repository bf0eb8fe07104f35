/** The languages of the interface. */
export const LocaleCode = {
  SimplifiedChinese: 'zh-Hans',
  TraditionalChinese: 'zh-Hant',
  English: 'en-US',
  German: 'de',
  Korean: 'ko',
  Japanese: 'ja',
  French: 'fr',
  Russian: 'ru',
  Italian: 'it',
  Arabic: 'ar',
  Spanish: 'es',
} as const;
export type LocaleCode = (typeof LocaleCode)[keyof typeof LocaleCode];

/** "system" follows the language of the operating system or browser. */
export type LanguageChoice = 'system' | LocaleCode;

interface LanguageOption {
  key: LanguageChoice;
  /** The language's own name for itself; empty for "system", which each menu words itself. */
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

/** At first run, where there is room, the two Chinese scripts read as variants of one language. */
export const ONBOARDING_LANGUAGE_OPTIONS: LanguageOption[] = LANGUAGE_MENU_OPTIONS.map((option) => {
  if (option.key === LocaleCode.SimplifiedChinese) return { ...option, label: '中文（简体）' };
  if (option.key === LocaleCode.TraditionalChinese) return { ...option, label: '中文（繁體）' };
  return option;
});

/** Codes that stand for a language whatever its region. */
const LANGUAGE_BASE_CODES = ['ar', 'de', 'es', 'fr', 'it', 'ja', 'ko', 'ru'] as const;

const CHINESE_BY_REGION: Record<string, LocaleCode> = {
  cn: LocaleCode.SimplifiedChinese,
  sg: LocaleCode.SimplifiedChinese,
  tw: LocaleCode.TraditionalChinese,
  hk: LocaleCode.TraditionalChinese,
  mo: LocaleCode.TraditionalChinese,
};

/** The interface's language for a language tag of any form. */
export function normalizeLanguageTag(
  tag: string | null | undefined,
  fallback: LocaleCode = LocaleCode.English,
): LocaleCode {
  const [language, second = ''] = (tag ?? '').trim().replaceAll('_', '-').toLowerCase().split('-');
  if (language === 'en') return LocaleCode.English;
  if (language === 'zh') {
    // The script decides before the region: zh-Hans-HK is simplified.
    if (second === 'hans') return LocaleCode.SimplifiedChinese;
    if (second === 'hant') return LocaleCode.TraditionalChinese;
    return CHINESE_BY_REGION[second] ?? fallback;
  }
  return LANGUAGE_BASE_CODES.find((code) => code === language) ?? fallback;
}
