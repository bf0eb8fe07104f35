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

/** For the names of a user's folders on the backend; null when nothing usable is left. */
export function sanitizeUserIdPart(part: string | number | null | undefined): string | null {
  const name = String(part ?? '')
    .replace(/[\\/*?:"<>|\s]/g, '_')
    .replace(/^\.+|\.+$/g, '');
  return name || null;
}
