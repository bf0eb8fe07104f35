import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RunEvent } from '#api/run-stream.ts';
import {
  CAUGHT_UP,
  eventStream,
  type Journals,
  journalOf,
  mirrored,
  PROJECT,
  startJournals,
} from '#page/testing/journal.ts';
import {
  disposeProjectEventStore,
  getProjectEventStore,
  type ProjectEventSnapshot,
} from '../events/project-event-store.ts';
import type { RunSummary } from '../events/run-view.ts';
import { hydrateProjectEvents } from './hydrate-project-events.ts';
import { LiveRuns, selectRunsForLiveStreams } from './live-runs.ts';
import { type HydrationState, ProjectHydration } from './project-hydration.ts';

let server: Journals;

beforeEach(() => {
  server = startJournals();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  disposeProjectEventStore(PROJECT);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const calls = (count: number) => Array(count).fill({ event_type: 'tool.done' });
const hydrate = () => hydrateProjectEvents(PROJECT, new AbortController().signal);
const sequences = () =>
  [...getProjectEventStore(PROJECT).getSnapshot().view.runs.values()].map(
    (run) => run.lastSequence,
  );

test('of a long history the newest part of the first runs is loaded', async () => {
  for (const id of ['a', 'b', 'c']) server.journals.set(id, journalOf(id, calls(1500)));
  expect(await hydrate()).toEqual({ eventsTruncated: true });
  const { chat, hasHydratedSnapshot } = getProjectEventStore(PROJECT).getSnapshot();
  expect(hasHydratedSnapshot).toBe(true);
  expect(chat.nodes.filter(({ runId }) => runId === 'b')).toHaveLength(500);
  expect(sequences()).toEqual([1500, 1500, 1500]);
});

test('large events shorten the history, and don’t prevent it', async () => {
  const end = (length: number) => mirrored('end', { message: 'x'.repeat(length) });
  server.journals.set('a', journalOf('a', [end(140_000), ...Array(60).fill(end(100_000))]));
  server.journals.set('b', journalOf('b', calls(1)));
  expect(await hydrate()).toEqual({ eventsTruncated: true });
  const { chat, view } = getProjectEventStore(PROJECT).getSnapshot();
  expect(chat.nodes.length).toBeGreaterThan(30);
  expect(view).toMatchObject({ needsResync: false, eventsTruncated: true });
  expect(sequences()).toEqual([1, 61]);
});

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
  expect(getProjectEventStore(PROJECT).beginSnapshotReplacement()).not.toBeNull();
});

test('the history is loaded again after failures, until it can’t be', async () => {
  vi.useFakeTimers();
  const states: string[] = [];
  const replies = [
    Response.json({ cloud_restore_pending: true, runs: [] }),
    new Response('busy', { status: 503 }),
    Response.json({ runs: [] }),
    Response.json({ runs: [{}] }),
  ];
  server.answer('GET /runs', () => replies.shift() ?? { runs: [] });
  let state: HydrationState | undefined;
  const hydration = new ProjectHydration(PROJECT, (next) => {
    state = next;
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

  getProjectEventStore(PROJECT).reset();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(states.slice(6)).toEqual(['loading', 'invalid_response']);
  state?.retry();
  await vi.advanceTimersByTimeAsync(0);
  expect(states.slice(8)).toEqual(['loading', 'ready']);
  hydration.end();
});

const summary = (runId: string, change: Partial<RunSummary> = {}): [string, RunSummary] => [
  runId,
  {
    runId,
    status: 'running',
    lastSequence: 1,
    runVersion: 1,
    updatedAt: '2026-01-01T00:00:00.000Z',
    origin: 'local',
    resumeBlockedReason: null,
    ...change,
  },
];

test('the most urgent runs of this computer are followed', () => {
  const history = getProjectEventStore(PROJECT).getSnapshot();
  const runs = new Map([
    summary('pending', { status: 'pending' }),
    summary('older'),
    summary('newer', { updatedAt: '2026-01-02T00:00:00.000Z' }),
    summary('asks', { status: 'waiting_for_user' }),
    summary('further', { lastSequence: 2 }),
    summary('ends', { status: 'cancelling' }),
    summary('over', { status: 'completed' }),
    summary('remote', { status: 'waiting_for_user', origin: 'remote' }),
    summary('blocked', { status: 'waiting_for_user', resumeBlockedReason: 'moved' }),
  ]);
  const snapshot = { ...history, view: { ...history.view, runs }, hasHydratedSnapshot: true };
  const select = (change: Partial<ProjectEventSnapshot> = {}) =>
    selectRunsForLiveStreams({ ...snapshot, ...change }).map((run) => run.runId);
  expect(select()).toEqual(['asks', 'ends', 'newer', 'further']);
  expect(select({ overflowed: true })).toEqual([]);
});

test('a run is followed from where its history ends until it is over', async () => {
  const journal = journalOf('a', [...calls(3), { event_type: 'run.completed' }]);
  server.journals.set('a', journal.slice(0, 2));
  await hydrate();
  server.journals.set('a', journal);
  const store = getProjectEventStore(PROJECT);
  const live = new LiveRuns(store);
  const unsubscribe = store.subscribe(() => live.update(store.getSnapshot()));
  live.update(store.getSnapshot());
  await vi.waitFor(() => expect(store.getSnapshot().view.runs.get('a')?.status).toBe('completed'));
  expect(sequences()).toEqual([4]);
  expect(server.asked.slice(2).map(({ path }) => path)).toEqual([
    '/runs/a/stream?after_sequence=2',
  ]);
  unsubscribe();
  live.end();
});

test('a silent connection is opened again, ever more slowly', async () => {
  server.journals.set('a', journalOf('a', calls(1)));
  await hydrate();
  vi.useFakeTimers();
  server.answer('GET /runs/a/stream', () => eventStream(CAUGHT_UP, { ends: true }));
  const live = new LiveRuns(getProjectEventStore(PROJECT));
  live.update(getProjectEventStore(PROJECT).getSnapshot());
  const streams = () => server.requestsTo('GET /runs/a/stream').length;
  for (const [index, delay] of [0, 1000, 2000, 4000, 8000, 16_000, 30_000, 30_000].entries()) {
    await vi.advanceTimersByTimeAsync(delay);
    expect(streams()).toBe(index + 1);
  }
  live.end();
  await vi.advanceTimersByTimeAsync(100_000);
  expect(streams()).toBe(8);
});
