import { english } from './en-US.ts';

export type HostTexts = Record<keyof typeof english, string>;

/** In the language of the page, or of the system while there is none. */
export let texts: HostTexts = english;

export function setTexts(chosen: HostTexts): void {
  texts = chosen;
}

/** Replaces the text's placeholder, such as "{name}", with the value. */
export function fill(text: string, value: string): string {
  return text.replace(/\{\w+\}/, () => value);
}
