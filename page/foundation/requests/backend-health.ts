import { resolveLocalBaseUrl, trackSessionId } from './connection.ts';

/** A backend that isn't there refuses at once, but a busy one may take seconds. */
const PROBE_LIMIT_MS = 10_000;
const PROBE_INTERVAL_MS = 500;

export async function probeLocalHealth(): Promise<boolean> {
  try {
    const base = await resolveLocalBaseUrl();
    const response = await fetch(`${base}/health`, { signal: AbortSignal.timeout(PROBE_LIMIT_MS) });
    // The first answer that the page gets.
    return trackSessionId(response).ok;
  } catch (error) {
    console.log('[Backend Health Check] Not ready:', error);
    return false;
  }
}

/** Resolves to whether the backend answered within the limit. */
export async function waitForLocalBackend(limitMs: number): Promise<boolean> {
  console.log('[Backend Health Check] Waiting for backend to be ready...');
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  while (elapsed() < limitMs) {
    if (await probeLocalHealth()) {
      console.log(`[Backend Health Check] Backend is ready after ${elapsed()}ms`);
      return true;
    }
    console.log(`[Backend Health Check] Backend not ready, retrying... (${elapsed()}ms elapsed)`);
    await new Promise((resolve) => setTimeout(resolve, PROBE_INTERVAL_MS));
  }
  console.error(`[Backend Health Check] Backend failed to start within ${limitMs}ms`);
  return false;
}
