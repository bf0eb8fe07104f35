/*
 * Holds the native menu's texts for each supported locale and finds the locale for a language tag.
 * The list of codes defines the type of a locale, and the record of texts is keyed by that type,
 * so a code added to the list doesn't compile until it has texts.
 */
import { nativeMenu as arabic } from './ar.ts';
import { nativeMenu as german } from './de.ts';
import { nativeMenu as english } from './en-US.ts';
import { nativeMenu as spanish } from './es.ts';
import { nativeMenu as french } from './fr.ts';
import { nativeMenu as italian } from './it.ts';
import { nativeMenu as japanese } from './ja.ts';
import { nativeMenu as korean } from './ko.ts';
import { nativeMenu as russian } from './ru.ts';
import { nativeMenu as simplifiedChinese } from './zh-Hans.ts';
import { nativeMenu as traditionalChinese } from './zh-Hant.ts';

const NATIVE_MENU_LOCALES = [
  'en-US',
  'zh-Hans',
  'zh-Hant',
  'de',
  'ko',
  'ja',
  'fr',
  'ru',
  'it',
  'ar',
  'es',
] as const;

export type LocaleCode = (typeof NATIVE_MENU_LOCALES)[number];
/**
 * The English texts set the labels that every other language must have.
 */
export type MenuTexts = typeof english;
export type MenuLabel = keyof MenuTexts;

const texts: Record<LocaleCode, MenuTexts> = {
  'en-US': english,
  'zh-Hans': simplifiedChinese,
  'zh-Hant': traditionalChinese,
  de: german,
  ko: korean,
  ja: japanese,
  fr: french,
  ru: russian,
  it: italian,
  ar: arabic,
  es: spanish,
};

export function menuTexts(locale: LocaleCode): MenuTexts {
  return texts[locale];
}

/**
 * Accepts exact codes only: "de" passes, "DE" and "de-AT" don't.
 */
export function isNativeMenuLocale(code: string): code is LocaleCode {
  return NATIVE_MENU_LOCALES.some((locale) => locale === code);
}

/**
 * Returns the menu locale for a language tag from the browser or the system, or null when there is
 * none.
 */
export function toNativeMenuLocale(language: unknown): LocaleCode | null {
  if (typeof language !== 'string') return null;
  // " de_AT.UTF-8" becomes "de-at.utf-8", and the part before its first hyphen is "de".
  const tag = language.trim().replaceAll('_', '-').toLowerCase();
  if (tag.startsWith('zh')) return /hant|tw|hk|mo/.test(tag) ? 'zh-Hant' : 'zh-Hans';
  if (tag.startsWith('en')) return 'en-US';
  // Chinese and English are settled above, because a bare "zh" or "en" isn't in the list.
  const [base = ''] = tag.split('-');
  return isNativeMenuLocale(base) ? base : null;
}
