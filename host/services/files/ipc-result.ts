import type { IpcResult } from '#bridge/records.ts';
import { type HostTexts, texts, toldOf } from '#host/texts/index.ts';

/**
 * Returns a failure instead of throwing it, in the user's language and with `fallback` for one
 * without a reason. The log gets the original message.
 */
export async function reportFailure<Data extends object>(
  work: () => Promise<Data>,
  fallback: keyof HostTexts,
  log?: (message: string) => void,
): Promise<IpcResult<Data>> {
  try {
    return { success: true, ...(await work()) };
  } catch (error) {
    log?.(error instanceof Error ? error.message : String(error));
    return { success: false, error: toldOf(error) || texts[fallback] };
  }
}
