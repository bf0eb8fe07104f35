/** The languages that the application speaks. */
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

/** Languages that we have in one variant only, whatever the region. */
const LANGUAGE_BASE_CODES = ['ar', 'de', 'es', 'fr', 'it', 'ja', 'ko', 'ru'] as const;

const CHINESE_BY_REGION: Record<string, LocaleCode> = {
  cn: LocaleCode.SimplifiedChinese,
  sg: LocaleCode.SimplifiedChinese,
  tw: LocaleCode.TraditionalChinese,
  hk: LocaleCode.TraditionalChinese,
  mo: LocaleCode.TraditionalChinese,
};

/** Returns the interface language for a language tag in any format. */
export function normalizeLanguageTag(
  tag: string | null | undefined,
  fallback: LocaleCode = LocaleCode.English,
): LocaleCode {
  return findLocale(tag ?? '') ?? fallback;
}

/** Returns undefined for a language that the application doesn't speak. */
export function findLocale(tag: string): LocaleCode | undefined {
  const [language, second = ''] = tag.trim().replaceAll('_', '-').toLowerCase().split('-');
  if (language === 'en') return LocaleCode.English;
  if (language === 'zh') {
    // The script counts before the region: zh-Hans-HK is simplified.
    if (second === 'hans') return LocaleCode.SimplifiedChinese;
    if (second === 'hant') return LocaleCode.TraditionalChinese;
    return CHINESE_BY_REGION[second];
  }
  return LANGUAGE_BASE_CODES.find((code) => code === language);
}
