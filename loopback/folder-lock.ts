import { createHmac, randomBytes, randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { listenOnLoopback } from './listen.ts';

/** Services need a moment to notice that the program which started them was killed. */
const PATIENCE_MS = 5000;
const LOOK_AGAIN_MS = 100;
const ANSWER_LIMIT_MS = 1000;
const CHALLENGE_BYTES = 32;

/** Where to ask whether a folder is still in use. Only the user can read it. */
interface Note {
  port: number;
  processId: number;
  /** Another program may have the port by now. It doesn't know this, and is never told. */
  key: string;
  /** Where the user finds the program. Earlier versions told everybody who asked, with the key. */
  address?: string;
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
  const server = createServer((socket) => prove(socket, key));
  const port = await listenOnLoopback(server);
  server.unref();
  const unlock = () => void server.close();
  const note: Note = { port, processId: process.pid, key, address };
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
    return await ask(JSON.parse(await readFile(join(notes, String(number)), 'utf8')));
  } catch {
    // Nobody listens there any more.
    return null;
  }
}

/**
 * Only a program with a proof is named to the user. One that is too busy to answer still has the folder, and so
 * has an earlier version, which knows no proofs.
 */
async function ask({ port, processId, key, address }: Note): Promise<string | null> {
  const socket = connect(port, '127.0.0.1');
  const challenge = randomBytes(CHALLENGE_BYTES);
  const silence = new AbortController();
  const isSilent = sleep(ANSWER_LIMIT_MS, null, { signal: silence.signal });
  isSilent.catch(() => {});
  try {
    if (address !== undefined) socket.write(challenge);
    const answer = await Promise.race([text(socket), isSilent]);
    if (address !== undefined && answer !== null) {
      return answer === proofOf(key, challenge) ? address : null;
    }
    process.kill(processId, 0);
    return '';
  } finally {
    silence.abort();
    socket.destroy();
  }
}

function prove(socket: Socket, key: string): void {
  socket.on('error', () => {});
  // Earlier versions say nothing, and take silence for a busy program.
  socket.setTimeout(PATIENCE_MS, () => socket.destroy());
  socket.unref();
  socket.on('readable', () => {
    const challenge = socket.read(CHALLENGE_BYTES);
    if (challenge) socket.end(proofOf(key, challenge));
  });
}

function proofOf(key: string, challenge: Buffer): string {
  return createHmac('sha256', key).update(challenge).digest('hex');
}

/** Returns 0 if there is none. */
async function lastNote(notes: string): Promise<number> {
  const names = await readdir(notes).catch((): string[] => []);
  return Math.max(0, ...names.map(Number).filter(Number.isInteger));
}
