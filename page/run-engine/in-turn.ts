export { inTurn } from '#page/foundation/in-turn.ts';

/** The turn for giving a session its next message. */
export function sendingTo(projectId: string): string {
  return `quelix:send:${projectId}`;
}
