/**
 * Runs tasks one after the other, as they came. A failed one doesn't keep the next from running.
 */
export function createTurns() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(task: () => Promise<Result>): Promise<Result> => {
    const turn = last.then(task, task);
    last = turn;
    return turn;
  };
}
