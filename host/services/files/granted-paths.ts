import { existsSync, readFileSync } from 'node:fs';
import { createTurns } from '#api/turns.ts';
import { setDamagedAside } from '#disk/damaged-copy.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import type { Log } from '#host/log.ts';

/** Beyond this number, the oldest are forgotten. */
const MAXIMUM_REMEMBERED = 1000;

/** The real paths that the user handed over. */
export interface GrantedPaths extends Iterable<string> {
  has(path: string): boolean;
  add(path: string): unknown;
}

/** Remembers them after a restart, too: sent messages and drafts still show these files. */
export function createGrantedPaths(file: string, log: Log): GrantedPaths {
  const paths = new Set(readPaths(file));
  const inTurn = createTurns();
  let nextSave: Promise<void> | null = null;

  /** Files that are handed over together are saved together. */
  function save(): Promise<void> {
    nextSave ??= inTurn(() => {
      nextSave = null;
      return writeWholeFile(file, JSON.stringify([...paths].slice(-MAXIMUM_REMEMBERED)));
    }).catch((error) => log.warn(`Failed to remember a chosen file: ${error}`));
    return nextSave;
  }

  return {
    has: (path) => paths.has(path),
    [Symbol.iterator]: () => paths.values(),
    add(path) {
      paths.delete(path);
      paths.add(path);
      return save();
    },
  };
}

function readPaths(file: string): string[] {
  if (!existsSync(file)) return [];
  try {
    const saved: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return Array.isArray(saved) ? saved.filter((path) => typeof path === 'string') : [];
  } catch {
    // The user has to choose these files anew.
    setDamagedAside(file);
    return [];
  }
}
