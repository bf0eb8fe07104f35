import { spawn } from 'node:child_process';
import { say } from '../../../../texts/index.ts';
import type { ProgramsOfRun } from '../../../running-programs.ts';
import { removeLeftLocks } from '../../../versions/left-locks.ts';
import { isWindows, SHELL } from '../terminal-environment.ts';
import { createCodeFilter, createDecoder, LONGEST_OUTPUT, LongText } from './command-output.ts';
import { asOneLine } from './one-line-on-windows.ts';
import { withoutEditors } from './unseen-editors.ts';

/** Some commands never stop printing, and everything that is shown is also written to disk. */
const MOST_SHOWN = 1_000_000;
/** Time for the last output if the command's children continue in the background. */
const LAST_WORDS_MS = 500;

interface CommandRun {
  command: string;
  folder: string;
  variables?: NodeJS.ProcessEnv;
  programs: ProgramsOfRun;
  signal: AbortSignal;
  limitMs: number;
  /** How many characters of the output are returned, if there is little room for it. */
  longest?: number;
  onOutput(text: string): void;
}

interface CommandEnd {
  /** Null if a signal ended it. */
  exitCode: number | null;
  /** What the command has printed, without the middle part if it is very long. */
  output: string;
  /** With the middle part; null if `output` has it, too. */
  longOutput: string | null;
  isOutOfTime: boolean;
}

/** Runs a command in this folder. `programs` ends it if the run is stopped. */
export function runCommand(run: CommandRun): Promise<CommandEnd> {
  const { command, folder, variables, programs, signal, limitMs, longest, onOutput } = run;
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    const began = Date.now();
    const child = spawn(isWindows ? asOneLine(command) : command, {
      cwd: folder,
      env: withoutEditors({
        ...process.env,
        ...variables,
        ...programs.variables,
        // Windows would start programs that lie in the folder in place of its own.
        ...(isWindows && { NoDefaultCurrentDirectoryInExePath: '1' }),
      }),
      shell: SHELL,
      // Its own group, so that everything the command starts can be ended with it.
      detached: !isWindows,
      // In a console of its own, it can't change the encoding of ours.
      windowsHide: true,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    programs.add(child, async () => {
      for (const path of await removeLeftLocks(folder, began)) {
        showOutput(
          `\n${say('Git was interrupted. If it reports a lock later, delete {path}', { path })}\n`,
        );
      }
    });
    const stop = () => programs.end(child);
    const output = new LongText(Math.min(longest ?? LONGEST_OUTPUT, LONGEST_OUTPUT));
    let shown = 0;
    let isOutOfTime = false;
    let isOver = false;
    let failure: unknown;
    function showOutput(text: string): void {
      if (isOver || shown >= MOST_SHOWN) return;
      shown += text.length;
      try {
        onOutput(text);
        if (shown >= MOST_SHOWN) onOutput(`\n${say('… The rest of the output is not shown.')}\n`);
      } catch (error) {
        // For example because the disk is full, since the output is also written there.
        failure ??= error;
        stop();
      }
    }
    for (const stream of [child.stdout, child.stderr]) {
      const decode = createDecoder();
      const withoutCodes = createCodeFilter();
      stream.on('data', (bytes: Buffer) => {
        const text = decode(bytes);
        showOutput(text);
        output.add(withoutCodes(text));
      });
    }
    const timer = setTimeout(() => {
      isOutOfTime = true;
      stop();
    }, limitMs);

    async function end(exitCode: number | null): Promise<void> {
      clearTimeout(timer);
      await programs.ended();
      isOver = true;
      if (signal.aborted) reject(signal.reason);
      else if (failure) reject(failure);
      else resolve({ exitCode, output: output.toString(), longOutput: output.long, isOutOfTime });
    }
    child.on('error', (error) => {
      clearTimeout(timer);
      reject(error);
    });
    child.on('exit', (exitCode) => {
      // If the backend is busy, the time is up before it has read the output. `setImmediate` comes after that.
      setTimeout(() => setImmediate(() => void end(exitCode)), LAST_WORDS_MS);
    });
    child.on('close', (exitCode) => void end(exitCode));
  });
}
