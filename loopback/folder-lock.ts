import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { listenOnLoopback } from './listen.ts';

/** Services need a moment to notice that the program which started them was killed. */
const PATIENCE_MS = 5000;
const LOOK_AGAIN_MS = 100;
const ANSWER_LIMIT_MS = 1000;

/** Where to ask whether a folder is still in use. */
interface Note {
  port: number;
  processId: number;
  /** Another program may have the port by now, and wouldn't know this. */
  key: string;
}

/** The beginning of the message, by which other programs recognize it. */
export const IN_USE = 'Another Quelix is using';

/**
 * Reserves the folder for this program until it ends or calls the returned function. `address` is where the
 * user finds the program. Throws an error that names the address of the one that has the folder.
 */
export async function lockFolder(folder: string, address = ''): Promise<() => void> {
  const notes = join(folder, 'in-use');
  const key = randomUUID();
  const server = createServer((socket) => {
    socket.on('error', () => {});
    socket.end(JSON.stringify({ key, address }));
  });
  const port = await listenOnLoopback(server);
  server.unref();
  const unlock = () => void server.close();
  const note: Note = { port, processId: process.pid, key };
  for (;;) {
    const holder = await findHolder(folder);
    if (holder !== null) {
      unlock();
      throw new Error(`${IN_USE} ${folder}${holder && `: ${holder}`}`);
    }
    // Of several programs that start at the same time, only one can create the next note.
    const last = await lastNote(notes);
    const own = join(notes, String(last + 1));
    try {
      await mkdir(notes, { recursive: true, mode: 0o700 });
      await writeFile(own, JSON.stringify(note), { flag: 'wx', mode: 0o600 });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      // On a full disk, the user still gets at everything.
      return unlock;
    }
    // The earlier note may have been incomplete a moment ago.
    const isLast = (await lastNote(notes)) === last + 1 && (await askHolder(notes, last)) === null;
    if (isLast) {
      await rm(join(notes, String(last)), { force: true });
      return unlock;
    }
    await rm(own, { force: true });
  }
}

/**
 * Returns the address of the program that is using the folder, or null if none is. One that is about to end
 * doesn't count.
 */
export async function findHolder(folder: string): Promise<string | null> {
  const deadline = Date.now() + PATIENCE_MS;
  for (;;) {
    const notes = join(folder, 'in-use');
    const address = await askHolder(notes, await lastNote(notes));
    if (address === null || Date.now() > deadline) return address;
    await sleep(LOOK_AGAIN_MS);
  }
}

async function askHolder(notes: string, number: number): Promise<string | null> {
  if (number === 0) return null;
  try {
    const note: Note = JSON.parse(await readFile(join(notes, String(number)), 'utf8'));
    const answer = JSON.parse(await ask(note));
    return answer.key === note.key ? answer.address : null;
  } catch {
    // Nobody listens there any more, or somebody else does.
    return null;
  }
}

/** A program that is too busy to answer still has the folder. */
async function ask({ port, processId, key }: Note): Promise<string> {
  const socket = connect(port, '127.0.0.1');
  const silence = new AbortController();
  const isSilent = sleep(ANSWER_LIMIT_MS, null, { signal: silence.signal }).then(() => {
    process.kill(processId, 0);
    return JSON.stringify({ key, address: '' });
  });
  isSilent.catch(() => {});
  try {
    return await Promise.race([text(socket), isSilent]);
  } finally {
    silence.abort();
    socket.destroy();
  }
}

/** Returns 0 if there is none. */
async function lastNote(notes: string): Promise<number> {
  const names = await readdir(notes).catch((): string[] => []);
  return Math.max(0, ...names.map(Number).filter(Number.isInteger));
}
