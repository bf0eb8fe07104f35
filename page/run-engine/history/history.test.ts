/*
 * Tests the loading of a project's history from a simulated backend into the real event store.
 * Some tests call `hydrateProjectEvents` once and look at the store's snapshot, others let
 * `ProjectHydration` run and record the states it reports. They cover how long histories are cut,
 * which replays are refused, and when a failed load is tried again. All share one project id, so
 * its store has to be disposed of after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RunRecord } from '#api/backend.ts';
import type { RunEvent } from '#api/run-stream.ts';
import {
  type Journals,
  journalOf,
  mirrored,
  PROJECT,
  startJournals,
} from '#page/testing/journal.ts';
import { disposeProjectEventStore, getProjectEventStore } from '../events/project-event-store.ts';
import { readJournal } from '../events/run-journals.ts';
import { hydrateProjectEvents } from './hydrate-project-events.ts';
import { type HydrationState, ProjectHydration } from './project-hydration.ts';

let server: Journals;

// Errors logged by the failing loads would otherwise clutter the output of the tests.
beforeEach(() => {
  server = startJournals();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
// Some tests install fake timers, and `vi.waitFor` in others should run on real ones.
afterEach(() => {
  disposeProjectEventStore(PROJECT);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * All entries are the same object, so a test must not modify one of them.
 */
const calls = (count: number) => Array(count).fill({ event_type: 'tool.done' });
/**
 * Leaves `isAllWanted` at its default, so this loads the events of older runs too.
 */
const hydrate = () => hydrateProjectEvents(PROJECT, new AbortController().signal);
const sequences = () =>
  [...getProjectEventStore(PROJECT).getSnapshot().view.runs.values()].map(
    (run) => run.lastSequence,
  );

// Each of three runs has 1500 events. Run b keeps only its newest 500 in the chat, yet every run
// must report 1500 as its last sequence, since live events continue from there.
test('of a long history the newest part of the first runs is loaded', async () => {
  for (const id of ['a', 'b', 'c']) server.journals.set(id, journalOf(id, calls(1500)));
  await hydrate();
  const { chat, view, hasHydratedSnapshot } = getProjectEventStore(PROJECT).getSnapshot();
  expect([hasHydratedSnapshot, view.eventsTruncated]).toEqual([true, true]);
  expect(chat.nodes.filter(({ runId }) => runId === 'b')).toHaveLength(500);
  expect(sequences()).toEqual([1500, 1500, 1500]);

  // The chat shows all of it.
  await readJournal(PROJECT, { run_id: 'b', version: 1500 } as RunRecord);
  // Pages of 500 events start after 0, 500 and 1000, and no page of this run was requested twice.
  const pages = server.requestsTo('GET /runs/b/events').map(({ query }) => query.after_sequence);
  expect(pages).toEqual(['0', '500', '1000']);
});

// Run a has 1 + 60 = 61 events of 100,000 characters or more, and run b has one small event.
// Though many of the large ones are left out, run a must still end at 61, or the store would see a
// gap and ask for a resync.
test('large events shorten the history, and don’t prevent it', async () => {
  const end = (length: number) => mirrored('end', { message: 'x'.repeat(length) });
  server.journals.set('a', journalOf('a', [end(140_000), ...Array(60).fill(end(100_000))]));
  server.journals.set('b', journalOf('b', calls(1)));
  await hydrate();
  const { chat, view } = getProjectEventStore(PROJECT).getSnapshot();
  expect(chat.nodes.length).toBeGreaterThan(30);
  expect(view).toMatchObject({ needsResync: false, eventsTruncated: true });
  expect(sequences()).toEqual([1, 61]);
});

