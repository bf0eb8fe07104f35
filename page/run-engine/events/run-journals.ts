import type { RunEventPage, RunRecord } from '#api/backend.ts';
import type { RunEvent } from '#api/run-stream.ts';
import { localGet } from '#page/foundation/requests/local-backend.ts';
import { once } from '#page/foundation/requests/once.ts';
import { at } from '#page/foundation/requests/paths.ts';

export const JOURNAL_PAGE_SIZE = 500;
/** The browser limits connections to the backend, and the rest of the page needs some too. */
const PAGES_AT_ONCE = 3;

/** The events of each run, as far as this page has read them, so that none is requested twice. */
const journals = new Map<string, { projectId: string; events: RunEvent[] }>();
const pages = new Map<string, Promise<RunEventPage>>();

type Reader = (runId: string, isLive: boolean) => void;
const readers = new Set<Reader>();

/** Calls the reader when there is more of a run. */
export function onRunJournal(reader: Reader): void {
  readers.add(reader);
}

export function announceJournal(runId: string, isLive: boolean): void {
  for (const reader of readers) reader(runId, isLive);
}

export function journalAfter(runId: string, sequence: number): RunEvent[] {
  return journals.get(runId)?.events.slice(sequence) ?? [];
}

export function lastReadSequence(runId: string): number {
  return journals.get(runId)?.events.length ?? 0;
}

/** Keeps the event if it is the run's next one. */
export function keepEvent(projectId: string, event: RunEvent): void {
  const { run_id, sequence } = event;
  const journal = journals.get(run_id) ?? { projectId, events: [] };
  if (sequence !== journal.events.length + 1) return;
  journal.events.push(event);
  journals.set(run_id, journal);
}

export function forgetJournal(runId: string): void {
  journals.delete(runId);
}

export function forgetJournals(projectId: string): void {
  for (const [runId, journal] of journals) {
    if (journal.projectId === projectId) journals.delete(runId);
  }
}

/** Reads from memory if the events are there. Simultaneous callers share a request. */
export function readJournalPage(runId: string, after: number): Promise<RunEventPage> {
  const known = journalAfter(runId, after).slice(0, JOURNAL_PAGE_SIZE);
  if (known.length > 0) {
    const next_sequence = after + known.length;
    return Promise.resolve({ run_id: runId, events: known, next_sequence, has_more: true });
  }
  const key = `${runId}:${after}`;
  const query = { after_sequence: after, limit: JOURNAL_PAGE_SIZE };
  return once(pages, key, () => localGet(at('/runs/{runId}/events', { runId }), query));
}

/** Reads what this page lacks of the run, up to its listed version, and announces it. */
export async function readJournal(projectId: string, run: RunRecord): Promise<void> {
  await completeJournal(projectId, run);
  announceJournal(run.run_id, false);
}

export async function completeJournal(
  projectId: string,
  { run_id: runId, version }: RunRecord,
): Promise<void> {
  while (lastReadSequence(runId) < version) {
    const after = lastReadSequence(runId);
    const end = Math.min(version, after + PAGES_AT_ONCE * JOURNAL_PAGE_SIZE);
    const requests: Promise<RunEventPage>[] = [];
    for (let start = after; start < end; start += JOURNAL_PAGE_SIZE) {
      requests.push(readJournalPage(runId, start));
    }
    for (const { events } of await Promise.all(requests)) {
      for (const event of Array.isArray(events) ? events : []) keepEvent(projectId, event);
    }
    if (lastReadSequence(runId) === after) {
      throw new Error(`The journal of run ${runId} ends at ${after} of ${version}`);
    }
  }
}
