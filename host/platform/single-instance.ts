import { createHash, randomBytes } from 'node:crypto';
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  realpathSync,
  rmdirSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { fill, texts } from '#host/texts/index.ts';
import { DesktopError } from './desktop-error.ts';

interface InstanceLock {
  release(): Promise<void>;
}

const answerLimitMs = 5000;
/** For how long there may be neither an answer nor a free place. */
const deadlockLimitMs = 20_000;
const retryMs = 50;
const longestMessage = 1024 * 1024;
/** Systems truncate or reject longer socket paths (104 bytes on macOS, 108 on Linux). */
const longestSocketPath = 100;

/**
 * Makes this process the only instance using `folder`, until it ends or releases the lock. Returns
 * null when another instance is already running and has accepted this process's arguments. An
 * instance that is shutting down accepts none, so this process waits and takes over.
 */
export async function takeInstanceLock(
  folder: string,
  takeArguments: (argv: string[]) => boolean,
): Promise<InstanceLock | null> {
  const place = openPlace(folder);
  const server = createServer((socket) =>
    receiveArguments(socket, (argv) => server.listening && takeArguments(argv)),
  );
  let deadline = Date.now() + deadlockLimitMs;

  while (Date.now() < deadline) {
    const holder = place.findHolder();
    const answer = holder ? await handOver(holder) : 'gone';
    if (answer === 'none') break;
    if (answer === 'taken') {
      server.close();
      return null;
    }
    if (answer === 'gone' && (await place.occupy(server))) {
      // The lock alone must not keep the process alive.
      server.unref();
      return {
        async release() {
          server.close();
        },
      };
    }
    // Another instance is just starting or shutting down. The latter takes as long as the browsers
    // that it waits for.
    if (answer === 'refused') deadline = Date.now() + deadlockLimitMs;
    await sleep(retryMs);
  }
  server.close();
  throw new DesktopError(texts.notResponding);
}

interface Place {
  /** Returns the address of the last known holder, which may be gone. */
  findHolder(): string | null;
  /** Returns false when another process was faster. */
  occupy(server: Server): Promise<boolean>;
}

function openPlace(folder: string): Place {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    return process.platform === 'win32' ? pipePlace(folder) : socketPlace(folder);
  } catch (cause) {
    throw new DesktopError(fill(texts.unusableFolder, (cause as Error).message), { cause });
  }
}

/** Windows lets only one process own a pipe's name, and frees it when that process ends. */
function pipePlace(folder: string): Place {
  const key = createHash('sha256').update(resolve(folder).toLowerCase()).digest('hex');
  const pipe = `\\\\.\\pipe\\quelix-${key.slice(0, 32)}`;
  return {
    findHolder: () => pipe,
    occupy: (server) =>
      listen(server, pipe).then(
        () => true,
        (error) => {
          if (error.code === 'EADDRINUSE' || error.code === 'EACCES') return false;
          throw error;
        },
      ),
  };
}

/**
 * A killed process leaves its socket behind, and between finding it dead and deleting it another
 * process may have put a live one in its place. So nothing is ever replaced: each holder makes a
 * claim, a link to its own socket, under the next number, which the system lets only one process
 * create. The highest number is the holder's and is never deleted, only outbid.
 */
function socketPlace(folder: string): Place {
  const given = join(folder, 'instance');
  mkdirSync(given, { recursive: true, mode: 0o700 });
  chmodSync(given, 0o700);
  const claims = realpathSync(given);
  const claim = (number: number) => join(claims, String(number));
  const numbers = () => readdirSync(claims).map(Number).filter(Number.isInteger);
  const highest = () => Math.max(0, ...numbers());
  const socketOf = (number: number) => {
    try {
      return resolve(claims, readlinkSync(claim(number)));
    } catch {
      // A later holder has removed it since the folder was listed.
      return null;
    }
  };

  let socket: string | undefined;
  let last = 0;
  let lastSocket: string | null = null;
  return {
    findHolder() {
      last = highest();
      lastSocket = last === 0 ? null : socketOf(last);
      return lastSocket;
    },
    async occupy(server) {
      if (!socket) {
        const path = newSocketPath(claims);
        await listen(server, path);
        server.once('close', () => removeSocket(path, claims));
        socket = path;
      }
      // No `await` from here on, so that no other instance is answered before the caller has its
      // lock.
      const own = last + 1;
      try {
        symlinkSync(dirname(socket) === claims ? basename(socket) : socket, claim(own));
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
        throw error;
      }
      // The number was free only because a later holder had removed old claims.
      if (highest() !== own) {
        rmSync(claim(own), { force: true });
        return false;
      }
      for (const old of numbers()) if (old < own) rmSync(claim(old), { force: true });
      // Removes only the socket found dead: a lower claim may belong to a process about to
      // withdraw.
      if (lastSocket) removeSocket(lastSocket, claims);
      return true;
    },
  };
}

function newSocketPath(claims: string): string {
  const name = randomBytes(9).toString('base64url');
  const fits = (path: string) => Buffer.byteLength(path) <= longestSocketPath;
  const path = join(claims, `s-${name}`);
  if (fits(path)) return path;
  const temporary = fits(join(tmpdir(), 'quelix-XXXXXX', name)) ? tmpdir() : '/tmp';
  // Accessible to this user only, like the folder of claims.
  return join(mkdtempSync(join(temporary, 'quelix-')), name);
}

function removeSocket(path: string, claims: string) {
  rmSync(path, { force: true });
  if (dirname(path) === claims) return;
  try {
    rmdirSync(dirname(path));
  } catch {
    // Already deleted, for example with the whole temporary folder.
  }
}

function listen(server: Server, address: string): Promise<void> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(address, () => {
      server.off('error', reject);
      // For example too many open files. The next connection may succeed.
      server.on('error', () => {});
      resolve();
    });
  });
}

type Answer = 'taken' | 'refused' | 'gone' | 'failed' | 'none';

function handOver(address: string): Promise<Answer> {
  return new Promise((resolve) => {
    const socket = connect(address);
    let answer = '';
    let outcome: Answer = 'failed';
    const timer = setTimeout(() => {
      outcome = 'none';
      socket.destroy();
    }, answerLimitMs);
    socket.setEncoding('utf8');
    socket.on('connect', () => {
      outcome = 'refused';
      socket.write(`${JSON.stringify(process.argv.slice(2))}\n`);
    });
    socket.on('data', (text) => {
      answer += text;
      if (answer === 'taken\n') outcome = 'taken';
    });
    socket.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ECONNREFUSED' || error.code === 'ENOENT') outcome = 'gone';
    });
    socket.on('close', () => {
      clearTimeout(timer);
      resolve(outcome);
    });
  });
}

function receiveArguments(socket: Socket, take: (argv: string[]) => boolean) {
  let message = '';
  socket.setEncoding('utf8');
  socket.setTimeout(answerLimitMs, () => socket.destroy());
  // The other process is gone, so nothing is lost.
  socket.on('error', () => socket.destroy());
  socket.on('data', (text) => {
    message += text;
    if (message.length > longestMessage) return socket.destroy();
    if (!message.endsWith('\n')) return;
    const argv = parseArguments(message);
    if (!argv || !take(argv)) return socket.destroy();
    socket.end('taken\n');
  });
}

function parseArguments(message: string): string[] | null {
  try {
    const value: unknown = JSON.parse(message);
    return Array.isArray(value) && value.every((item) => typeof item === 'string') ? value : null;
  } catch {
    return null;
  }
}
