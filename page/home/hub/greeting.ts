/** The part of the day by which the user is greeted. */
export function dayTime(hour: number): 'morning' | 'afternoon' | 'evening' {
  if (hour >= 5 && hour < 12) return 'morning';
  return hour >= 12 && hour < 17 ? 'afternoon' : 'evening';
}

/** A name to greet the user with: "First Last" for "first.last@example.com". */
export function displayNameFromAccount(account: string): string {
  const text = account.trim();
  const [local = ''] = text.split('@');
  const words = local
    .replace(/[._-]+/g, ' ')
    .split(/\s+/)
    .filter(Boolean);
  const name = words.map((word) => word.charAt(0).toLocaleUpperCase() + word.slice(1)).join(' ');
  return name || text;
}
