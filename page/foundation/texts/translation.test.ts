/*
 * Starts the translation module anew for each case, as a reload of the page would. `startPage`
 * sets the system's language and the stored choice, imports the modules and waits for the first
 * language. The tests then change the choice through the module or the stored record, or replace
 * the texts of the current language, and look at what is shown and what is kept.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { memoryStorage } from '#page/testing/memory-storage.ts';

/** A start of the page on a computer that speaks `system`, with `stored` in the user's record. */
async function startPage(system: string, stored?: string) {
  // Modules keep their state. Without this the imports below would give the instance of the test
  // before, with its language and texts.
  vi.resetModules();
  vi.stubGlobal('navigator', { language: system });
  const { getApiEnvironmentKey } = await import('../environment-key.ts');
  const state = { language: stored, authEnvironmentKey: getApiEnvironmentKey() };
  vi.stubGlobal(
    'localStorage',
    memoryStorage(stored ? { 'auth-storage': { state, version: 11 } } : {}),
  );
  // Both imports come after the same reset, so the store returned here is the one that the
  // translation module listens to.
  const translation = await import('./translation.ts');
  const { followOtherTabs, getAuthStore } = await import('../account/auth-store.ts');
  await translation.startLanguage();
  return { ...translation, followOtherTabs, storedLanguage: () => getAuthStore().language };
}

// A switch of language writes to the log. `void` matters: Vitest calls a function that
// `beforeEach` returns as its cleanup, and a spy is a function.
beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
afterEach(() => vi.unstubAllGlobals());

// A choice that isn't supported gives way to the system's language, as "pt-BR" does to "fr-CA",
// and English comes last. A bare "zh" doesn't say which script, so it ends in English too.
test.each([
  ['de-AT', undefined, 'de'],
  ['zh-TW', 'system', 'zh-Hant'],
  ['en-US', 'ru', 'ru'],
  ['en-US', 'zh_TW', 'zh-Hant'],
  ['en-US', 'zh-Hans-HK', 'zh-Hans'],
  ['fr-CA', 'pt-BR', 'fr'],
  ['zh', undefined, 'en-US'],
  ['pt-BR', 'system', 'en-US'],
  ['es-419', undefined, 'es'],
  ['', undefined, 'en-US'],
])(
  'on a computer in "%s" with the choice %s the page starts in %s',
  async (system, stored, shown) => {
    const { i18n, storedLanguage } = await startPage(system, stored);
    expect(i18n.language).toBe(shown);
    // Only the language shown is normalized. The record keeps the choice as it was, even "zh_TW"
    // or one that isn't supported.
    expect(storedLanguage()).toBe(stored ?? 'system');
  },
);

test('a chosen language shows and is kept; "system" is kept as such', async () => {
  const { i18n, applyLanguageChoice, storedLanguage } = await startPage('ja-JP', 'de');
  applyLanguageChoice('system');
  // The store's subscriber makes the switch, and `applyLanguageChoice` doesn't wait for that, so
  // awaiting the call wouldn't be enough.
  await vi.waitFor(() => expect(i18n.language).toBe('ja'));
  expect(storedLanguage()).toBe('system');
  applyLanguageChoice('ko');
  await vi.waitFor(() => expect(i18n.language).toBe('ko'));
  expect(storedLanguage()).toBe('ko');
});

test('a language whose texts can’t be loaded can be chosen again, or shows after a reload', async () => {
  // Receives the `pagehide` listener that a failed choice leaves behind, so that the test can
  // decide when the page goes away.
  const page = new EventTarget();
  vi.stubGlobal('window', page);
  vi.doMock('#page/locales/fr/index.ts', () => {
    throw new Error('The server is away');
  });
  const { i18n, applyLanguageChoice, storedLanguage } = await startPage('en-US', 'de');
  await expect(applyLanguageChoice('fr')).rejects.toThrow();
  // The texts are loaded before the choice is stored, so a failure changes neither.
  expect([i18n.language, storedLanguage()]).toEqual(['de', 'de']);
  vi.doUnmock('#page/locales/fr/index.ts');
  await applyLanguageChoice('fr');
  await vi.waitFor(() => expect(i18n.language).toBe('fr'));

  vi.doMock('#page/locales/it/index.ts', () => {
    throw new Error('This version is gone');
  });
  await expect(applyLanguageChoice('it')).rejects.toThrow();
  expect(storedLanguage()).toBe('fr');
  vi.doUnmock('#page/locales/it/index.ts');
  // The failed choices of French and Italian have each left a listener. Both run now, but each
  // compares its choice with the last one made, so only Italian is written.
  page.dispatchEvent(new Event('pagehide'));
  expect(storedLanguage()).toBe('it');
});

