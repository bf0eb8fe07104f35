import type { TerminalOptions } from '#bridge/records.ts';
import { texts, toldOf } from '#host/texts/index.ts';
import type { Service, ServiceContext } from '../service.ts';
import { type Shell, startShell } from './shell.ts';

interface TerminalsOptions {
  /** Settles when the page has taken every notice sent so far, or is gone. */
  pageCaughtUp(): Promise<void>;
}

/** How much output is kept for a page that reloads, in characters. */
const KEPT_OUTPUT = 256 * 1024;

interface Terminal {
  /** Rejects when the shell can't be started. */
  shell: Promise<Shell>;
  /** The latest output that the page was sent. */
  output: string;
  /** Ends the shell. The page gets no further notices about it. */
  end(): void;
  ended: Promise<void>;
}

/** Runs the user's shells under ids chosen by the page. They survive a reload of the page. */
export function createTerminals(
  { log, notify }: ServiceContext,
  { pageCaughtUp }: TerminalsOptions,
): Service & { stop(): Promise<void> } {
  const terminals = new Map<string, Terminal>();

  function open({ id, ...options }: TerminalOptions): Terminal {
    const life = new AbortController();
    const shell = startShell({
      ...options,
      signal: life.signal,
      deliver(data) {
        terminal.output = latest(terminal.output + data);
        notify('terminal-data', { id, data });
        return pageCaughtUp();
      },
    });

    async function watch(): Promise<void> {
      // A failed start is reported by `terminal-create`.
      const exitCode = await shell.then(({ exit }) => exit).catch(() => null);
      if (terminals.get(id) === terminal) terminals.delete(id);
      if (exitCode !== null && !life.signal.aborted) notify('terminal-exit', { id, exitCode });
    }
    const terminal: Terminal = {
      shell,
      output: '',
      end: () => life.abort(new Error('Terminal creation was cancelled')),
      ended: watch(),
    };
    return terminal;
  }

  function end(id: string): Promise<void> | undefined {
    const terminal = terminals.get(id);
    terminals.delete(id);
    terminal?.end();
    return terminal?.ended;
  }

  return {
    operations: {
      async 'terminal-create'(options) {
        if (!options?.id) return { success: false, error: 'Missing terminal id' };
        const known = terminals.get(options.id);
        const terminal = known ?? open(options);
        terminals.set(options.id, terminal);
        try {
          await terminal.shell;
          return { success: true, ...(known && { existing: true, output: known.output }) };
        } catch (error) {
          // Only then can the page try again with the same id.
          await terminal.ended;
          return { success: false, error: toldOf(error) || texts.shellFailed };
        }
      },
      'terminal-input'(id, text) {
        terminals
          .get(id)
          ?.shell.then((shell) => shell.write(text))
          .catch(() => {});
      },
      'terminal-resize'(id, cols, rows) {
        terminals
          .get(id)
          ?.shell.then((shell) => shell.resize(cols, rows))
          .catch((error: Error) => log.warn(`[TERMINAL] Could not resize: ${error.message}`));
      },
      'terminal-dispose'(id) {
        void end(id);
        return { success: true };
      },
    },
    /** Ends every shell. New ones can be opened afterwards. */
    async stop() {
      await Promise.all([...terminals.keys()].map(end));
    },
  };
}

/** Begins with a whole line, not in the middle of a control sequence. */
function latest(output: string): string {
  if (output.length <= KEPT_OUTPUT) return output;
  const kept = output.slice(-KEPT_OUTPUT);
  return kept.slice(kept.indexOf('\n') + 1);
}
