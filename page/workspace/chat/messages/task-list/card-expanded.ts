// Which cards are expanded, for as long as the window is open.

export function getTaskCardExpandedKey(chatId: string, taskId: string): string {
  return ['quelix:task-card-expanded', chatId, taskId].join(':');
}

export function readTaskCardExpanded(key: string): boolean {
  try {
    return sessionStorage.getItem(key) === '1';
  } catch {
    return false;
  }
}

export function writeTaskCardExpanded(key: string, isExpanded: boolean): void {
  try {
    sessionStorage.setItem(key, isExpanded ? '1' : '0');
  } catch {
    // Storage is full or disabled, so the card starts collapsed next time.
  }
}
