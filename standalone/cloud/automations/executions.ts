import { randomUUID } from 'node:crypto';
import type {
  CloudTrigger,
  CreatedExecution,
  ExecutionChange,
  ExecutionFrame,
  ExecutionInput,
  TriggerExecution,
} from '#api/automations.ts';
import type { Records, Table } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import type { PageSocket, Subscription } from '../sockets.ts';
import { unattended } from '../unattended.ts';

export type StoredTrigger = CloudTrigger & { owner: number };

export interface StoredExecution extends TriggerExecution {
  trigger_id: number;
  owner: number;
  /** Whether a page is carrying it out. */
  isTaken?: boolean;
  /** It has failed, but the user can still resume or cancel it. */
  isResumable?: boolean;
}

/** How long an execution waits for a page, which may briefly have lost the connection. */
const TAKEN_WITHIN_MS = 60_000;
/** A page that closed and hasn't come back within this time isn't being reloaded. */
const RELOADED_WITHIN_MS = 5000;
const LOST = 1006;
/** Of an automation's older executions. Daily limits need all of the last day. */
const MOST_KEPT = 100;
const DAY_MS = 86_400_000;
const ENDS: TriggerExecution['status'][] = ['completed', 'failed', 'cancelled'];

interface Undelivered {
  frame: CreatedExecution;
  timer: NodeJS.Timeout;
}

/**
 * The executions of the users' automations. The users' pages carry them out and report the results.
 */
export class Executions {
  private readonly table: Table<StoredExecution>;
  private readonly undelivered = new Map<string, Undelivered>();
  private readonly pages = new Map<PageSocket, number>();
  /** By user without a page: until when one is expected to come back, in epoch milliseconds. */
  private readonly expected = new Map<number, number>();

  constructor(
    records: Records,
    private readonly triggers: Table<StoredTrigger>,
  ) {
    this.table = records.table('executions');
  }

  /** Marks executions as missed if no page had started them when this program ended. */
  resume(): void {
    for (const { id, status, isTaken } of this.table.all()) {
      if (status === 'pending' && !isTaken) this.change(id, { status: 'missed' });
    }
  }

  /** Newest first. */
  of(triggerId: number): StoredExecution[] {
    return this.table
      .all()
      .filter((one) => one.trigger_id === triggerId)
      .reverse();
  }

  /** Lets a page of the user carry out the task. Without one the run is missed. */
  begin(trigger: StoredTrigger, input: ExecutionInput = {}): StoredExecution {
    const timeLeft = this.timeToTake(trigger.owner);
    if (timeLeft <= 0) return this.miss(trigger);
    const execution = this.add(trigger, { status: 'pending' });
    this.triggers.put(trigger.id, {
      ...trigger,
      last_executed_at: execution.created_at,
      last_execution_status: 'pending',
      execution_count: trigger.execution_count + 1,
    });
    const frame: CreatedExecution = {
      trigger_id: trigger.id,
      execution_id: execution.id,
      task_prompt: trigger.task_prompt,
      trigger_type: trigger.trigger_type,
      project_id: trigger.project_id,
      input_data: input,
    };
    const giveUp = () => {
      this.undelivered.delete(execution.id);
      this.change(execution.id, { status: 'missed' });
    };
    const timer = setTimeout(unattended(giveUp), timeLeft);
    timer.unref();
    this.undelivered.set(execution.id, { frame, timer });
    this.tell(trigger.owner, { type: 'execution_created', ...frame });
    return execution;
  }

  /** Records a run that didn't take place. */
  miss(trigger: StoredTrigger, at = Date.now()): StoredExecution {
    const execution = this.add(trigger, {
      status: 'missed',
      created_at: new Date(at).toISOString(),
    });
    this.triggers.put(trigger.id, { ...trigger, last_execution_status: 'missed' });
    return execution;
  }

  /** The same for runs that came to light later, such as when the computer woke up. */
  missEarlier(trigger: StoredTrigger, times: number[]): void {
    const last = times.map((at) => this.miss(trigger, at)).at(-1);
    if (!last) return;
    const { trigger_id, id: execution_id, status } = last;
    this.tell(trigger.owner, { type: 'execution_updated', trigger_id, execution_id, status });
  }

