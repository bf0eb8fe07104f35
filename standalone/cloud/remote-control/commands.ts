import { randomUUID } from 'node:crypto';
import {
  type CommandAck,
  type RemoteCommand,
  type RemoteCommandStatus,
  type RemoteCommandType,
  type SentRemoteCommand,
  UNKNOWN_OUTCOME_CODES,
} from '#api/remote-control.ts';
import type { Records } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import type { PageSocket } from '../sockets.ts';
import { unattended } from '../unattended.ts';
import type { Link } from './links.ts';

interface StoredCommand {
  command: RemoteCommand;
  link: string;
  owner: number;
  desktop: string;
  clientRequestId: string;
  status: RemoteCommandStatus;
  error?: string;
}

/**
 * The commands that links may send, each with the fields to pass on. Other fields could affect more
 * than the session.
 */
const PAYLOADS: Partial<Record<RemoteCommandType, string[]>> = {
  user_message: ['content'],
  human_reply: ['agent', 'reply', 'interaction_id'],
  interaction_decision: [
    'run_id',
    'interaction_id',
    'decision_request_id',
    'decision',
    'expected_version',
    'action_digest',
  ],
  skip_task: [],
  stop: [],
  add_task: ['content', 'task_id', 'additional_info', 'insert_position'],
  remove_task: ['task_id'],
  supplement: ['question', 'content'],
};

const MINUTE_MS = 60_000;
/** Commands other than messages expire quickly, because they could affect the wrong task later. */
const LIFE_MS = { message: 10 * MINUTE_MS, other: MINUTE_MS };

/** Devices that come back remember as many. */
const MOST_TOLD = 50;

/** How long a page may take to confirm a command. */
const ANSWER_MS = 5000;

const FINAL: readonly RemoteCommandStatus[] = [
  'rejected',
  'completed',
  'failed',
  'outcome_unknown',
  'expired',
];

/** Delivers commands to their desktop, and records their outcomes. */
export class Commands {
  private readonly table;
  /** The pages of each desktop. The last one to register gets the commands. */
  private readonly pages = new Map<string, PageSocket[]>();
  private readonly timers = new Map<string, NodeJS.Timeout>();

  constructor(
    records: Records,
    private readonly onChange: (link: string, frame: ReturnType<typeof describe>) => void,
  ) {
    this.table = records.table<StoredCommand>('remote_link_commands');
  }

  isOnline({ owner, desktop }: Pick<Link, 'owner' | 'desktop'>): boolean {
    return this.pages.has(keyOf({ owner, desktop }));
  }

  /** Also sends the commands that are waiting. Returns a function that removes the page. */
  register(of: Pick<Link, 'owner' | 'desktop'>, page: PageSocket): () => void {
    const key = keyOf(of);
    this.pages.set(key, [...(this.pages.get(key) ?? []), page]);
    for (const stored of this.openOf((one) => keyOf(one) === key)) this.deliver(stored);
    return () => {
      const left = (this.pages.get(key) ?? []).filter((one) => one !== page);
      if (left.length > 0) this.pages.set(key, left);
      else this.pages.delete(key);
    };
  }

  /** `more` is added to the payload that the desktop receives. */
  send(link: Link, sent: SentRemoteCommand, more: Record<string, unknown> = {}): StoredCommand {
    const fields = PAYLOADS[sent.type];
    if (!fields) throw new Refused(403, `A link can't send the command "${sent.type}"`);
    const payload = sent.payload ?? {};
    const life = sent.type === 'user_message' ? LIFE_MS.message : LIFE_MS.other;
    const stored: StoredCommand = {
      command: {
        id: randomUUID(),
        type: sent.type,
        payload: {
          ...Object.fromEntries(fields.map((field) => [field, payload[field]])),
          ...more,
        },
        session_id: link.id,
        user_id: link.owner,
        project_id: link.project_id,
        target_project_id: link.project_id,
        brain_session_id: link.brain_session_id,
        space_id: link.space_id,
        source_channel: sent.source_channel,
        next_task_id: sent.type === 'user_message' ? randomUUID() : null,
        expires_at: new Date(Date.now() + life).toISOString(),
      },
      link: link.id,
      owner: link.owner,
      desktop: link.desktop,
      clientRequestId: sent.client_request_id,
      status: 'pending',
    };
    this.table.put(stored.command.id, stored);
    this.expireLater(stored);
    return this.deliver(stored);
  }

