/*
 * Maps each locale to the host's texts and switches between them. `speak` replaces the shared
 * `texts` binding, which importers read live, so the next text they look up is in the new
 * language, while strings already taken from it stay as they were.
 */
import type { LocaleCode } from '#bridge/menu-texts/index.ts';
import { texts as arabic } from './ar.ts';
import { texts as german } from './de.ts';
import { english } from './en-US.ts';
import { texts as spanish } from './es.ts';
import { texts as french } from './fr.ts';
import { type HostTexts, setTexts } from './index.ts';
import { texts as italian } from './it.ts';
import { texts as japanese } from './ja.ts';
import { texts as korean } from './ko.ts';
import { texts as russian } from './ru.ts';
import { texts as simplifiedChinese } from './zh-Hans.ts';
import { texts as traditionalChinese } from './zh-Hant.ts';

/**
 * The record type requires a table for every locale code, so the lookup in `speak` needs no
 * fallback.
 */
const LANGUAGES: Record<LocaleCode, HostTexts> = {
  'en-US': english,
  'zh-Hans': simplifiedChinese,
  'zh-Hant': traditionalChinese,
  ar: arabic,
  de: german,
  es: spanish,
  fr: french,
  it: italian,
  ja: japanese,
  ko: korean,
  ru: russian,
};

/** Lets the host's own dialogs and messages speak this language from now on. */
export function speak(locale: LocaleCode): void {
  setTexts(LANGUAGES[locale]);
}
