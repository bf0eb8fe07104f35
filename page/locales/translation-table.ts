import type { english } from './en-US/index.ts';

/** Texts, or further records of texts, by key. */
export interface TextRecord {
  [key: string]: string | TextRecord;
}

/** Missing texts are shown in English. */
export type TranslationTable = { [Namespace in keyof typeof english]?: TextRecord };
