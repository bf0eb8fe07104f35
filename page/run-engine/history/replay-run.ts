/*
 * Replays the stored events of runs page by page, checking them strictly and holding the total
 * within one shared budget. For each run, replayRun works out where to start from the room left,
 * reads forward to the listed version, trims to the newest events after each page and hands the
 * rest to the budget at the end. Once the runs are read, inOrder merges them into one timeline. A
 * malformed answer throws a HydrationError instead of being skipped.
 */
import type { RunEventPage, RunRecord } from '#api/backend.ts';
import { newestWithin } from '../events/newest-within.ts';
import { fitForView } from '../events/project-event-store.ts';
import { eventBytes } from '../events/project-projections.ts';
import { type CanonicalRunEvent, normalizeLocalRunEvent } from '../events/run-event.ts';
import {
  completeJournal,
  JOURNAL_PAGE_SIZE,
  keepEvent,
  readJournalPage,
} from '../events/run-journals.ts';
import { HydrationError } from './hydration-error.ts';
import { findEventFault } from './journal-checks.ts';

const MAX_PAGES = 200;
const MAX_EVENTS = 2000;
const MAX_BYTES = 8 * 1024 * 1024;

/** Limits the history of all of a project's runs together. The oldest events are dropped first. */
export class ReplayBudget {
  isTruncated = false;
  private readonly events: CanonicalRunEvent[] = [];
  private readonly eventIds = new Set<string>();
  private pages = 0;
  private bytes = 0;

  /**
   * Counts only events already handed to keep, so a run in progress does not shrink its own room.
   * When the bytes are used up, it is 0 whatever the number of events.
   */
  get room(): number {
    return this.bytes < MAX_BYTES ? MAX_EVENTS - this.events.length : 0;
  }

  countPage(): void {
    if (this.pages === MAX_PAGES) {
      throw new HydrationError(
        'limit_exceeded',
        `Project event hydration exceeded ${MAX_PAGES} pages`,
      );
    }
    this.pages += 1;
  }

  /**
   * Ids are remembered across all runs of the budget, including those of events that newest drops
   * later.
   */
  countEvent({ eventId }: CanonicalRunEvent): void {
    if (this.eventIds.has(eventId)) throw replayFault('contained a duplicate event id');
    this.eventIds.add(eventId);
  }

  /** Returns the newest events that there is room for. */
  newest(events: CanonicalRunEvent[]): CanonicalRunEvent[] {
    const limits = { count: this.room, bytes: MAX_BYTES - this.bytes };
    const newest = newestWithin(events, limits, eventBytes);
    if (newest.length < events.length) this.isTruncated = true;
    return newest;
  }

  keep(events: CanonicalRunEvent[]): void {
    for (const event of events) this.bytes += eventBytes(event);
    this.events.push(...events);
  }

  /** Sorts by time across runs, but keeps each run's own order even if its clock went back. */
  inOrder(): CanonicalRunEvent[] {
    // Holds the latest time seen per run. If a run has events at 100, 90 and 120, they count as
    // 100, 100 and 120, and the stable sort leaves the first two as they were added. Equal times
    // in different runs are ordered by run id.
    const clocks = new Map<string, number>();
    const timed = this.events.map((event) => {
      const time = Math.max(Date.parse(event.createdAt), clocks.get(event.runId) ?? 0);
      clocks.set(event.runId, time);
      return { event, time };
    });
    return timed
      .sort((a, b) => a.time - b.time || a.event.runId.localeCompare(b.event.runId))
      .map(({ event }) => event);
  }
}

/**
 * Reads the newest events of a run up to its listed version; its live stream brings later ones. Returns the
 * last sequence read.
 */
export async function replayRun(
  run: RunRecord,
  projectId: string,
  budget: ReplayBudget,
  signal: AbortSignal,
): Promise<number> {
  const { run_id: runId, version } = run;
  // With room for 500 events and a version of 1200, reading starts after 700 and the first event
  // must be number 701. With no room, start equals version, so the loop is skipped and the version
  // itself is returned.
  const start = Math.max(0, version - budget.room);
  if (start > 0) budget.isTruncated = true;
  // The chat needs the earlier events too. Read from the middle, these here would be read twice.
  if (start > 0 && start < version) await completeJournal(projectId, run);
  let events: CanonicalRunEvent[] = [];
  let sequence = start;
  while (sequence < version) {
    budget.countPage();
    const page = await readPage(runId, sequence, signal);
    for (const raw of page.events) {
      const event = readEvent(raw, runId, projectId, sequence + 1);
      budget.countEvent(event);
      // Takes the raw event, so the journal also gets events that the budget drops from the view.
      keepEvent(projectId, raw);
      events.push(event);
      sequence += 1;
    }
    // Trimming after each page, not just at the end, keeps a long run from piling up in memory.
    events = budget.newest(events);
    if (page.next_sequence !== sequence) throw replayFault('returned an invalid next_sequence');
    // A page may run past the listed version; its extra events are kept and the returned sequence
    // is then higher. Leaving here also means that has_more no longer matters once the version is
    // reached.
    if (sequence >= version) break;
    if (!page.has_more) throw replayFault('ended before the listed Run version');
    // An empty page that promises more would otherwise be requested again from the same place
    // until the page limit.
    if (page.events.length === 0) throw replayFault('cursor did not advance');
  }
  budget.keep(events);
  return sequence;
}

async function readPage(runId: string, after: number, signal: AbortSignal): Promise<RunEventPage> {
  const page = await readJournalPage(runId, after);
  // The signal is not passed to readJournalPage, so an abort takes effect here, once the page has
  // arrived.
  signal.throwIfAborted();
  if (page.run_id !== undefined && page.run_id !== runId)
    throw replayFault('returned a different Run');
  if (!Array.isArray(page.events)) throw replayFault('did not return an events array');
  if (page.events.length > JOURNAL_PAGE_SIZE) throw replayFault('exceeded the requested page size');
  if (typeof page.has_more !== 'boolean') throw replayFault('returned an invalid has_more value');
  return page;
}

function readEvent(
  raw: unknown,
  runId: string,
  projectId: string,
  sequence: number,
): CanonicalRunEvent {
  // Checks the raw value before it is normalized; the project and the sequence are then checked on
  // the normalized event.
  const fault = findEventFault(raw, runId);
  if (fault) throw replayFault(`contained an invalid ${fault}`);
  const event = normalizeLocalRunEvent(raw, projectId);
  if (event.projectId !== projectId) throw replayFault('contained a cross-Project event');
  if (event.runSequence !== sequence) {
    throw replayFault(`was not contiguous at sequence ${sequence}`);
  }
  return fitForView(event);
}

/**
 * The code "invalid_response" counts as fatal in ProjectHydration, so none of these faults is
 * retried automatically.
 */
function replayFault(reason: string): HydrationError {
  return new HydrationError('invalid_response', `Run event replay ${reason}`);
}
