/** Rejects as soon as the signal aborts, even if `work` continues. */
export function unlessAborted<Value>(signal: AbortSignal, work: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    else signal.addEventListener('abort', stop, { once: true });
    // Also after that: a failure that nobody heeds would end the program.
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}