// Each reply breaks one rule, starting from two valid events of run a. In the last row the reply
// ends properly after one event, but the run was listed with two.
test.each<[string, (events: RunEvent[]) => object]>([
  ['was not contiguous at sequence 1', ([, second]) => ({ events: [second], next_sequence: 2 })],
  ['returned an invalid next_sequence', (events) => ({ events, next_sequence: 1 })],
  ['contained an invalid payload', ([first]) => ({ events: [{ ...first, payload: 1 }] })],
  ['contained an invalid Run id', ([first]) => ({ events: [{ ...first, run_id: 'b' }] })],
  ['cursor did not advance', () => ({ events: [], next_sequence: 0, has_more: true })],
  ['ended before the listed Run version', ([first]) => ({ events: [first], next_sequence: 1 })],
])('a replay that %s is refused', async (reason, reply) => {
  const events = journalOf('a', calls(2));
  server.journals.set('a', events);
  server.answer('GET /runs/a/events', () => ({ has_more: false, ...reply(events) }));
  await expect(hydrate()).rejects.toThrow(`Run event replay ${reason}`);
  // A refused replay must give its token back. Otherwise this would return null and every later
  // load would fail as busy.
  expect(getProjectEventStore(PROJECT).beginSnapshotReplacement()).not.toBeNull();
});

// The first two failures are retried by themselves within three seconds. An invalid answer isn't:
// a whole minute passes without another 'loading', until `retry` is called.
test('the history is loaded again after failures, until it can’t be', async () => {
  vi.useFakeTimers();
  const states: string[] = [];
  const replies = [
    Response.json({ cloud_restore_pending: true, runs: [] }),
    new Response('busy', { status: 503 }),
    Response.json({ runs: [] }),
    Response.json({ runs: [{}] }),
  ];
  // Once the four replies are used up, each further request gets an empty list, which is valid.
  server.answer('GET /runs', () => replies.shift() ?? { runs: [] });
  let state: HydrationState | undefined;
  const hydration = new ProjectHydration(PROJECT, (next) => {
    state = next;
    // A state with an error is recorded by its code, so the status 'retrying' doesn't appear in
    // the list.
    states.push(next.errorCode ?? next.status);
  });
  await vi.advanceTimersByTimeAsync(3000);
  expect(states).toEqual([
    'loading',
    'cloud_restore_pending',
    'loading',
    'request_failed',
    'loading',
    'ready',
  ]);

  // The emptied store makes the hydration load again without being told. The first six states
  // belong to the loads before.
  getProjectEventStore(PROJECT).reset();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(states.slice(6)).toEqual(['loading', 'invalid_response']);
  state?.retry();
  await vi.advanceTimersByTimeAsync(0);
  expect(states.slice(8)).toEqual(['loading', 'ready']);
  hydration.end();
});

// Of 30 runs, 20 are read at first, and `loadAll` adds the remaining 10. The chat then has one
// node for each run.
test('of many short runs the newest are loaded, and the others when they are wanted', async () => {
  for (let run = 0; run < 30; run++) server.journals.set(`r${run}`, journalOf(`r${run}`, calls(1)));
  const states: HydrationState[] = [];
  const hydration = new ProjectHydration(PROJECT, (next) => states.push(next));
  // Counts the runs whose events were requested at least once, however many pages that took.
  const read = () =>
    [...server.journals.keys()].filter(
      (run) => server.requestsTo(`GET /runs/${run}/events`).length > 0,
    ).length;
  await vi.waitFor(() => expect(states.at(-1)?.status).toBe('ready'));
  expect(read()).toBe(20);
  states.at(-1)?.loadAll();
  await vi.waitFor(() => expect(read()).toBe(30));
  await vi.waitFor(() => expect(states.at(-1)?.status).toBe('ready'));
  expect(getProjectEventStore(PROJECT).getSnapshot().chat.nodes).toHaveLength(30);
  hydration.end();
});

// While this hydration waits for its retry, `hydrate` fills the same store from a list that has
// more runs. The retry must then report the cut as well, and not just that the history is ready.
test('a history that another screen has loaded meanwhile still counts as cut', async () => {
  vi.useFakeTimers();
  server.answer('GET /runs', () => new Response('busy', { status: 503 }));
  let state: HydrationState | undefined;
  const hydration = new ProjectHydration(PROJECT, (next) => {
    state = next;
  });
  await vi.advanceTimersByTimeAsync(0);
  expect(state?.status).toBe('retrying');
  server.answer('GET /runs', () => ({ runs: [], has_more: true }));
  await hydrate();
  await vi.advanceTimersByTimeAsync(1000);
  expect(state).toMatchObject({ status: 'ready', eventsTruncated: true });
  hydration.end();
});
