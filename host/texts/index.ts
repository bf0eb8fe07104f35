import { english } from './en-US.ts';

export type HostTexts = Record<keyof typeof english, string>;

/** In the language of the page, or of the system while there is none. */
export let texts: HostTexts = english;

export function setTexts(chosen: HostTexts): void {
  texts = chosen;
}

/** A failure that the user reads in their language. Its own message is English, for the log. */
export class ToldError extends Error {
  readonly told: string;

  constructor(text: keyof HostTexts, value = '') {
    super(fill(english[text], value));
    this.told = fill(texts[text], value);
  }
}

/** What the user reads of a failure. */
export function toldOf(error: unknown): string {
  if (error instanceof ToldError) return error.told;
  const { code, path = '' } = Object(error) as NodeJS.ErrnoException;
  // Without node:path, because dialogs that are drawn in a page use these texts, too.
  if (code === 'EBUSY') return fill(texts.fileInUse, path.split(/[/\\]/).at(-1) ?? '');
  return error instanceof Error ? error.message : String(error);
}

/** Replaces the text's placeholder, such as "{name}", with the value. */
export function fill(text: string, value: string): string {
  return text.replace(/\{\w+\}/, () => value);
}
