const lastTurns = new Map<string, Promise<unknown>>();

/** Runs the actions with this name one after the other, across all tabs if the browser has locks. */
export function inTurn<Value>(name: string, act: () => Promise<Value>): Promise<Value> {
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(name, act);
  const turn = (lastTurns.get(name) ?? Promise.resolve()).then(act);
  const end = () => {
    if (lastTurns.get(name) === over) lastTurns.delete(name);
  };
  const over: Promise<void> = turn.then(end, end);
  lastTurns.set(name, over);
  return turn;
}
