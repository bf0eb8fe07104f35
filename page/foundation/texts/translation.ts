import { type BackendModule, createInstance, type FormatterModule } from 'i18next';
import { initReactI18next } from 'react-i18next';
import { LocaleCode, normalizeLanguageTag } from '#api/languages.ts';
import { english, loadTranslations, TRANSLATED_LOCALES } from '#page/locales/index.ts';
import type { LanguageChoice } from '#page/locales/languages.ts';
import { authStore, getAuthStore } from '../account/auth-store.ts';
import { queryClient } from '../query-client.ts';

declare module 'i18next' {
  interface CustomTypeOptions {
    // A key that is missing in the English table is a type error, unless the call has a default text.
    resources: { translation: typeof english };
    nsSeparator: false;
  }
}

/** The page's one translation instance. It speaks English until `startLanguage`. */
export const i18n = createInstance();

/** For code outside components; components use react-i18next's `useTranslation`. */
export const translate = i18n.t;
export type Translate = typeof translate;

/** An error with a text of ours. Its message follows the language, also while it is on screen. */
export class TranslatedError extends Error {
  readonly #text: () => string;

  constructor(text: () => string) {
    super();
    this.#text = text;
  }

  override get message(): string {
    return this.#text();
  }
}

const translations: BackendModule = {
  type: 'backend',
  callbackApi: true,
  init() {},
  read(language, _namespace, callback) {
    loadTexts(language).then(
      (table) => callback(null, table),
      (error: Error) => callback(error, false),
    );
  },
};

async function loadTexts(language: string): Promise<object> {
  const locale = TRANSLATED_LOCALES.find((known) => known === language);
  return locale ? loadTranslations(locale) : {};
}

/** Placeholders for how many there are. Other numbers, such as ports, are names. */
const AMOUNTS = ['count', 'total', 'visible', 'reviewed', 'done', 'completed', 'current'];

/** Writes the amounts in texts as the language does: "1,234 files". */
const counts: FormatterModule = {
  type: 'formatter',
  init() {},
  add() {},
  addCached() {},
  format: (value, _format, language, options) =>
    typeof value === 'number' && AMOUNTS.includes(options?.interpolationkey)
      ? value.toLocaleString(language)
      : value,
};

void i18n
  .use(initReactI18next)
  .use(translations)
  .use(counts)
  .init({
    // English is already there, so this completes synchronously and any module can translate.
    initAsync: false,
    resources: { [LocaleCode.English]: { translation: english } },
    partialBundledLanguages: true,
    supportedLngs: Object.values(LocaleCode),
    load: 'currentOnly',
    lng: LocaleCode.English,
    fallbackLng: LocaleCode.English,
    nsSeparator: false,
    // React escapes what it shows; everything else takes the text as it is.
    interpolation: { escapeValue: false, alwaysFormat: true },
  });

/**
 * Shows the language that the user chose, else that of the system, and follows each new choice, also one
 * made in another tab. The first render waits for it, so that English doesn't flash by. Wait with `then`:
 * a top-level `await` would hold up the very module that a table may need.
 */
export async function startLanguage(): Promise<void> {
  authStore.subscribe(({ language }) => {
    if (localeOf(language) === i18n.language) return;
    // What the services have said until now is in the former language.
    switchLanguage(language).then(() => queryClient.invalidateQueries(), console.error);
  });
  await switchLanguage(getAuthStore().language);
}

/** "system" and unknown languages fall back to the system's. */
function localeOf(choice: LanguageChoice): LocaleCode {
  return normalizeLanguageTag(choice, normalizeLanguageTag(navigator.language));
}

async function switchLanguage(choice: LanguageChoice): Promise<void> {
  const locale = localeOf(choice);
  // Without them i18next would switch to English, and never ask for them again.
  await loadTexts(locale);
  console.log('switchLanguage', locale);
  await i18n.changeLanguage(locale);
}

/** A language without texts of its own shows the English ones. */
export function languageOfTexts(): string {
  const texts = i18n.getResourceBundle(i18n.language, 'translation') ?? {};
  return Object.keys(texts).length > 0 ? i18n.language : LocaleCode.English;
}

let lastChoice: LanguageChoice;

/** Rejects if the texts can't be loaded; the page keeps its language then, until it is reloaded. */
export async function applyLanguageChoice(choice: LanguageChoice): Promise<void> {
  lastChoice = choice;
  const keep = () => {
    if (choice === lastChoice) getAuthStore().setLanguage(choice);
  };
  try {
    await loadTexts(localeOf(choice));
  } catch (error) {
    // After an update only the new version finds them, and the page is about to reload for it.
    window.addEventListener('pagehide', keep, { once: true });
    throw error;
  }
  keep();
}
