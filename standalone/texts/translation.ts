import type { texts as german } from './de.ts';

/** Everything that the services say to the user, by its English words. */
export type Translation = Record<keyof typeof german, string>;
