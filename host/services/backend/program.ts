import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { endProcessTree } from './process-tree.ts';

/** How long a program's last words may be on their way after its end. */
const LAST_WORDS_MS = 200;

export interface Program {
  command: string;
  parameters: string[];
  /** The folder it works in. */
  folder?: string;
  /**
   * It comes with the application: it reads its secrets from its standard input, not from its
   * environment, and writes a line once it listens.
   */
  isOwn?: boolean;
}

interface ProgramOptions {
  env: NodeJS.ProcessEnv;
  onErrorLine(line: string): void;
  onOutputLine?(line: string): void;
  /** What it reads from its standard input: unlike its environment nobody else can look it up. */
  input?: string;
  /** For a Node program that serves connections which this one has accepted. */
  takesConnections?: boolean;
}

interface ProgramEnd {
  success: boolean;
  /** Its last error line, if it had one. */
  reason: string;
}

export interface RunningProgram {
  /** Undefined when it could not be started. */
  pid: number | undefined;
  /** Never rejects. */
  ended: Promise<ProgramEnd>;
  /** Ends it with all that it started, by force when it takes longer than `patienceMs`. */
  end(patienceMs: number): Promise<void>;
  /** The connection must not have been read from. */
  giveConnection(connection: Socket): void;
}

/** Starts a program without a shell and hands on what it says, line by line. */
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
    // Leads a group of its own, so that all it starts can be ended with it. Windows ends the tree of
    // a process as it is, and would open a console here.
    detached: process.platform !== 'win32',
    windowsHide: true,
  });

  // It may end before it has read anything.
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
      // What it started may keep its output open for long.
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
