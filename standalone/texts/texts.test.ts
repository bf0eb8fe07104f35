/*
 * Checks the translated texts and how a request's language is chosen and kept. The first test
 * loads the file of each listed language and compares its placeholders with those of the English
 * keys. The others go through inLanguageOf, which takes an accepted-languages string and a
 * callback, and through say, which is given no language and so depends on the call around it. The
 * last test lets two such calls overlap, to show that neither changes the language of the other.
 */
import { expect, test, vi } from 'vitest';
import { inLanguageOf, say } from './index.ts';

/**
 * Each entry is also a file name, since the test below imports `./${language}.ts`. English is not
 * listed because its texts are the keys of the other files. A language missing here goes unchecked
 * by that test.
 */
const LANGUAGES = ['ar', 'de', 'es', 'fr', 'it', 'ja', 'ko', 'ru', 'zh-Hans', 'zh-Hant'];

test.each(LANGUAGES)('each text in %s has the places of the English one', async (language) => {
  // The path is known only at run time, so Vite can't analyze the import; the comment inside it
  // keeps Vite from warning about that.
  const { texts } = await import(/* @vite-ignore */ `./${language}.ts`);
  // Sorting lets a translation put its places in another order: "Secret {name} for {server}" gives
  // {name},{server} even where the translation names {server} first. Repeated places stay in the
  // list, so a text that needs {address} twice must have it twice. match returns null for a text
  // without places, hence the empty list. Braces around anything but word characters, as in
  // {"text": "…"}, don't count as a place.
  const placesOf = (text: string) => text.match(/\{\w+\}/g)?.sort() ?? [];
  // An empty translation is wrong even if the English text has no places, which the comparison
  // alone would let pass.
  const wrong = Object.entries<string>(texts).filter(
    ([english, text]) => !text || placesOf(text).join() !== placesOf(english).join(),
  );
  // Comparing the list itself, not its length, makes a failure print the English texts and
  // translations at fault.
  expect(wrong).toEqual([]);
});

// The first accepted language that has texts wins, and English is the fallback. In
// "pt-BR,de-AT;q=0.9,en;q=0.8" there is nothing for pt-BR, so de-AT leads to German before English
// is reached; in "en-GB,de;q=0.5" English comes first and German is not used. Chinese depends on
// the region: zh-CN gets the simplified characters, zh-TW the traditional ones.
test.each([
  [undefined, 'World clock'],
  ['pt-BR,pt;q=0.9', 'World clock'],
  ['en-GB,de;q=0.5', 'World clock'],
  ['pt-BR,de-AT;q=0.9,en;q=0.8', 'Weltuhr'],
  ['zh-CN,zh;q=0.9', '世界时钟'],
  ['zh-TW', '世界時鐘'],
])('a browser that accepts %s gets the text: %s', async (accepted, text) => {
  expect(await inLanguageOf(accepted, async () => say('World clock'))).toBe(text);
});

// The German work stops halfway and is resumed from inside a Japanese request. If the language
// were one shared variable, or were taken from whoever resumes the work, the text would come out
// in the wrong language.
test('work started by a request keeps its language, whatever other requests arrive', async () => {
  let goOn: (() => void) | undefined;
  const work = inLanguageOf('de', async () => {
    // Holds the work open until the other request calls goOn, so that say runs only after the
    // Japanese call has begun.
    await new Promise<void>((resolve) => {
      goOn = resolve;
    });
    return say('There are more than {count} files in it', { count: 10_000 });
  });
  // goOn is set only once the German callback has run up to its pause. Without this wait, goOn?.()
  // could find nothing to call, and awaiting work would then never end.
  await vi.waitUntil(() => goOn);
  await inLanguageOf('ja', async () => goOn?.());
  // The number shows the language as well: 10_000 is passed as a plain number and appears as
  // 10.000, with the German separator for thousands.
  expect(await work).toBe('Es sind mehr als 10.000 Dateien darin');
});
