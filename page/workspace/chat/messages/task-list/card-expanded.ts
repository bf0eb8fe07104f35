/** Remembers which tasks' cards are expanded for as long as the window is open. */
export function readTaskCardExpanded(taskId: string): boolean {
  try {
    return sessionStorage.getItem(keyOf(taskId)) === '1';
  } catch {
    return false;
  }
}

export function writeTaskCardExpanded(taskId: string, isExpanded: boolean): void {
  try {
    sessionStorage.setItem(keyOf(taskId), isExpanded ? '1' : '0');
  } catch {
    // Storage is full or disabled, so the card starts collapsed next time.
  }
}

function keyOf(taskId: string): string {
  return `quelix:task-card-expanded:${taskId}`;
}
