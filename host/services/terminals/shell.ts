import { closeSync, constants, openSync } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute } from 'node:path';
import type { IPty } from '@lydell/node-pty';
import type { TerminalOptions } from '#bridge/records.ts';
import { createOutput } from './output.ts';

const DEFAULT_SIZE = { cols: 80, rows: 24 };
/** Smaller ones make programs fail. */
const MINIMUM_SIZE = { cols: 2, rows: 1 };
/** A shell that ignores the end of its terminal is ended by force. */
const END_LIMIT_MS = 2000;
const PAUSE_CHECK_MS = 50;

interface ShellOptions extends Omit<TerminalOptions, 'id'> {
  /** Takes output to the page; settles when the page can take more. */
  deliver(text: string): Promise<void>;
  /** Ends the shell, or keeps it from being started. */
  signal: AbortSignal;
}

export interface Shell {
  write(text: string): void;
  resize(cols: number, rows: number): void;
  /** The exit code, once the last output was delivered. */
  exit: Promise<number>;
}

/** The user's own shell in a pseudo-terminal. */
export async function startShell({ deliver, signal, ...options }: ShellOptions): Promise<Shell> {
  const { spawn } = await import('@lydell/node-pty').catch(() => {
    throw new Error('Terminal backend unavailable');
  });
  const program = usersShell();
  // Otherwise only the terminal's own text would tell that the program is missing.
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
  const releaseOutput = keepOutput(terminal);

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
      // As shells themselves tell of a program that a signal ended.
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
 * When its last program ends, a terminal is told to be at its end while output may still wait in it, and
 * Node reads only one more piece. As long as the host itself holds the terminal open, nobody is told.
 */
function keepOutput(terminal: IPty & { ptsName?: string }): () => void {
  // Windows has no such file.
  if (!terminal.ptsName) return () => {};
  const file = openSync(terminal.ptsName, constants.O_RDONLY | constants.O_NOCTTY);
  return () => closeSync(file);
}

/**
 * Shortly after its shell's end a terminal is closed, and what wasn't read until then is lost: a
 * pause must not outlast the shell.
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

function usersShell(): string {
  if (process.env.SHELL) return process.env.SHELL;
  if (process.platform === 'win32') return process.env.COMSPEC || 'cmd.exe';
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
    // Gone in the meantime.
  }
}
