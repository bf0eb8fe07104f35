/*
 * Exercises the event store through its public methods, with the scheduler and the clock replaced
 * so that time slicing is repeatable. Tests enqueue journal events, run the collected tasks with
 * `settle` and then read the published snapshot. The later ones overlap queueing with a reload of
 * the history, where the order of begin, enqueue and commit decides the outcome.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Happening, journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { ProjectEventStore } from './project-event-store.ts';
import { type CanonicalRunEvent, normalizeRunEvent } from './run-event.ts';
import type { ProjectRunSnapshot } from './run-view.ts';

let tasks: (() => void)[];
let store: ProjectEventStore;

beforeEach(() => {
  // A clock that stands still never uses up a time slice, so `flushNow` ends a batch by its number
  // of events alone.
  vi.spyOn(performance, 'now').mockReturnValue(0);
  tasks = [];
  store = new ProjectEventStore(PROJECT, (run) => {
    tasks.push(run);
    // Cancelling assigns a new array, so `settle` has to read `tasks` afresh for each task instead
    // of holding on to one array.
    return () => {
      tasks = tasks.filter((task) => task !== run);
    };
  });
});

afterEach(() => {
  vi.restoreAllMocks();
});

/** Lets the page's tasks run; returns how many it took. */
function settle(): number {
  let count = 0;
  // A flush that leaves events behind schedules the next one, which this loop picks up and counts
  // too.
  for (let task = tasks.shift(); task; task = tasks.shift(), count++) task();
  return count;
}

/**
 * Each call starts the same journal again, so `events(3)` repeats the events of `events(2)`; the
 * tests use this to send duplicates.
 */
const events = (count: number, happening: Happening = { event_type: 'tool.completed' }) =>
  journalOf('r', Array(count).fill(happening)).map((event) => normalizeRunEvent(event));
const enqueueAll = (all: CanonicalRunEvent[]) => all.map((event) => store.enqueue(event));
const snapshotOf = (recent_events: CanonicalRunEvent[]): ProjectRunSnapshot => ({
  project_id: PROJECT,
  current_cursor: 0,
  runs: [],
  recent_events,
  events_truncated: false,
});

test('a burst is folded in several tasks, and each event once', () => {
  const listener = vi.fn();
  store.subscribe(listener);
  enqueueAll(events(250));
  enqueueAll(events(250));
  // A batch is the larger of 100 and a third of the queue, so 250 events go as 100, 100 and 50,
  // with one notification each.
  expect(settle()).toBe(3);
  expect(listener).toHaveBeenCalledTimes(3);
  expect(store.getSnapshot().chat.nodes).toHaveLength(250);

  const { view, chat } = store.getSnapshot();
  expect(enqueueAll(events(250))).toEqual(Array(250).fill(true));
  expect(settle()).toBe(0);
  expect(store.getSnapshot()).toMatchObject({ view, chat });
});

test('the pieces of a long answer take one place', () => {
  const message_id = 'm';
  const piece = { event_type: 'message.delta', payload: { message_id, delta: 'tea ' } };
  const created = { event_type: 'message.created', payload: { message_id, content: 'Tea: ' } };
  const written = journalOf('r', [created, piece, piece]).map((event) => normalizeRunEvent(event));
  enqueueAll(written);
  settle();
  const { nodes } = store.getSnapshot().chat;
  expect(nodes).toMatchObject([{ content: 'Tea: tea tea ', status: 'streaming' }]);
});

test('a slow event ends a task early', () => {
  let now = 0;
  // Each reading adds 4 ms: a flush starts at 4, has used 4 ms after one event and 8 ms after two.
  // Two events per task make five tasks for ten events.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 4));
  enqueueAll(events(10));
  expect(settle()).toBe(5);
});

// The queue holds 1000 events, so 1002 overflow it even if the first counts as known. A message of
// 131,072 characters is estimated at 262,144 bytes, which is the whole limit for one event, so its
// other fields push it over.
test.each([
  ['frontend_queue_overflow', () => events(1002)],
  ['frontend_event_oversize', () => events(2, mirrored('end', { message: 'x'.repeat(131_072) }))],
])('after %s nothing is taken until the history is loaded', async (reason, burst) => {
  const [known] = events(1, { event_type: 'run.attempt_started' });
  enqueueAll(known ? [known] : []);
  settle();
  expect(enqueueAll(burst()).at(-1)).toBe(false);
  expect(store.getSnapshot()).toMatchObject({ overflowed: true, view: { resyncReason: reason } });
  expect(store.getSnapshot().view.runs.size).toBe(1);
  // Even an event that the view already covers is refused, because `enqueue` checks for the
  // overflow before it looks for duplicates.
  expect(enqueueAll(events(2))).toEqual([false, false]);

  const token = store.beginSnapshotReplacement();
  if (!token) throw new Error('Busy');
  const [first, second, third] = events(3);
  if (!first || !second || !third) throw new Error('No events');
  // The second event is both queued and part of the history. The commit drops it from the queue,
  // and only the third is left to be applied afterwards.
  expect(enqueueAll([second, third])).toEqual([true, true]);
  expect(await store.commitSnapshotReplacement(token, snapshotOf([first, second]))).toBe(true);
  settle();
  const { overflowed, view, chat } = store.getSnapshot();
  expect([overflowed, view.needsResync, chat.nodes.length]).toEqual([false, false, 3]);
});

test('a history that was overrun while it was loaded is refused', async () => {
  const token = store.beginSnapshotReplacement();
  if (!token) throw new Error('Busy');
  expect(store.beginSnapshotReplacement()).toBeNull();
  enqueueAll(events(1001));
  expect(await store.commitSnapshotReplacement(token, snapshotOf([]))).toBe(false);
  expect(store.getSnapshot().overflowed).toBe(true);
  // The refused commit has still given up its token, so another attempt can begin.
  expect(store.beginSnapshotReplacement()).not.toBeNull();
});

test('a reset interrupts whoever loads the history', async () => {
  const token = store.beginSnapshotReplacement();
  if (!token) throw new Error('Busy');
  store.reset();
  expect(store.getIncarnation()).toBe(1);
  expect(await store.commitSnapshotReplacement(token, snapshotOf(events(1)))).toBe(false);
  expect(store.getSnapshot()).toMatchObject({ hasHydratedSnapshot: false, chat: { nodes: [] } });
});

test('questions that nobody has answered never keep the history away', async () => {
  const asked = events(200, { event_type: 'interaction.requested' });
  const token = store.beginSnapshotReplacement();
  if (!token) throw new Error('Busy');
  expect(await store.commitSnapshotReplacement(token, snapshotOf(asked))).toBe(true);
  expect(store.getSnapshot().chat.nodes).toHaveLength(200);
});

test('a long run keeps its newest part', () => {
  for (const event of events(2600, mirrored('sync', {}))) {
    store.enqueue(event);
    // Settling every 500 events keeps the queue below its limit of 1000. The results of `enqueue`
    // aren't checked here, so a refusal would show only in the last sequence below.
    if (event.runSequence % 500 === 0) settle();
  }
  for (const event of journalOf('s', Array(2100).fill({ event_type: 'odd.type' }))) {
    store.enqueue(normalizeRunEvent(event));
    if (event.sequence % 500 === 0) settle();
  }
  settle();
  const { view, chat } = store.getSnapshot();
  expect(chat.nodes).toHaveLength(200);
  expect(view.runs.get('s')?.lastSequence).toBe(2100);
});
