/*
 * Measures themes first and Markdown after that, so their times don't disturb each other.
 */
import type { Bench } from '../bench.mjs';
import { measure as measureMarkdown } from './kit/markdown.ts';
import { measure as measureTheme } from './kit/theme.ts';

export async function measure(bench: Bench): Promise<void> {
  await measureTheme(bench);
  await measureMarkdown(bench);
}
