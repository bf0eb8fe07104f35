/*
 * Speaks each translated locale in turn and checks that its texts keep the placeholders `fill`
 * needs, then returns to English.
 */
import { afterAll, expect, test } from 'vitest';
import { TRANSLATED_LOCALES } from '#page/locales/index.ts';
import { english } from './en-US.ts';
import { type HostTexts, texts } from './index.ts';
import { speak } from './languages.ts';

afterAll(() => speak('en-US'));

/**
 * Pairs each name with its placeholders, or null if it has none. Names are compared in order, too.
 */
const gapsOf = (table: HostTexts) =>
  Object.entries(table).map(([name, text]) => [name, text.match(/\{\w+\}/g)]);

test.each(TRANSLATED_LOCALES)('the texts of %s have the gaps of the English ones', (locale) => {
  speak(locale);
  expect(texts).not.toBe(english);
  expect(gapsOf(texts)).toEqual(gapsOf(english));
});
