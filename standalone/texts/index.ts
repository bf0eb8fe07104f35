import { AsyncLocalStorage } from 'node:async_hooks';
import { findLocale, LocaleCode } from '#api/languages.ts';
import type { Translation } from './translation.ts';

const TABLES = {
  ar: async () => (await import('./ar.ts')).texts,
  de: async () => (await import('./de.ts')).texts,
  es: async () => (await import('./es.ts')).texts,
  fr: async () => (await import('./fr.ts')).texts,
  it: async () => (await import('./it.ts')).texts,
  ja: async () => (await import('./ja.ts')).texts,
  ko: async () => (await import('./ko.ts')).texts,
  ru: async () => (await import('./ru.ts')).texts,
  'zh-Hans': async () => (await import('./zh-Hans.ts')).texts,
  'zh-Hant': async () => (await import('./zh-Hant.ts')).texts,
} satisfies Record<Exclude<LocaleCode, 'en-US'>, () => Promise<Translation>>;

const asked = new AsyncLocalStorage<{ language: LocaleCode; table: Translation | null }>();

/**
 * Makes `say` use the language of a request while `act` runs, and in everything that it starts.
 * `accepted` is the request's Accept-Language header.
 */
export async function inLanguageOf<Result>(
  accepted: string | undefined,
  act: () => Promise<Result>,
): Promise<Result> {
  const language = findLanguage(accepted ?? '');
  const table = language === LocaleCode.English ? null : await TABLES[language]();
  return asked.run({ language, table }, act);
}

/** Returns English outside a request. */
export function currentLanguage(): LocaleCode {
  return asked.getStore()?.language ?? LocaleCode.English;
}

/** Numbers are formatted in the user's language. Pass those that aren't amounts as text. */
export function say(
  text: keyof Translation,
  values: Record<string, string | number | undefined> = {},
): string {
  const { table, language } = asked.getStore() ?? {};
  return (table?.[text] ?? text).replace(/\{(\w+)\}/g, (_, name) => {
    const value = values[name] ?? '';
    return typeof value === 'number' ? value.toLocaleString(language ?? LocaleCode.English) : value;
  });
}

/** Returns the first supported language. Browsers list the user's favourite first. */
function findLanguage(accepted: string): LocaleCode {
  for (const entry of accepted.split(',')) {
    const [tag = ''] = entry.split(';');
    const locale = findLocale(tag);
    if (locale) return locale;
  }
  return LocaleCode.English;
}
