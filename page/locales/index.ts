/*
 * Gives access to the tables of texts by locale. English is imported statically and is there at
 * once; the others are loaded by dynamic import when loadTranslations asks for them.
 */
import type { LocaleCode } from '#api/languages.ts';
import { english } from './en-US/index.ts';
import type { TranslationTable } from './translation-table.ts';

export { english };

type Translated = Exclude<LocaleCode, 'en-US'>;

/**
 * The Record type makes a locale without a loader a type error. The functions delay each import
 * until it is called.
 */
const TABLES: Record<Translated, () => Promise<{ default: TranslationTable }>> = {
  'zh-Hans': () => import('./zh-Hans/index.ts'),
  'zh-Hant': () => import('./zh-Hant/index.ts'),
  es: () => import('./es/index.ts'),
  ja: () => import('./ja/index.ts'),
  de: () => import('./de/index.ts'),
  fr: () => import('./fr/index.ts'),
  ru: () => import('./ru/index.ts'),
  it: () => import('./it/index.ts'),
  ar: () => import('./ar/index.ts'),
  ko: () => import('./ko/index.ts'),
};

export const TRANSLATED_LOCALES = Object.keys(TABLES) as Translated[];

export async function loadTranslations(locale: Translated): Promise<TranslationTable> {
  return (await TABLES[locale]()).default;
}
