/*
 * Random runs are turned into journals and sent to a store over random connections that lose,
 * delay and repeat events, then compared with a store that got the same journals in order. A
 * `Session` holds the store together with its journals: `take` queues an event, and `recover`
 * flushes and, if the store reports that something is missing, replaces its content by a snapshot
 * cut from the journals. What both sessions give from `shown` must be equal in the end.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import type { RunEvent } from '#api/run-stream.ts';
import { type Happening, journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { KNOWN_INPUTS } from '#page/testing/known-inputs.ts';
import { ProjectEventStore } from './project-event-store.ts';
import { normalizeLocalRunEvent } from './run-event.ts';

/** What an agent does between the beginning and the end of a run, some of it the same every time. */
const work = fc.oneof(
  fc.nat(3).map((call): Happening[] => {
    // The message is one of four, `page 0` to `page 3`, so a run can contain several calls that
    // are alike in everything they show.
    const tool = { toolkit_name: 'Search', method_name: 'google', process_task_id: 's1' };
    return [
      mirrored('activate_toolkit', { ...tool, message: `page ${call}` }),
      mirrored('deactivate_toolkit', { ...tool, message: 'Ten results' }),
    ];
  }),
  fc.uuid().chain((id) =>
    fc
      .constantFrom<Happening[][]>(
        [
          {
            event_type: 'interaction.resolved',
            payload: { interaction_id: id, continued_attempt: true },
          },
        ],
        [{ event_type: 'interaction.expired', payload: { interaction_id: id } }],
        [],
      )
      .map((ending): Happening[] => [
        {
          event_type: 'interaction.requested',
          legacy_step: 'ask',
          payload: { interaction_id: id, question: 'Which?', agent: 'a' },
        },
        ...ending,
      ]),
  ),
  fc.constantFrom<Happening[]>(
    [mirrored('notice', { notice: 'Thinking', process_task_id: 's1' })],
    [{ event_type: 'message.delta', payload: { message_id: 'm', delta: 'Do' } }],
    [{ event_type: 'model.invocation.started' }],
    [
      {
        event_type: 'artifact.manifest.finalized',
        payload: { artifacts: [{ relativePath: 'a.md' }] },
      },
    ],
  ),
);

/**
 * Without the two last events the journal simply stops after the work, as for a run that isn't
 * over.
 */
const run = fc
  .record({ work: fc.array(work, { maxLength: 12 }), isOver: fc.boolean() })
  .map(({ work, isOver }): Happening[] => [
    { event_type: 'run.attempt_created' },
    { event_type: 'run.attempt_started' },
    mirrored('confirmed', { question: 'Compare three apps' }),
    ...work.flat(),
    ...(isOver ? [mirrored('end', { message: 'Done' }), { event_type: 'run.completed' }] : []),
  ]);

/** One connection of a run's stream: where it begins, what it loses, and what comes late. */
const connection = fc.record({
  run: fc.nat(2),
  from: fc.double({ min: 0, max: 1, noNaN: true }),
  length: fc.nat(20),
  lost: fc.option(fc.nat(20)),
  late: fc.option(fc.nat(20)),
  isFlushed: fc.boolean(),
  /** How much of each journal a recovery finds. */
  written: fc.double({ min: 0, max: 1, noNaN: true }),
});

test('whatever happens on the way, a session shows every run once and whole', async () => {
  await fc.assert(
    fc.asyncProperty(
      fc.array(run, { minLength: 1, maxLength: 3 }),
      fc.array(connection, { maxLength: 12 }),
      async (runs, connections) => {
        const journals = runs.map((happenings, index) => journalOf(`run${index}`, happenings));
        const undisturbed = new Session(journals);
        for (const event of journals.flat()) undisturbed.take(event);
        undisturbed.flush();

        const session = new Session(journals);
        for (const { run, from, length, lost, late, isFlushed, written } of connections) {
          // `run` is 0 to 2, but there may be fewer journals: with two of them, 2 picks the first
          // again.
          const journal = journals[run % journals.length] ?? [];
          const start = Math.floor(from * journal.length);
          // `lost` counts within this slice. Null, or an index behind its end, loses nothing.
          const sent = journal.slice(start, start + length).filter((_, index) => index !== lost);
          // `splice` takes the event out of `sent`, and it arrives after the rest: of 3, 4, 5 with
          // `late` 0 the store gets 4, 5, 3.
          const delayed = late === null ? [] : sent.splice(late, 1);
          for (const event of [...sent, ...delayed]) session.take(event);
          // Otherwise the events of the next connection may join those still queued.
          if (isFlushed) await session.recover(written);
        }
        // Brings whatever was lost, and repeats everything that had arrived, which must not show
        // twice.
        for (const event of journals.flat()) session.take(event);
        await session.recover();

        expect(session.shown()).toEqual(undisturbed.shown());
        // `shown` leaves the ids out, so the comparison above can't tell whether two nodes share
        // one.
        const ids = session.store.getSnapshot().chat.nodes.map(({ id }) => id);
        expect(new Set(ids).size).toBe(ids.length);
      },
    ),
    { ...KNOWN_INPUTS, numRuns: 300 },
  );
});

/** A project's store, and the journals from which it recovers. */
class Session {
  readonly store = new ProjectEventStore(PROJECT);

  constructor(private readonly journals: RunEvent[][]) {}

  take(event: RunEvent): void {
    this.store.enqueue(normalizeLocalRunEvent(event, PROJECT));
  }

  flush(): void {
    // One flush may not finish the work, so it is repeated until the snapshot stays the same
    // object.
    for (let last: unknown; last !== this.store.getSnapshot(); ) {
      last = this.store.getSnapshot();
      this.store.flushNow();
    }
  }

  /** As the page does when it notices that something is missing. */
  async recover(written = 1): Promise<void> {
    this.flush();
    // Read only after the flush, because queued events can be what reveals a gap.
    if (!this.store.getSnapshot().view.needsResync) return;
    const token = this.store.beginSnapshotReplacement();
    if (!token) throw new Error('Busy');
    // `slice` cuts fractions off: of 7 events, 0.5 gives 3.5 and thus the first 3. As `runs` is
    // empty, the runs' state has to come from events.
    await this.store.commitSnapshotReplacement(token, {
      project_id: PROJECT,
      current_cursor: 0,
      runs: [],
      recent_events: this.journals.flatMap((all) => all.slice(0, all.length * written)),
      events_truncated: false,
    });
    this.flush();
  }

  /**
   * Sorted, because the order in which runs and nodes arrived may differ between the sessions.
   */
  shown() {
    const { view, chat } = this.store.getSnapshot();
    return {
      runs: [...view.runs.values()]
        .map(({ runId, status, lastSequence }) => [runId, status, lastSequence].join())
        .sort(),
      files: [...view.artifactsByRun].sort(),
      nodes: chat.nodes.map(withoutItsEvent).sort(),
    };
  }
}

/** Both streams show the same; only who told it first differs. */
function withoutItsEvent(node: ReturnType<ProjectEventStore['getSnapshot']>['chat']['nodes'][0]) {
  const { id, eventId, createdAt, runSequence, eventType, ...shown } = node;
  return JSON.stringify(shown, Object.keys(shown).sort());
}
