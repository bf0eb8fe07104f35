import { closeSync, constants, openSync, readSync } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute } from 'node:path';
import type { ReadStream } from 'node:tty';
import type { IPty } from '@lydell/node-pty';
import type { TerminalOptions } from '#bridge/records.ts';
import { ToldError } from '#host/texts/index.ts';
import { createOutput } from './output.ts';

const DEFAULT_SIZE = { cols: 80, rows: 24 };
/** Programs fail in smaller terminals. */
const MINIMUM_SIZE = { cols: 2, rows: 1 };
/** How long a shell may ignore the end of its terminal before it is killed. */
const END_LIMIT_MS = 2000;
const PAUSE_CHECK_MS = 50;

interface ShellOptions extends Omit<TerminalOptions, 'id'> {
  /** Sends output to the page. Resolves when the page is ready for more. */
  deliver(text: string): Promise<void>;
  /** Ends the shell, or prevents it from starting. */
  signal: AbortSignal;
}

export interface Shell {
  write(text: string): void;
  resize(cols: number, rows: number): void;
  /** Resolves to the exit code once the last output has been delivered. */
  exit: Promise<number>;
}

/** The user's own shell in a pseudo-terminal. */
export async function startShell({ deliver, signal, ...options }: ShellOptions): Promise<Shell> {
  const { spawn } = await import('@lydell/node-pty').catch(() => {
    throw new ToldError('noTerminal');
  });
  const program = userShell();
  // Otherwise a missing program would only show in the terminal's output.
  if (isAbsolute(program)) await access(program, constants.X_OK);
  const cwd = (await isFolder(options.cwd)) ? options.cwd : homedir();
  signal.throwIfAborted();

  const { cols, rows } = DEFAULT_SIZE;
  const size = usableSize(options.cols || cols, options.rows || rows);
  const terminal = spawn(program, [], { name: 'xterm-256color', cwd, ...size });
  const output = createOutput({
    deliver: async (text) => (signal.aborted ? undefined : deliver(text)),
    ...pausing(terminal),
  });
  terminal.onData(output.add);
  const releaseOutput = keepOutput(terminal as UnixTerminal);

  const exit = new Promise<number>((resolve) => {
    let force: NodeJS.Timeout | undefined;
    function end(): void {
      terminal.kill();
      force = setTimeout(endByForce, END_LIMIT_MS, terminal.pid);
    }
    signal.addEventListener('abort', end);
    terminal.onExit(async ({ exitCode, signal: endedBy }) => {
      clearTimeout(force);
      releaseOutput();
      signal.removeEventListener('abort', end);
      await output.delivered();
      // The usual exit code for a program ended by a signal.
      resolve(endedBy ? 128 + endedBy : exitCode);
    });
  });

  return {
    write: (text) => terminal.write(text),
    resize(cols, rows) {
      const size = usableSize(cols, rows);
      terminal.resize(size.cols, size.rows);
    },
    exit,
  };
}

/**
 * When the last program in a terminal ends, Node is told that the terminal has closed and reads
 * only one more chunk, though more output may be waiting. Nothing is reported as long as the host
 * itself keeps the terminal open. Instead, the terminal is closed a moment after its shell's end;
 * a busy host may not have come to read the rest by then, so it is read first.
 */
function keepOutput(terminal: UnixTerminal): () => void {
  const { ptsName, fd, _socket: socket } = terminal;
  // Windows has no file for a terminal.
  if (!ptsName) return () => {};
  const file = openSync(ptsName, constants.O_RDONLY | constants.O_NOCTTY);
  const close = socket.destroy.bind(socket);
  socket.destroy = (error) => {
    // A later call must not read again: by then, `fd` may be another file.
    socket.destroy = close;
    for (const chunk of readWaiting(fd)) socket.push(chunk);
    socket.resume();
    setImmediate(close, error);
    return socket;
  };
  return () => closeSync(file);
}

/** Parts of the terminal that its type leaves out. */
type UnixTerminal = IPty & { ptsName?: string; fd: number; _socket: ReadStream };

/** More than the system holds back. A program that is still printing would never let this end. */
const MOST_WAITING = 256 * 1024;
const READ_AT_ONCE = 16 * 1024;

function* readWaiting(fd: number): Generator<Buffer> {
  for (let length = 0; length < MOST_WAITING; ) {
    const chunk = Buffer.alloc(READ_AT_ONCE);
    try {
      const size = readSync(fd, chunk);
      if (size === 0) return;
      length += size;
      yield chunk.subarray(0, size);
    } catch {
      // Nothing is left.
      return;
    }
  }
}

/**
 * A terminal is closed shortly after its shell ends, and unread output is lost, so a pause must not
 * outlast the shell.
 */
function pausing(terminal: IPty) {
  let check: NodeJS.Timeout | undefined;
  function resume(): void {
    clearInterval(check);
    terminal.resume();
  }
  return {
    pause(): void {
      if (!isRunning(terminal.pid)) return;
      terminal.pause();
      check = setInterval(() => {
        if (!isRunning(terminal.pid)) resume();
      }, PAUSE_CHECK_MS);
    },
    resume,
  };
}

function userShell(): string {
  // Git's terminal sets SHELL to a path that Windows doesn't know.
  if (process.platform === 'win32') return process.env.COMSPEC || 'cmd.exe';
  if (process.env.SHELL) return process.env.SHELL;
  return process.platform === 'darwin' ? '/bin/zsh' : '/bin/sh';
}

function usableSize(cols: number, rows: number) {
  return {
    cols: Math.max(MINIMUM_SIZE.cols, Math.trunc(cols)),
    rows: Math.max(MINIMUM_SIZE.rows, Math.trunc(rows)),
  };
}

async function isFolder(path: string | undefined): Promise<boolean> {
  if (!path) return false;
  return stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  );
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}

function endByForce(processId: number): void {
  try {
    process.kill(processId, 'SIGKILL');
  } catch {
    // It has ended in the meantime.
  }
}
