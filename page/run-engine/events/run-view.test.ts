/*
 * Checks how events folded into a RunViewDraft change the view it publishes: run status, gaps in
 * sequence or cursor, events from elsewhere, files and adopted run lists. Events pass through
 * toCanonicalEvent before the draft applies them, and publish returns the view. Tests that publish
 * twice or finish a resync keep the draft from begin, while simpler ones use fold for a single
 * pass. The four shared events have run sequences 1 to 4, so leaving one out makes a gap.
 */
import { expect, test } from 'vitest';
import type { RunEvent } from '#api/run-stream.ts';
import { type Happening, journalOf, mirrored, PROJECT } from '#page/testing/journal.ts';
import { toCanonicalEvent } from './run-event.ts';
import type { RunViewMode } from './run-view.ts';
import { RunViewDraft } from './run-view-draft.ts';

function begin(mode: RunViewMode = 'live') {
  const draft = new RunViewDraft(PROJECT, mode);
  // Takes a single parameter, so forEach and map can call it directly and the index they add is
  // ignored. The draft's verdict on the event is passed back.
  return { draft, apply: (event: unknown) => draft.apply(toCanonicalEvent(event)) };
}

function fold(events: readonly unknown[], mode?: RunViewMode) {
  // An undefined mode makes begin fall back to 'live', so gaps count unless a test asks for
  // 'rehydrate'.
  const { draft, apply } = begin(mode);
  events.forEach(apply);
  return draft.publish();
}

const statusAfter = (...happenings: Happening[]) =>
  fold(journalOf('r', happenings)).runs.get('r')?.status;

// A resolved interaction alone leaves the run interrupted; it runs on only with continued_attempt.
// Completion stays in place when a message or notice follows.
test.each<[string, Happening[]]>([
  ['running', [{ event_type: 'run.attempt_started' }]],
  ['waiting_for_user', [{ event_type: 'interaction.requested' }]],
  [
    'interrupted',
    [{ event_type: 'interaction.requested' }, { event_type: 'interaction.resolved' }],
  ],
  [
    'running',
    [
      { event_type: 'interaction.requested' },
      { event_type: 'interaction.resolved', payload: { continued_attempt: true } },
    ],
  ],
  ['running', [{ event_type: 'run.interrupted' }, { event_type: 'run.attempt_started' }]],
  ['completed', [mirrored('end', {}), { event_type: 'message.created' }]],
  ['completed', [{ event_type: 'run.completed' }, mirrored('notice', { notice: 'n' })]],
])('a run is %s after %o', (status, happenings) => {
  expect(statusAfter(...happenings)).toBe(status);
});

const [first, second, third, fourth] = journalOf(
  'r',
  Array(4).fill({ event_type: 'tool.completed' }),
) as [RunEvent, RunEvent, RunEvent, RunEvent];

test('a missing event is noticed, and filled in later', () => {
  const { draft, apply } = begin();
  // The fourth event is refused because sequence 3 was expected, so lastSequence stays at 2.
  expect([first, second, fourth].map(apply)).toEqual(['applied', 'applied', 'out-of-step']);
  const gap = draft.publish();
  expect(gap).toMatchObject({ needsResync: true, resyncReason: 'run_sequence_gap:r:3:4' });
  expect(gap.runs.get('r')?.lastSequence).toBe(2);

  // The fourth event has to be applied again, since it left no trace the first time.
  [third, fourth].forEach(apply);
  expect(draft.run('r')?.lastSequence).toBe(4);
  expect(draft.completeGapResync()).toBe(true);
  expect(draft.publish().needsResync).toBe(false);
});

test('a history may begin anywhere, a live run may not', () => {
  expect(fold([third]).resyncReason).toBe('run_sequence_gap:r:1:3');
  expect(fold([third], 'rehydrate').runs.get('r')?.lastSequence).toBe(3);
  // A live view starting at cursor 0 expects 1 next, so 5 is a gap; a rehydrated view takes 5 as
  // its position.
  const relayed = { ...first, cloud_cursor: 5 };
  expect(fold([relayed]).resyncReason).toBe('cloud_cursor_gap:1:5');
  expect(fold([relayed], 'rehydrate').currentCursor).toBe(5);
});

test('events of other places change nothing but ask for help', () => {
  const foreign = { ...second, event_id: 'f', project_id: 'other' };
  const remote = { ...second, event_id: 'g', origin: 'remote' };
  expect(fold([first, foreign]).resyncReason).toBe('project_scope_mismatch:other');
  const { draft, apply } = begin();
  [first, remote].forEach(apply);
  expect(draft.publish().resyncReason).toBe('run_origin_conflict:r:local:remote');
  // Unlike a sequence gap, a conflict of origins can't be settled by completing the resync.
  expect(draft.completeGapResync()).toBe(false);
});

test('what changes nothing leaves the same view', () => {
  const { draft, apply } = begin();
  [first, second].forEach(apply);
  const view = draft.publish();
  [second, first].forEach(apply);
  // toBe compares identity: known events, even in reverse order, must not cause a new view object.
  expect(draft.publish()).toBe(view);
});

test('a run has the files of its last manifest, and where they were uploaded', () => {
  const manifest = (...artifacts: object[]): Happening => ({
    event_type: 'artifact.manifest.finalized',
    payload: { artifacts },
  });
  const report = { relativePath: 'out/report.md', changeType: 'generated' };
  const view = fold(
    journalOf('r', [
      manifest(report, { size: 3 }),
      {
        event_type: 'artifact.uploaded',
        payload: { artifact_id: 'r:out/report.md', asset_ref: { key: 'files/31' } },
      },
      manifest({ ...report, size: 12 }),
    ]),
  );
  // The last manifest replaces the first, hence one file of size 12, but the upload reported
  // between them is kept.
  expect(view.artifactsByRun.get('r')).toMatchObject([
    { artifactId: 'r:out/report.md', name: 'report.md', size: 12, assetRef: { key: 'files/31' } },
  ]);
});

test.each([
  [3, 'running'],
  [4, 'failed'],
])('of a run at version 3, a list at version %i says that it is %s', (version, status) => {
  const snapshot = {
    project_id: PROJECT,
    current_cursor: 0,
    runs: [
      {
        run_id: 'r',
        status: 'failed',
        run_version: version,
        expected_next_run_sequence: 9,
        updated_at: third.created_at.toString(),
      },
    ],
    recent_events: [],
    events_truncated: true,
  };
  const { draft, apply } = begin('rehydrate');
  [first, second, third].forEach(apply);
  draft.adopt(snapshot);
  // Version 3 doesn't beat the known version, so the status stays; version 4 does. In both cases
  // the expected next sequence 9 moves lastSequence to 8.
  expect(draft.run('r')).toMatchObject({ status, lastSequence: 8 });
});
