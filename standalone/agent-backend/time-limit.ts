/**
 * Returns a signal that also fires when the time is over. Some versions of Node forget a timeout of which
 * only `AbortSignal.any` knows.
 */
export function withTimeLimit(signal: AbortSignal, limitMs: number): AbortSignal {
  const late = new AbortController();
  const timer = setTimeout(
    () => late.abort(new DOMException('It took too long', 'TimeoutError')),
    limitMs,
  );
  timer.unref();
  return AbortSignal.any([signal, late.signal]);
}
