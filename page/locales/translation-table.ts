import type { english } from './en-US/index.ts';

/** A text, or more texts under a longer key. */
export interface TextRecord {
  [key: string]: string | TextRecord;
}

/** What a locale lacks is shown in English. */
export type TranslationTable = { [Namespace in keyof typeof english]?: TextRecord };