  /** Finds a command that a device repeats because it got no answer. */
  findSent(link: Link, clientRequestId: string): StoredCommand | undefined {
    return this.table
      .all()
      .find((one) => one.link === link.id && one.clientRequestId === clientRequestId);
  }

  delivered(owner: number, id: string): void {
    const stored = this.table.get(id);
    if (stored?.owner === owner && !FINAL.includes(stored.status)) this.change(stored, 'delivered');
  }

  settle(owner: number, id: string, ack: CommandAck): void {
    const stored = this.table.get(id);
    if (stored?.owner !== owner || FINAL.includes(stored.status)) return;
    this.change(stored, statusOf(ack), ack.status === 'failed' ? ack.error : undefined);
  }

  /** For a device that has just opened the link, or was away when some of its commands ended. */
  latestOf(link: Link): ReturnType<typeof describe>[] {
    const sent = this.table.all().filter((one) => one.link === link.id);
    return sent.slice(-MOST_TOLD).map(describe);
  }

  /** Drops the link's commands, so that the desktop doesn't receive any more of them. */
  forgetLink(link: Link): void {
    for (const { command, link: its } of this.table.all()) {
      if (its === link.id) this.table.remove(command.id);
    }
  }

  close(): void {
    for (const timer of this.timers.values()) clearTimeout(timer);
    this.timers.clear();
  }

  private openOf(isMeant: (stored: StoredCommand) => boolean): StoredCommand[] {
    return this.table.all().filter((one) => !FINAL.includes(one.status) && isMeant(one));
  }

  private deliver(stored: StoredCommand): StoredCommand {
    // If a page may already have received it, only that page can report the outcome.
    if (stored.status === 'pending' && isOver(stored)) return this.change(stored, 'expired');
    const page = this.pages.get(keyOf(stored))?.at(-1);
    if (!page) return stored;
    page.send({ type: 'remote_command', command: stored.command });
    setTimeout(() => this.deliverToOthers(stored, page), ANSWER_MS).unref();
    return stored.status === 'pending' ? this.change(stored, 'sent') : stored;
  }

  /** Browsers suspend pages in the background, which then don't confirm commands. */
  private deliverToOthers({ command }: StoredCommand, asleep: PageSocket): void {
    const stored = this.table.get(command.id);
    if (stored?.status !== 'sent') return;
    for (const page of this.pages.get(keyOf(stored)) ?? []) {
      if (page !== asleep) page.send({ type: 'remote_command', command });
    }
  }

  private change(stored: StoredCommand, status: RemoteCommandStatus, error?: string) {
    const changed = this.table.put(stored.command.id, { ...stored, status, error });
    this.onChange(stored.link, describe(changed));
    return changed;
  }

  private expireLater({ command: { id, expires_at = '' } }: StoredCommand): void {
    const expire = unattended(() => {
      this.timers.delete(id);
      const stored = this.table.get(id);
      if (stored?.status === 'pending') this.change(stored, 'expired');
    });
    const timer = setTimeout(expire, Date.parse(expires_at) - Date.now());
    this.timers.set(id, timer.unref());
  }
}

/** Includes the owner, because several users may share a computer. */
function keyOf({ owner, desktop }: Pick<Link, 'owner' | 'desktop'>): string {
  return `${owner}/${desktop}`;
}

function isOver({ command }: StoredCommand): boolean {
  return Date.parse(command.expires_at ?? '') <= Date.now();
}

function statusOf({ status, error_code = '' }: CommandAck): RemoteCommandStatus {
  if (status === 'acknowledged') return 'completed';
  if (UNKNOWN_OUTCOME_CODES.includes(error_code)) return 'outcome_unknown';
  return error_code === 'COMMAND_RECEIPT_NOT_CONFIRMED' ? 'expired' : 'failed';
}

function describe({ command, status, error }: StoredCommand) {
  return { type: 'command_status', command_id: command.id, status, error } as const;
}
