/** Whether each card is open, for as long as the window lives. */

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
    // Full or refused: the card starts closed next time.
  }
}
