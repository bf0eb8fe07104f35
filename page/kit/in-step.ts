/**
 * Calls it at each whole multiple of the time, by the computer's clock: what changes together is drawn once.
 * Returns a function that stops it.
 */
export function inStep(ms: number, act: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  function wait(): void {
    timer = setTimeout(
      () => {
        wait();
        act();
      },
      ms - (Date.now() % ms),
    );
  }
  wait();
  return () => clearTimeout(timer);
}