test('a language chosen in another tab shows here too', async () => {
  const { i18n, followOtherTabs } = await startPage('en-US', 'de');
  const page = new EventTarget();
  vi.stubGlobal('window', page);
  followOtherTabs();
  const record = JSON.parse(localStorage.getItem('auth-storage') ?? '');
  record.state.language = 'fr';
  localStorage.setItem('auth-storage', JSON.stringify(record));
  // Browsers send `storage` events to the other tabs, not to the one that writes. The test
  // therefore writes the record and sends the event itself, with the key added to a plain event.
  page.dispatchEvent(Object.assign(new Event('storage'), { key: 'auth-storage' }));
  await vi.waitFor(() => expect(i18n.language).toBe('fr'));
});

describe('a text', () => {
  /** Gives a language these texts only. */
  function speak(i18n: Awaited<ReturnType<typeof startPage>>['i18n'], texts: object) {
    // Adding alone would merge the new groups into the loaded table and leave its other groups
    // there.
    i18n.removeResourceBundle(i18n.language, 'translation');
    i18n.addResourceBundle(i18n.language, 'translation', texts);
  }

  test('that a language lacks shows in English, then as its caller words it', async () => {
    const { i18n, translate } = await startPage('de-DE');
    speak(i18n, { common: { cancel: 'Abbrechen' } });
    expect(translate('common.cancel')).toBe('Abbrechen');
    expect(translate('common.close')).toBe('Close');
    // Keys are typed from the English table, so the cast passes this one off as a key that is
    // known.
    const key = 'chat.not-there-yet' as 'chat.agent';
    expect(translate(key, { defaultValue: 'Soon' })).toBe('Soon');
  });

  test('takes the plural form of the table that it comes from', async () => {
    const { i18n, translate } = await startPage('ru');
    const edited = (count: number) => translate('chat.files-edited', { count });
    speak(i18n, {});
    // Russian has no texts here, so the English forms are chosen by the English rule: "one" for 1,
    // "other" for 0 and 2.
    expect([0, 1, 2].map(edited)).toEqual(['Edited 0 files', 'Edited 1 file', 'Edited 2 files']);
    const chat = {
      'files-edited_one': 'one',
      'files-edited_few': 'few',
      'files-edited_many': 'many',
      'files-edited_other': 'other',
    };
    speak(i18n, { chat });
    // By the Russian rule 21 takes the form of 1, 22 that of 2, and 5 has its own; a fraction
    // takes "other".
    expect([21, 22, 5, 1.5].map(edited)).toEqual(['one', 'few', 'many', 'other']);
  });

  test('writes large amounts as the language does, and other numbers as they are', async () => {
    const { i18n, translate } = await startPage('de');
    // `port` isn't among the names that count as amounts, otherwise it would read "8.080".
    const port = 8080;
    speak(i18n, { chat: { 'files-edited_other': '{{count}} von {{total}} Dateien ({{port}})' } });
    expect(translate('chat.files-edited', { count: 1234, total: 20_002, port })).toBe(
      '1.234 von 20.002 Dateien (8080)',
    );
  });

  test('holds values exactly as given', async () => {
    const { translate } = await startPage('en');
    // Looks like markup, a placeholder and a reference to another text, none of which may be acted
    // on within a value.
    const name = '<b>"R&D"</b> {{count}} $t(common.close)';
    expect(translate('agents.library-select', { name })).toBe(`Select ${name}`);
  });

  test('is found under a key with dots and blanks', async () => {
    const { i18n, translate } = await startPage('de');
    // A dot also separates the levels of a key, yet `gpt-5.5-name` is a single key of the table.
    speak(i18n, { setting: { 'gpt-5.5-name': 'GPT' } });
    expect(translate('setting.gpt-5.5-name')).toBe('GPT');
    expect(translate('setting.configure {name} Toolkit', { name: 'X' })).toBe(
      'Configure X Toolkit',
    );
  });
});
