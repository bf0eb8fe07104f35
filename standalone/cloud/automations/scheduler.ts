import type { CloudTrigger } from '#api/automations.ts';
import { nextRun } from '#api/run-times.ts';
import type { Table } from '#disk/records.ts';
import { unattended } from '../unattended.ts';

/** Timers stop while the computer sleeps, so long ones would be late. */
const LONGEST_WAIT_MS = 30_000;
/**
 * A run that is later than this was missed while the computer slept or the service wasn't running.
 */
const LATE_MS = 15_000;
/**
 * A clock that is set back by more than this was wrong before. After smaller corrections, the times that come
 * again are skipped.
 */
const CORRECTION_MS = 3_600_000;
const DAY_MS = 86_400_000;
const REMEMBERED_MS = 31 * DAY_MS;
/** At most this many missed runs of an automation are listed. */
const MOST_MISSED = 50;

interface SchedulerOptions {
  /**
   * The time up to which each schedule has been processed, in epoch milliseconds, by automation.
   */
  marks: Table<number>;
  start(triggerId: number): void;
  miss(triggerId: number, times: number[]): void;
  /** Called when the schedule has no further runs. */
  end(triggerId: number): void;
}

/** Starts scheduled automations on time. Late runs count as missed. */
export class Scheduler {
  private readonly entries = new Map<number, { trigger: CloudTrigger; at: number }>();
  private timer: NodeJS.Timeout | undefined;
  private lastLook = 0;

  constructor(private readonly options: SchedulerOptions) {}

  /** Continues from the time up to which each schedule has been processed. */
  resume(triggers: CloudTrigger[]): void {
    for (const trigger of triggers) {
      const now = Date.now();
      const mark = this.options.marks.get(trigger.id) ?? now;
      const since = wasWrong(mark, now) ? now : Math.max(mark, now - REMEMBERED_MS);
      unattended(() => this.enter(trigger, since))();
    }
    this.look();
  }

  /** Call this when the automation was created, changed or switched. */
  follow(trigger: CloudTrigger): void {
    this.forget(trigger.id);
    if (trigger.trigger_type === 'schedule' && trigger.status === 'active') {
      this.options.marks.put(trigger.id, Date.now());
      this.enter(trigger, Date.now());
    }
    this.wait();
  }

  forget(triggerId: number): void {
    this.entries.delete(triggerId);
    this.options.marks.remove(triggerId);
  }

  close(): void {
    clearTimeout(this.timer);
    this.entries.clear();
  }

  private enter(trigger: CloudTrigger, after: number): void {
    const at = nextRun(trigger, after);
    if (at !== null) this.entries.set(trigger.id, { trigger, at });
    else this.options.end(trigger.id);
  }

  private look(): void {
    const now = Date.now();
    if (wasWrong(this.lastLook, now)) {
      for (const { trigger } of [...this.entries.values()]) {
        unattended(() => this.enter(trigger, now))();
      }
    }
    this.lastLook = now;
    for (const { trigger, at } of [...this.entries.values()]) {
      if (at <= now) unattended(() => this.catchUp(trigger, at, now))();
    }
    this.wait();
  }

  /** Starts the run that is due, and reports those that were missed. */
  private catchUp(trigger: CloudTrigger, due: number, now: number): void {
    const { id } = trigger;
    const missed: number[] = [];
    let isDue = false;
    let at: number | null = due;
    for (; at !== null && at <= now; at = nextRun(trigger, at)) {
      if (now - at > LATE_MS) missed.push(at);
      else isDue = true;
    }
    if (at !== null) this.entries.set(id, { trigger, at });
    else this.entries.delete(id);
    // Stored before the run starts, so that a crash can't start it twice.
    this.options.marks.put(id, now);
    this.options.miss(id, missed.slice(-MOST_MISSED));
    if (isDue) this.options.start(id);
    if (at === null) this.options.end(id);
  }

  private wait(): void {
    clearTimeout(this.timer);
    if (this.entries.size === 0) return;
    let next = Number.POSITIVE_INFINITY;
    for (const { at } of this.entries.values()) next = Math.min(next, at);
    const delay = Math.min(LONGEST_WAIT_MS, Math.max(0, next - Date.now()));
    this.timer = setTimeout(() => this.look(), delay);
    this.timer.unref();
  }
}

function wasWrong(earlier: number, now: number): boolean {
  return earlier > now + CORRECTION_MS;
}