  subscribe(owner: number, page: PageSocket): Subscription {
    for (const { frame } of this.undelivered.values()) {
      if (this.table.get(frame.execution_id)?.owner === owner) {
        page.send({ type: 'execution_created', ...frame });
      }
    }
    // Only now: if sending fails, the socket is closed, and nothing would ever remove the page.
    this.pages.set(page, owner);
    return {
      receive: ({ type, execution_id }) => {
        if (type !== 'ack' || typeof execution_id !== 'string') return;
        this.take(owner, execution_id);
        page.send({ type: 'ack_confirmed', execution_id });
      },
      closed: (code) => {
        this.pages.delete(page);
        const patience = code === LOST ? TAKEN_WITHIN_MS : RELOADED_WITHIN_MS;
        this.expected.set(owner, Date.now() + patience);
      },
    };
  }

  /** Takes a page's report about a run. The first reported end counts. */
  report(owner: number, id: string, change: ExecutionChange): StoredExecution {
    const execution = this.table.get(id);
    if (execution?.owner !== owner) throw new Refused(404, 'Execution not found');
    if (ENDS.includes(execution.status) && !execution.isResumable) return execution;
    this.take(owner, id);
    const { status, error_message, duration_seconds, is_resumable: isResumable } = change;
    const now = new Date().toISOString();
    const { started_at = status === 'running' ? now : undefined } = execution;
    const seconds = started_at && (Date.now() - Date.parse(started_at)) / 1000;
    return this.change(id, {
      status,
      started_at,
      isResumable,
      ...((execution.isResumable || error_message !== undefined) && { error_message }),
      ...(ENDS.includes(status) && { duration_seconds: duration_seconds ?? (seconds || null) }),
    });
  }

  forget(triggerId: number): void {
    for (const { id } of this.of(triggerId)) this.remove(id);
  }

  close(): void {
    for (const { timer } of this.undelivered.values()) clearTimeout(timer);
    this.undelivered.clear();
  }

  private timeToTake(owner: number): number {
    if ([...this.pages.values()].includes(owner)) return TAKEN_WITHIN_MS;
    return (this.expected.get(owner) ?? 0) - Date.now();
  }

  private take(owner: number, id: string): void {
    const execution = this.table.get(id);
    if (execution?.owner !== owner) return;
    clearTimeout(this.undelivered.get(id)?.timer);
    this.undelivered.delete(id);
    if (!execution.isTaken) this.table.put(id, { ...execution, isTaken: true });
  }

  private add(trigger: StoredTrigger, more: Partial<StoredExecution>): StoredExecution {
    for (const old of this.of(trigger.id).slice(MOST_KEPT - 1)) {
      if (isOver(old) && Date.parse(old.created_at) < Date.now() - DAY_MS) this.remove(old.id);
    }
    const id = randomUUID();
    return this.table.put(id, {
      id,
      trigger_id: trigger.id,
      owner: trigger.owner,
      status: 'pending',
      created_at: new Date().toISOString(),
      ...more,
    });
  }

  private remove(id: string): void {
    clearTimeout(this.undelivered.get(id)?.timer);
    this.undelivered.delete(id);
    this.table.remove(id);
  }

  private change(id: string, change: Partial<StoredExecution>): StoredExecution {
    const execution = this.table.get(id);
    if (!execution) throw new Refused(404, 'Execution not found');
    const changed = this.table.put(id, { ...execution, ...change });
    const { trigger_id, owner, status } = changed;
    const trigger = this.triggers.get(trigger_id);
    if (trigger) this.triggers.put(trigger_id, { ...trigger, last_execution_status: status });
    if (status !== execution.status) {
      this.tell(owner, { type: 'execution_updated', trigger_id, execution_id: id, status });
    }
    return changed;
  }

  private tell(owner: number, frame: ExecutionFrame): void {
    for (const [page, its] of this.pages) if (its === owner) page.send(frame);
  }
}

function isOver({ status }: TriggerExecution): boolean {
  return status === 'missed' || ENDS.includes(status);
}
