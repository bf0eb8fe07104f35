/*
 * Keeps command outcomes in localStorage, reports them to the backend and removes each one after
 * its report has succeeded. An outcome is recorded before it is sent, so a failed request leaves
 * it for flush, which posts the kept entries again one after the other.
 */
import { isRecord } from '#api/json.ts';
import type { CommandResult, RemoteCommand } from '#api/remote-control.ts';
import { readKeptList } from '#page/foundation/kept-text.ts';
import type { CommandInbox } from './command-inbox.ts';

interface PendingCommandResult {
  command: RemoteCommand;
  body: CommandResult;
  /** Epoch milliseconds. */
  createdAt: number;
}

const KEY = 'quelix:remote-command-results:v1';
const MOST = 200;
const KEPT_MS = 7 * 24 * 60 * 60_000;

/** Keeps the outcome of each command until the backend has it. The first outcome counts. */
export class ResultOutbox {
  constructor(private readonly inbox: Pick<CommandInbox, 'report'>) {}

  find(commandId: string): CommandResult | null {
    return this.read().find(({ command }) => command.id === commandId)?.body ?? null;
  }

  /** Rejects if the outcome can't be sent; it is kept for later then. */
  async post(command: RemoteCommand, body: CommandResult): Promise<void> {
    // What is sent is the kept entry, not the arguments: if a failure was stored first, a later
    // success for the same id isn't reported.
    const kept = this.record(command, body);
    await this.inbox.report(kept.command, kept.body);
    // Read again, as other entries may have been added during the request and an older list would
    // overwrite them.
    this.write(this.read().filter((entry) => entry.command.id !== command.id));
  }

  async flush(): Promise<void> {
    // Errors are caught for each entry, so one that fails doesn't hold up the rest.
    for (const { command, body } of this.read()) {
      await this.post(command, body).catch((error) =>
        console.warn(
          '[RemoteControlBridge] Pending command result remains queued',
          command.id,
          error,
        ),
      );
    }
  }

  private record(command: RemoteCommand, body: CommandResult): PendingCommandResult {
    const entries = this.read();
    const known = entries.find((entry) => entry.command.id === command.id);
    if (!known) {
      const entry = { command, body, createdAt: Date.now() };
      this.write([...entries, entry]);
      return entry;
    }
    if (JSON.stringify(known.body) !== JSON.stringify(body)) {
      console.warn('[RemoteControlBridge] Preserving first durable command outcome', {
        command_id: command.id,
        existing_event_id: known.body.event_id,
        ignored_event_id: body.event_id,
      });
    }
    return known;
  }

  private read(): PendingCommandResult[] {
    // New entries are appended, so the earliest ones go when there are more than 200.
    return readKeptList(KEY).flatMap(readEntry).slice(-MOST);
  }

  private write(entries: PendingCommandResult[]): void {
    try {
      localStorage.setItem(KEY, JSON.stringify(entries.slice(-MOST)));
    } catch (error) {
      // Only logged, so that post still reports the entry it has in hand.
      console.error('[RemoteControlBridge] Could not persist pending command result', error);
    }
  }
}

function readEntry(saved: unknown): PendingCommandResult[] {
  const { command, body, createdAt } = (saved ?? {}) as Partial<PendingCommandResult>;
  if (!isRecord(command) || !command.id || !isRecord(body) || !body.event_id) return [];
  // An entry without a time starts its seven days now.
  const since = typeof createdAt === 'number' ? createdAt : Date.now();
  if (Date.now() - since > KEPT_MS) return [];
  return [{ command: command as RemoteCommand, body: body as CommandResult, createdAt: since }];
}
