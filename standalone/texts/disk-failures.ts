/*
 * Turns a caught file-system error into a sentence that tells the user what to do, choosing it by
 * the error's Node.js code. The error is first opened up without trusting its shape, then the
 * codes are tested one after another, and the first match returns its text through say. A code
 * that matches nothing gives null, which leaves the caller to deal with the error as something
 * other than a disk failure.
 */
import { basename } from 'node:path';
import { say } from './index.ts';

/** Says what the user can do about a failure of the disk. Returns null for any other. */
export function sayDiskFailure(error: unknown): string | null {
  // Object() turns null and undefined into an empty object, so destructuring can't throw whatever
  // was caught. A thrown string or an error without a code simply ends in null further down. The
  // empty default for path matters because basename throws a TypeError on undefined. The order of
  // the properties matters too: dest falls back on path, so path has to be read first.
  const {
    code,
    path = '',
    dest = path,
  } = Object(error) as NodeJS.ErrnoException & {
    /**
     * Node.js sets dest on errors of calls with two paths, such as rename or copyFile, and
     * ErrnoException doesn't declare it.
     */
    dest?: string;
  };
  // A used-up quota (EDQUOT) gets the same advice as a full disk, since freeing space helps with
  // both. No file is named, because the space can be freed anywhere.
  if (code === 'ENOSPC' || code === 'EDQUOT') {
    return say('The disk is full. Free some space and try again.');
  }
  if (code === 'EROFS') return say('The disk is read-only. Allow writing to it, and try again.');
  // Both codes mean that the system refused the operation, so they share one answer about
  // permissions.
  if (code === 'EACCES' || code === 'EPERM') {
    // Only the last part of the path is shown: for /home/me/notes/plan.md the sentence names
    // plan.md. The name goes in as a value instead of being joined to the text, so the sentence
    // stays the same string for every file and can serve as a key in the translations.
    return say('Quelix has no access to {name}. Check its permissions, and try again.', {
      name: basename(path),
    });
  }
  if (code === 'ENAMETOOLONG') {
    // Uses dest because in a rename the new name is the likelier one to be too long. Renaming
    // /a/x.md to a very long name in /b reports that long name, not x.md. For a call with one path
    // dest equals path, so the same line covers both cases.
    return say('This name is too long for this computer: {name}', {
      name: basename(dest),
    });
  }
  // EBUSY is the last code handled, so everything else leaves here, including errors without a
  // code. A new code has to be tested above this line, or it returns null before it is reached.
  if (code !== 'EBUSY') return null;
  return say('{name} is open in another program. Close it there, and try again.', {
    name: basename(path),
  });
}
