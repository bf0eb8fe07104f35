import type { IpcResult } from '#bridge/records.ts';

/** Answers a failure in place of throwing it; `fallback` speaks for one that says nothing. */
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
