import type { IpcResult } from '#bridge/records.ts';

/** Returns a failure instead of throwing it. `fallback` replaces an empty message. */
export async function reportFailure<Data extends object>(
  work: () => Promise<Data>,
  fallback: string,
): Promise<IpcResult<Data>> {
  try {
    return { success: true, ...(await work()) };
  } catch (error) {
    return { success: false, error: (error instanceof Error && error.message) || fallback };
  }
}
