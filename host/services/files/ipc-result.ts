import type { IpcResult } from '#bridge/records.ts';
import { type HostTexts, texts, toldOf } from '#host/texts/index.ts';

/** Returns a failure instead of throwing it, with `fallback` for one without a reason. */
export async function reportFailure<Data extends object>(
  work: () => Promise<Data>,
  fallback: keyof HostTexts,
): Promise<IpcResult<Data>> {
  try {
    return { success: true, ...(await work()) };
  } catch (error) {
    return { success: false, error: toldOf(error) || texts[fallback] };
  }
}
