import { randomUUID } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import querystring from 'node:querystring';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import type { ContentBlock } from '@modelcontextprotocol/sdk/types.js';
import mime from 'mime';
import { reserveName } from '#disk/free-name.ts';
import { realPlace } from '#disk/inside.ts';
import { writeWholeFile } from '#disk/whole-file.ts';
import { say } from '../../../../texts/index.ts';
import type { RunChanges } from '../../../changes/run-changes.ts';
import type { Asker, Run } from '../../../runs/run.ts';
import { effectOfWriting } from '../../approvals/files-programs-obey.ts';
import { isData } from '../../approvals/files-run-by-command.ts';
import type { ConnectorProgram } from '../../approvals/files-run-by-connectors.ts';
import type { Permissions } from '../../approvals/permissions.ts';
import type { PreparedFiles } from '../../approvals/review/prepared-files.ts';
import type { MadeFiles } from '../agents-own-files.ts';
import type { LongTexts } from '../long-results.ts';
import { requireFolder } from '../missing-folder.ts';
import type { Approval } from '../tool.ts';

const LONGEST_NAME = 100;
/** A search may return links to very many files. */
const MOST_LINKED = 10;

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
  /** Learns of those that commands may run. */
  prepared: Pick<PreparedFiles, 'noteWrittenBy'>;
}

export interface ResultPlaces {
  /** Its folder also gets the pictures that the tools return. */
  longTexts: LongTexts;
  /** Keeps other files that they return. */
  keepFile: KeepFile;
}

export interface ResultHandling extends ResultPlaces {
  /** Hides what the server knows of the user's secrets. */
  hide(text: string): string;
}

/** Keeps a file that a tool has returned, and returns its path. */
export type KeepFile = (name: string, bytes: Uint8Array) => Promise<string>;

/** Agents can't open addresses that only the server knows, so what they lead to takes their place. */
export async function withLinked(
  content: ContentBlock[],
  client: Client,
  signal: AbortSignal,
): Promise<ContentBlock[]> {
  let read = 0;
  const parts = content.map(async (part): Promise<ContentBlock[]> => {
    const isLink = part.type === 'resource_link' && !/^https?:/i.test(part.uri);
    if (!isLink || !client.getServerCapabilities()?.resources || ++read > MOST_LINKED)
      return [part];
    const { contents } = await client
      .readResource({ uri: part.uri }, { signal })
      .catch(() => ({ contents: [] }));
    if (contents.length === 0) return [part];
    return contents.map((resource) => ({ type: 'resource', resource }));
  });
  return (await Promise.all(parts)).flat();
}

/** Returns the first picture as one that the agent sees at once. It can read the others. */
export async function readContent(
  content: ContentBlock[],
  { name, longTexts, longest, keepFile, hide }: ResultHandling & { name: string; longest?: number },
): Promise<{ text: string; picture?: string }> {
  const saved: string[] = [];
  const lines: string[] = [];
  for (const part of content) {
    if (part.type === 'text') lines.push(part.text);
    else if (part.type === 'resource_link') lines.push(part.uri);
    else if (part.type === 'image') {
      const picture = `${randomUUID()}.${mime.getExtension(part.mimeType) ?? 'png'}`;
      const path = join(longTexts.folder, picture);
      await writeWholeFile(path, Buffer.from(part.data, 'base64'));
      lines.push(`Picture: ${path}`);
      saved.push(path);
    } else if (part.type === 'audio') {
      const file = fileName(name, part.mimeType);
      lines.push(`File: ${await keepFile(file, Buffer.from(part.data, 'base64'))}`);
    } else if (part.type === 'resource') {
      const { resource } = part;
      if ('blob' in resource) {
        const file = fileName(resource.uri, resource.mimeType);
        lines.push(`File: ${await keepFile(file, Buffer.from(resource.blob, 'base64'))}`);
      } else lines.push(resource.text);
    }
  }
  return { text: await longTexts.beginningOf(hide(lines.join('\n')), longest), picture: saved[0] };
}

/** Without its ending, no program would know what is in the file. */
function fileName(address: string, type = ''): string {
  const [path = ''] = address.split(/[?#]/);
  const name = querystring.unescape(path.replace(/^.*\//s, ''));
  // The list begins with a name that hardly anybody knows.
  const extension = type === 'audio/mpeg' ? 'mp3' : mime.getExtension(type);
  return extname(name) || !extension ? name : `${name}.${extension}`;
}

/** Files land in the task's folder, where the user finds them, unless they don't want that. */
export function keepIn(places: Places): KeepFile {
  const { run, asker, permissions, changes, folder, results, madeFiles, programs } = places;
  const { prepared } = places;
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
    if (!isData(path)) {
      prepared.noteWrittenBy({ ...approval, target: path, details: Buffer.from(bytes).toString() });
    }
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
