/** One after the other among all tabs, where the browser can see to that. */
export function inTurn<Value>(name: string, act: () => Promise<Value>): Promise<Value> {
  const locks = globalThis.navigator?.locks;
  return locks ? locks.request(name, act) : act();
}

/** Whoever gives a session its next message. */
export function sendingTo(projectId: string): string {
  return `quelix:send:${projectId}`;
}
