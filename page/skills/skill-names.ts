/** The folder of a skill. It is one part of paths, so never one that names another folder. */
export function toSkillDirName(name: string): string {
  const folder = name
    .replace(/[\\/*?:"<>|\s]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '');
  return /^\.*$/.test(folder) ? 'skill' : folder;
}

/** Of the folders of a user on the backend; null when nothing is left of the name. */
export function sanitizeUserIdPart(part: string | number | null | undefined): string | null {
  const name = String(part ?? '')
    .replace(/[\\/*?:"<>|\s]/g, '_')
    .replace(/^\.+|\.+$/g, '');
  return name || null;
}
