/*
 * Checks how the journals of runs are followed, from the backend's list of runs through the
 * streams to the stores. A fake server answers the requests and records them, so the tests judge
 * both by what reaches the stores and by what was asked, and when. Tests about waiting use fake
 * timers and advance them by the expected delays. The last two leave the registry aside: one feeds
 * `RunEventIngress` directly, the other replaces `fetch` to watch how callers share a request.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  CAUGHT_UP,
  eventStream,
  type Journals,
  journalOf,
  PROJECT,
  runEventMessage,
  startJournals,
} from '#page/testing/journal.ts';
import { RunEventIngressRegistry } from './follow-active-runs.ts';
import { disposeProjectEventStore, getProjectEventStore } from './project-event-store.ts';
import { normalizeRunEvent } from './run-event.ts';
import { runDomainEventHub } from './run-event-hub.ts';
import { RunEventIngress } from './run-event-ingress.ts';
import { keepEvent, lastReadSequence } from './run-journals.ts';
import { fetchProjectRuns } from './run-list.ts';
import { runProjectionStore } from './run-projection-store.ts';

let server: Journals;
let registry: RunEventIngressRegistry;
let runId: string;
let count = 0;

beforeEach(() => {
  server = startJournals();
  registry = new RunEventIngressRegistry();
  // The stores live as long as the page.
  runId = `run${count++}`;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  // The streams are closed first, since an open one could still pass events to the store.
  registry.disconnectProject(PROJECT);
  disposeProjectEventStore(PROJECT);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const journal = (length: number) =>
  journalOf(runId, Array(length).fill({ event_type: 'tool.done' }));

test('a bad or foreign event is left out, and the stream goes on', async () => {
  const [first, second] = journal(2);
  const foreign = { ...first, run_id: 'other', event_id: 'f' };
  // Between two good events come an object that is no event, an event of another run and a message
  // with broken JSON. `CAUGHT_UP` stands before the second good event, which therefore counts as
  // live.
  const text =
    [first, { odd: true }, foreign].map(runEventMessage).join('') +
    'event: run_event\ndata: {\n\n' +
    CAUGHT_UP +
    runEventMessage(second);
  server.answer('GET /runs/{runId}/stream', () => eventStream(text));
  const modes: string[] = [];
  const stop = runDomainEventHub.subscribe({ runId }, ({ deliveryMode }) =>
    modes.push(deliveryMode),
  );
  registry.ensureLocal(PROJECT, runId, { reconnect: true });
  // Returns the stream that is already open, which is why only one request is expected below.
  registry.ensureLocal(PROJECT, runId);

  await vi.waitFor(() => expect(runProjectionStore.getRun(PROJECT, runId)?.lastSequence).toBe(2));
  const store = getProjectEventStore(PROJECT);
  await vi.waitFor(() => expect(store.getSnapshot().chat.nodes).toHaveLength(2));
  expect(modes).toEqual(['reconnect_catch_up', 'live']);
  expect(server.asked).toHaveLength(1);
  // One for each of the three messages that were left out.
  expect(console.warn).toHaveBeenCalledTimes(3);
  stop();
});

test('the journal goes on behind an event that can’t be read', async () => {
  const [first, second, third] = journal(3);
  const text = [first, { ...second, event_id: '' }, third].map(runEventMessage).join('');
  server.answer('GET /runs/{runId}/stream', () => eventStream(text));
  registry.ensureLocal(PROJECT, runId);
  // Event 2 is unreadable, yet reading moves past it to 3. Otherwise a reconnection would ask for
  // it again and again.
  await vi.waitFor(() => expect(lastReadSequence(runId)).toBe(3));
});

test('a run that never appears is given up', async () => {
  vi.useFakeTimers();
  server.answer('GET /runs/{runId}/stream', () => undefined);
  const { promise } = registry.ensureLocal(PROJECT, runId);
  // The first request goes out at once, and five more follow after waits that double from half a
  // second to 8 seconds.
  for (const [index, delay] of [0, 500, 1000, 2000, 4000, 8000].entries()) {
    await vi.advanceTimersByTimeAsync(delay);
    expect(server.asked).toHaveLength(index + 1);
  }
  // No timer is advanced any more, so the stream must give up right after the sixth answer,
  // without another wait.
  await promise;
  expect(registry.has(runId)).toBe(false);
});

test('the runs that are not over are followed', async () => {
  const waiting = `${runId}-waiting`;
  const over = `${runId}-over`;
  const runs = [
    server.listed(runId),
    server.listed(waiting, { status: 'waiting_for_user' }),
    server.listed(over, { status: 'completed' }),
  ];
  server.answer('GET /runs', { runs });
  // The second call comes while the first is under way and shares its work, so the list is
  // requested once.
  await Promise.all([registry.reconcileProject(PROJECT), registry.reconcileProject(PROJECT)]);
  expect([runId, waiting, over].map((id) => registry.has(id))).toEqual([true, true, false]);
  expect(server.requestsTo('GET /runs')).toHaveLength(1);
  registry.disconnectProject(PROJECT);
  expect([runId, waiting].map((id) => registry.has(id))).toEqual([false, false]);
});

test('a long run that is at work is read once, and doesn’t disturb the loading of its history', async () => {
  server.journals.set(runId, journal(1500));
  const store = getProjectEventStore(PROJECT);
  // Keeps a replacement open, as while the history loads, so that the store is tested in the state
  // where many incoming events could overflow it.
  const token = store.beginSnapshotReplacement();
  await registry.reconcileProject(PROJECT);
  await vi.waitFor(() => expect(server.requestsTo('GET /runs/{runId}/stream')).toHaveLength(1));
  // The stream begins behind event 1500, so the earlier events were not requested through it a
  // second time.
  expect(server.requestsTo('GET /runs/{runId}/stream')[0]?.query.after_sequence).toBe('1500');
  expect(runProjectionStore.getRun(PROJECT, runId)?.lastSequence).toBe(1500);
  expect(store.getSnapshot().overflowed).toBe(false);
  if (token) store.cancelSnapshotReplacement(token);
});

test('a run is followed from what was read of it until it is over, ever more slowly', async () => {
  vi.useFakeTimers();
  const events = journalOf(runId, [
    { event_type: 'tool.done' },
    { event_type: 'tool.done' },
    { event_type: 'run.completed' },
  ]);
  // How many events the server has so far. An answer holds those after `after_sequence` up to this
  // number, and then the stream ends.
  let known = 1;
  server.answer('GET /runs/{runId}/stream', ({ query }) =>
    eventStream(
      events.slice(Number(query.after_sequence), known).map(runEventMessage).join('') + CAUGHT_UP,
      { ends: true },
    ),
  );
  const { promise } = registry.ensureLocal(PROJECT, runId);
  const asked = () =>
    server.requestsTo('GET /runs/{runId}/stream').map(({ query }) => Number(query.after_sequence));
  for (const delay of [0, 500, 1000, 2000]) await vi.advanceTimersByTimeAsync(delay);
  // The first answer brings event 1, so the later requests ask for what follows it. They find
  // nothing new, and the wait doubles.
  expect(asked()).toEqual([0, 1, 1, 1]);
  known = 3;
  await vi.advanceTimersByTimeAsync(4000);
  await promise;
  // The fifth request, after 4 seconds, brings events 2 and 3. The latter completes the run, so no
  // sixth follows.
  expect(asked()).toEqual([0, 1, 1, 1, 1]);
  expect(runProjectionStore.getRun(PROJECT, runId)?.status).toBe('completed');
});

test('what was read elsewhere while the stream was lost is missing nowhere', async () => {
  vi.useFakeTimers();
  const events = journal(3);
  // The first stream ends after event 1, and the one that follows stays open.
  let length = 1;
  server.answer('GET /runs/{runId}/stream', ({ query }) =>
    eventStream(events.slice(Number(query.after_sequence), length).map(runEventMessage).join(''), {
      ends: length === 1,
    }),
  );
  registry.ensureLocal(PROJECT, runId);
  await vi.advanceTimersByTimeAsync(100);
  // Another reader keeps events 1 and 2 while the stream waits to reconnect. Event 2 must reach
  // the projection even if the stream goes on behind it.
  for (const event of events.slice(0, 2)) keepEvent(PROJECT, event);
  length = 3;
  await vi.advanceTimersByTimeAsync(500);
  expect(runProjectionStore.getRun(PROJECT, runId)?.lastSequence).toBe(3);
});

test('a run that was cut off goes on here as soon as another tab resumes it', async () => {
  vi.useFakeTimers();
  const events = journalOf(runId, [
    { event_type: 'run.interrupted' },
    { event_type: 'run.attempt_created' },
  ]);
  server.journals.set(runId, events.slice(0, 1));
  // The stream itself never carries an event here, so whatever is read later comes from the
  // server's journal.
  server.answer('GET /runs/{runId}/stream', () => eventStream(CAUGHT_UP, { ends: true }));
  for (const event of events.slice(0, 1)) keepEvent(PROJECT, event);
  await registry.ensureLocal(PROJECT, runId).promise;
  await vi.waitFor(() =>
    expect(getProjectEventStore(PROJECT).getSnapshot().view.runs.has(runId)).toBe(true),
  );
  // As when the chat's own stream was lost, too.
  registry.ensureLocal(PROJECT, runId, { reconnect: true });
  await vi.advanceTimersByTimeAsync(10_000);

  server.journals.set(runId, events);
  // The list now shows news of a run that was cut off, so its waiting stream is dropped and a new
  // one opened.
  await registry.reconcileProject(PROJECT);
  // No time passes: the event must be read at once and not after the old stream's wait.
  await vi.advanceTimersByTimeAsync(0);
  expect(lastReadSequence(runId)).toBe(2);
});

test('a finished run is requested only once more', async () => {
  vi.useFakeTimers();
  const events = journalOf(runId, [{ event_type: 'tool.done' }, { event_type: 'run.completed' }]);
  server.answer('GET /runs/{runId}/stream', ({ query }) =>
    eventStream(
      events.slice(Number(query.after_sequence)).map(runEventMessage).join('') + CAUGHT_UP,
      { ends: true },
    ),
  );
  await registry.ensureLocal(PROJECT, runId).promise;
  await vi.waitFor(() =>
    expect(getProjectEventStore(PROJECT).getSnapshot().view.runs.get(runId)?.lastSequence).toBe(2),
  );
  // As when the chat's own stream breaks while the task waits for the next message.
  registry.ensureLocal(PROJECT, runId, { reconnect: true });
  // Long enough for further attempts to show up, if the reopened stream made them.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.requestsTo('GET /runs/{runId}/stream')).toHaveLength(2);
  expect(registry.has(runId)).toBe(false);
});

test('a gap is announced once, until it is filled', () => {
  const told: unknown[] = [];
  const stop = runDomainEventHub.subscribe({ runId }, ({ eventType, payload }) =>
    told.push(payload.reason ?? eventType),
  );
  const listener = vi.fn();
  const unsubscribe = runProjectionStore.subscribeProject(PROJECT, listener);
  const ingress = new RunEventIngress(PROJECT, runId);
  const events = journal(4);
  // The indexes stand for sequences 1, 1, 3, 3, 2, 4. The second 1 is a duplicate, and the second
  // 3 meets a gap that was already announced. 2 fills that gap, but 3 was not taken over, so 4
  // opens a new one from 3 to 4.
  for (const index of [0, 0, 2, 2, 1, 3]) ingress.ingest(normalizeRunEvent(events[index]));
  expect(told).toEqual([
    'tool.done',
    `run_sequence_gap:${runId}:2:3`,
    'tool.done',
    `run_sequence_gap:${runId}:3:4`,
  ]);
  // Once for each entry in `told`; the two repeated events notify nobody.
  expect(listener).toHaveBeenCalledTimes(4);
  stop();
  unsubscribe();
});

test('a caller that stops waiting for the runs leaves the others their answer', async () => {
  const signals: (AbortSignal | null | undefined)[] = [];
  let reply = (_: Response) => {};
  vi.stubGlobal('fetch', (address: string, { signal }: RequestInit) => {
    // What earlier tests have begun may still ask for something.
    if (String(address).includes('project_id=other')) signals.push(signal);
    // Stays open until the test replies or the signal aborts, as a real request would.
    return new Promise<Response>((resolve, reject) => {
      reply = resolve;
      signal?.addEventListener('abort', () => reject(signal.reason));
    });
  });
  const [first, second] = [new AbortController(), new AbortController()];
  const one = fetchProjectRuns('other', first.signal);
  const other = fetchProjectRuns('other', second.signal);
  first.abort();
  await expect(one).rejects.toThrow('aborted');
  // Both callers share one request, and it survives the first one's abort.
  await vi.waitFor(() => expect(signals).toHaveLength(1));
  reply(Response.json({ runs: [] }));
  expect(await other).toEqual({ runs: [] });

  // The earlier request has been answered, so this caller starts a second one. It waits alone, and
  // its abort therefore ends the request itself.
  const third = new AbortController();
  const last = fetchProjectRuns('other', third.signal);
  await vi.waitFor(() => expect(signals).toHaveLength(2));
  third.abort();
  await expect(last).rejects.toThrow('aborted');
  expect(signals[1]?.aborted).toBe(true);
});
