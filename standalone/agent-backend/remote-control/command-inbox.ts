import type {
  CommandAdmission,
  CommandResult,
  ReceivedCommand,
  RemoteCommand,
} from '#api/remote-control.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';

type State = ReceivedCommand['command']['state'];

interface StoredCommand {
  id: string;
  /** Removed once the command has been carried out or rejected. */
  command?: RemoteCommand;
  state: State;
  result?: CommandResult;
  /** In epoch milliseconds. */
  changedAt: number;
}

const OPEN: readonly State[] = ['received', 'accepted'];
/** Much longer than devices and clouds keep repeating a command. */
const KEPT_MS = 14 * 24 * 60 * 60_000;

/**
 * Remembers the commands of other devices. The first page to accept a command carries it out, and
 * the first reported outcome counts.
 */
export class CommandInbox {
  private readonly table;

  constructor(records: Records) {
    this.table = records.table<StoredCommand>('remote_commands');
  }

  receive(command: RemoteCommand): ReceivedCommand {
    const known = this.table.get(command.id);
    if (!known) this.forgetOld();
    const { state, result } = known ?? this.put(command.id, { command, state: 'received' });
    return {
      command: { state, last_error: result?.error ?? null },
      may_execute: state === 'received' && !isExpired(command),
      execution_event: result ? eventOf(result) : null,
    };
  }

  /** Only the first page may accept the command. */
  admit(id: string, { status }: CommandAdmission): void {
    const { command, state } = this.find(id);
    if (state !== 'received') throw new Refused(409, 'This command has been admitted before');
    if (status === 'rejected') this.put(id, { state: 'rejected' });
    else if (command && isExpired(command)) throw new Refused(410, 'This command has expired');
    else this.put(id, { command, state: 'accepted' });
  }

  /** Also records commands that never arrived here, so that they can't take effect later. */
  finish(id: string, result: CommandResult): void {
    const known = this.table.get(id);
    if (!known || OPEN.includes(known.state)) this.put(id, { state: result.status, result });
  }

  /** Oldest first. */
  pending(limit: number): RemoteCommand[] {
    const open = this.table.all().filter(({ state }) => OPEN.includes(state));
    return open.flatMap(({ command }) => command ?? []).slice(0, limit);
  }

  private find(id: string): StoredCommand {
    const found = this.table.get(id);
    if (!found) throw new Refused(404, 'Command not found');
    return found;
  }

  private put(id: string, stored: Omit<StoredCommand, 'id' | 'changedAt'>): StoredCommand {
    return this.table.put(id, { id, ...stored, changedAt: Date.now() });
  }

  private forgetOld(): void {
    this.table.removeWhere(({ changedAt }) => Date.now() - changedAt > KEPT_MS);
  }
}

function isExpired({ expires_at }: RemoteCommand): boolean {
  return expires_at !== undefined && Date.parse(expires_at) <= Date.now();
}

function eventOf({ status, result, error_code, error }: CommandResult) {
  return {
    event_type: `execution.${status}`,
    payload: { result, error_code, error },
  } as const;
}
