/** Runs the actions with this name one after the other, across all tabs if the browser has locks. */
export function inTurn<Value>(name: string, act: () => Promise<Value>): Promise<Value> {
  const locks = globalThis.navigator?.locks;
  return locks ? locks.request(name, act) : act();
}

/** The turn for giving a session its next message. */
export function sendingTo(projectId: string): string {
  return `quelix:send:${projectId}`;
}
