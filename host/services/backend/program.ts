import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { endProcessTree } from './process-tree.ts';

/** How long a program's last output may arrive after its end. */
const LAST_WORDS_MS = 200;

export interface Program {
  command: string;
  parameters: string[];
  /** Its working directory. */
  folder?: string;
  /**
   * True for a program that ships with the application. It reads its secrets from standard input
   * instead of its environment, and prints a line once it is listening.
   */
  isOwn?: boolean;
}

interface ProgramOptions {
  env: NodeJS.ProcessEnv;
  onErrorLine(line: string): void;
  onOutputLine?(line: string): void;
  /** Its standard input. Unlike the environment, other programs can't read it. */
  input?: string;
  /** For a Node program that serves connections accepted by this one. */
  takesConnections?: boolean;
}

interface ProgramEnd {
  success: boolean;
  /** Its last error line, if any. */
  reason: string;
}

export interface RunningProgram {
  /** Undefined when it couldn't be started. */
  pid: number | undefined;
  /** Never rejects. */
  ended: Promise<ProgramEnd>;
  /** Ends it and everything that it started, by force after `patienceMs`. */
  end(patienceMs: number): Promise<void>;
  /** Nothing may have been read from the connection yet. */
  giveConnection(connection: Socket): void;
}

/** Starts a program without a shell, and passes on its output line by line. */
export function startProgram(program: Program, options: ProgramOptions): RunningProgram {
  const child = spawn(program.command, program.parameters, {
    cwd: program.folder,
    env: options.env,
    stdio: [
      options.input === undefined ? 'ignore' : 'pipe',
      options.onOutputLine ? 'pipe' : 'ignore',
      'pipe',
      ...(options.takesConnections ? ['ipc' as const] : []),
    ],
    // With its own process group, everything that it starts can be ended with it. Windows ends
    // whole process trees anyway, and would open a console here.
    detached: process.platform !== 'win32',
    windowsHide: true,
  });

  // It may end before reading its input.
  child.stdin?.on('error', () => {});
  child.stdin?.end(options.input);

  let lastLine = '';
  forEachLine(child.stdout, options.onOutputLine);
  forEachLine(child.stderr, (line) => {
    lastLine = line;
    options.onErrorLine(line);
  });

  const ended = new Promise<ProgramEnd>((resolve) => {
    child.once('error', (error) => resolve({ success: false, reason: error.message }));
    child.once('exit', (code, signal) => {
      const tell = () => {
        clearTimeout(timer);
        resolve({ success: code === 0, reason: lastLine || `it ended with ${signal ?? code}` });
      };
      // Programs that it started may keep its output open.
      const timer = setTimeout(tell, LAST_WORDS_MS);
      child.once('close', tell);
    });
  });

  return {
    pid: child.pid,
    ended,
    async end(patienceMs) {
      if (child.pid === undefined) return;
      await endProcessTree(child.pid, patienceMs);
      await ended;
    },
    giveConnection(connection) {
      child.send('connection', connection, {}, (error) => {
        if (error) connection.destroy();
      });
    },
  };
}

function forEachLine(output: Readable | null, listener?: (line: string) => void): void {
  if (!output || !listener) return;
  createInterface({ input: output }).on('line', (line) => {
    const text = line.trimEnd();
    if (text) listener(text);
  });
}
