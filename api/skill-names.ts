/** The folder name of a skill: always a single path segment, and never a hidden one. */
export function toSkillDirName(name: string): string {
  const folder = name
    .replace(/[\\/*?:"<>|\s]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^[-.]+|-$/g, '');
  return folder || 'skill';
}

/** Returns the name, with a number if it is taken: settings and agents know a skill by its name. */
export function freeSkillName(name: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let number = 2; isTaken(free); number++) free = `${name} ${number}`;
  return free;
}

/**
 * Returns a function that gives each of many names the first free number, if it has come before.
 * Names with the same key are the same.
 */
export function numberNames(keyOf = (name: string) => name): (name: string) => string {
  const taken = new Set<string>();
  const lastNumbers = new Map<string, number>();
  return (name) => {
    let number = lastNumbers.get(keyOf(name)) ?? 1;
    let free = name;
    while (taken.has(keyOf(free))) {
      number += 1;
      free = `${name} ${number}`;
    }
    lastNumbers.set(keyOf(name), number);
    taken.add(keyOf(free));
    return free;
  };
}

/** For the names of a user's folders on the backend; null when nothing usable is left. */
export function sanitizeUserIdPart(part: string | number | null | undefined): string | null {
  const name = String(part ?? '')
    .replace(/[\\/*?:"<>|\s]/g, '_')
    .replace(/^\.+|\.+$/g, '');
  return name || null;
}
