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

/** Languages that we have in one variant only, whatever the region. */
const LANGUAGE_BASE_CODES = ['ar', 'de', 'es', 'fr', 'it', 'ja', 'ko', 'ru'] as const;

const CHINESE_BY_REGION: Record<string, LocaleCode> = {
  cn: LocaleCode.SimplifiedChinese,
  sg: LocaleCode.SimplifiedChinese,
  tw: LocaleCode.TraditionalChinese,
  hk: LocaleCode.TraditionalChinese,
  mo: LocaleCode.TraditionalChinese,
};

/** Finds the interface language for a language tag in any format. */
export function normalizeLanguageTag(
  tag: string | null | undefined,
  fallback: LocaleCode = LocaleCode.English,
): LocaleCode {
  const [language, second = ''] = (tag ?? '').trim().replaceAll('_', '-').toLowerCase().split('-');
  if (language === 'en') return LocaleCode.English;
  if (language === 'zh') {
    // The script counts before the region: zh-Hans-HK is simplified.
    if (second === 'hans') return LocaleCode.SimplifiedChinese;
    if (second === 'hant') return LocaleCode.TraditionalChinese;
    return CHINESE_BY_REGION[second] ?? fallback;
  }
  return LANGUAGE_BASE_CODES.find((code) => code === language) ?? fallback;
}
