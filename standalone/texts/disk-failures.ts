import { basename } from 'node:path';
import { say } from './index.ts';

/** Says what the user can do about a failure of the disk. Returns null for any other. */
export function sayDiskFailure(error: unknown): string | null {
  const {
    code,
    path = '',
    dest = path,
  } = Object(error) as NodeJS.ErrnoException & {
    dest?: string;
  };
  if (code === 'ENOSPC') return say('The disk is full. Free some space and try again.');
  if (code === 'ENAMETOOLONG') {
    return say('This name is too long for this computer: {name}', {
      name: basename(dest),
    });
  }
  if (code !== 'EBUSY') return null;
  return say('{name} is open in another program. Close it there, and try again.', {
    name: basename(path),
  });
}
