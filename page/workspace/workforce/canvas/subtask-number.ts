/**
 * The number of a subtask in its plan. The first piece of a longer id names the whole task. Null for a
 * subtask that has none, such as one that the user added.
 */
export function formatSubtaskNumber(id: string): string | null {
  const pieces = id.split('.');
  const numbers = pieces.length > 1 ? pieces.slice(1) : pieces;
  if (!numbers.every((piece) => /^\d+$/.test(piece))) return null;
  return numbers.map(Number).join('.');
}
