/*
 * Runs the measurements of previews, terminal and view strictly in turn, so they don't compete for
 * the processor.
 */
import type { Bench } from '../bench.mjs';
import { measure as measurePreviews } from './host/preview.ts';
import { measure as measureTerminal } from './host/terminal.ts';
import { measure as measureView } from './host/view.ts';

export async function measure(bench: Bench): Promise<void> {
  await measurePreviews(bench);
  await measureTerminal(bench);
  await measureView(bench);
}
