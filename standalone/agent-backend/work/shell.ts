import { spawn } from 'node:child_process';
import { endGroup } from '../process-group.ts';

const KEPT_OUTPUT = 100_000;
/** All that is told is also written down, and some commands never stop printing. */
const TOLD_OUTPUT = 1_000_000;

interface CommandRun {
  command: string;
  folder: string;
  signal: AbortSignal;
  onOutput(text: string): void;
}

export interface CommandEnd {
  /** Null when a signal ended it. */
  exitCode: number | null;
  /** Its beginning, when there is very much of it. */
  output: string;
}

/** Runs a command in the user's shell, in this folder; it ends when the run is stopped. */
export function runCommand({ command, folder, signal, onOutput }: CommandRun): Promise<CommandEnd> {
  return new Promise((resolve, reject) => {
    const child = spawn(command, {
      cwd: folder,
      shell: true,
      // A group of its own, so that what the command started ends with it.
      detached: process.platform !== 'win32',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    const stop = () => endGroup(child, 'SIGKILL');
    let output = '';
    let told = 0;
    function tell(text: string): void {
      if (told >= TOLD_OUTPUT) return;
      told += text.length;
      onOutput(text);
      if (told >= TOLD_OUTPUT) onOutput('\n… The rest of the output is not shown.\n');
    }
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text: string) => {
        tell(text);
        output = (output + text).slice(0, KEPT_OUTPUT);
      });
    }
    signal.addEventListener('abort', stop, { once: true });
    process.once('exit', stop);
    const forget = () => {
      signal.removeEventListener('abort', stop);
      process.off('exit', stop);
    };
    child.on('error', (error) => {
      forget();
      reject(error);
    });
    child.on('close', (exitCode) => {
      forget();
      if (signal.aborted) reject(signal.reason);
      else resolve({ exitCode, output });
    });
  });
}
