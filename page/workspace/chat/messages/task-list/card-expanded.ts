/** Remembers which cards are expanded for as long as the window is open. */

export function getTaskCardExpandedKey(chatId?: string, taskId?: string | null): string | null {
  if (!taskId) return null;
  return ['quelix:task-card-expanded', chatId, taskId].filter(Boolean).join(':');
}

export function readTaskCardExpanded(key: string | null): boolean {
  try {
    return key !== null && sessionStorage.getItem(key) === '1';
  } catch {
    return false;
  }
}

export function writeTaskCardExpanded(key: string | null, isExpanded: boolean): void {
  try {
    if (key) sessionStorage.setItem(key, isExpanded ? '1' : '0');
  } catch {
    // Storage is full or disabled, so the card starts collapsed next time.
  }
}
