import type { texts as german } from './de.ts';

/** Everything that the services say to the user, by the English text. */
export type Translation = Record<keyof typeof german, string>;
