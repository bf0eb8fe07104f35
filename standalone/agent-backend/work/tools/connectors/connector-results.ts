import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { reserveName } from '#disk/free-name.ts';
import { realPlace } from '#disk/inside.ts';
import { say } from '../../../../texts/index.ts';
import type { RunChanges } from '../../../changes/run-changes.ts';
import type { Asker, Run } from '../../../runs/run.ts';
import { effectOfWriting } from '../../approvals/files-programs-obey.ts';
import type { ConnectorProgram } from '../../approvals/files-run-by-connectors.ts';
import type { Permissions } from '../../approvals/permissions.ts';
import type { MadeFiles } from '../agents-own-files.ts';
import { requireFolder } from '../missing-folder.ts';
import type { Approval } from '../tool.ts';

const LONGEST_NAME = 100;

interface Places {
  run: Run;
  asker: Asker;
  permissions: Permissions;
  changes: RunChanges;
  /** Where the agent works. */
  folder: string;
  /** Where files stay that may not be written there. */
  results: string;
  madeFiles: MadeFiles;
  /** What the user's connectors run there. */
  programs: ConnectorProgram[];
}

/** Keeps a file that a tool has returned, and returns its path. */
export type KeepFile = (name: string, bytes: Uint8Array) => Promise<string>;

/** Files land in the task's folder, where the user finds them, unless they don't want that. */
export function keepIn(places: Places): KeepFile {
  const { run, asker, permissions, changes, folder, results, madeFiles, programs } = places;
  return async (given, bytes) => {
    const name = safeName(given);
    const place = join(folder, name);
    const [root = folder, realName = place] = await Promise.all([folder, place].map(realPlace));
    const effect = await effectOfWriting(realName, root, programs);
    const approval: Approval = {
      ...effect,
      title: say('Create a file'),
      question: say('Create {path}?', { path: name }),
      target: place,
      writesFile: true,
      ...(effect.kind === 'write' && { ownFile: 'new' }),
    };
    try {
      await permissions.obtain(approval, asker);
      requireFolder(folder);
    } catch {
      run.signal.throwIfAborted();
      await mkdir(results, { recursive: true, mode: 0o700 });
      return create(results, name, bytes);
    }
    const path = await changes.during(() => create(folder, name, bytes));
    await madeFiles.add(await realPlace(path));
    return path;
  };
}

/** Never replaces another file. */
async function create(folder: string, fileName: string, bytes: Uint8Array): Promise<string> {
  const path = await reserveName(folder, fileName);
  try {
    await writeFile(path, bytes);
    return path;
  } catch (error) {
    // On a full disk, a part of it would stay.
    await rm(path, { force: true });
    throw error;
  }
}

/** A name from elsewhere must not lead out of the folder, or hide the file. */
function safeName(name: string): string {
  const plain = name.replace(/^.*[\\/]/s, '').replace(/[\p{Cc}<>:"|?*]/gu, '_');
  return plain.replace(/^[.\s]+/, '').slice(-LONGEST_NAME) || 'file';
}
