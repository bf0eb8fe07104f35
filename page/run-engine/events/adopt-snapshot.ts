import { isRunOrigin, RUN_STATUSES } from './event-types.ts';
import {
  IN_STEP,
  type ProjectRunSnapshot,
  type RunSummary,
  type SnapshotRunRecord,
} from './run-view.ts';
import type { RunViewDraft } from './run-view-draft.ts';

/** Adds the server's information about runs whose events have been applied. Now the view is live. */
export function adoptSnapshot(draft: RunViewDraft, snapshot: ProjectRunSnapshot): void {
  for (const record of snapshot.runs) {
    draft.setRun(summaryOf(record, draft.run(record.run_id)));
  }
  draft.change({
    mode: 'live',
    currentCursor: snapshot.current_cursor,
    eventsTruncated: snapshot.events_truncated,
    ...IN_STEP,
  });
}

function summaryOf(record: SnapshotRunRecord, run: RunSummary | undefined): RunSummary {
  const { run_id, status, updated_at, origin, resume_blocked_reason } = record;
  const listed = RUN_STATUSES.find((known) => known === status) ?? 'unknown';
  const version = record.run_version ?? record.version ?? -1;
  const knowsMore = run !== undefined && run.runVersion >= version;
  return {
    runId: run_id,
    status: knowsMore ? run.status : listed,
    updatedAt: knowsMore ? run.updatedAt : updated_at,
    lastSequence: Math.max(run?.lastSequence ?? 0, record.expected_next_run_sequence - 1),
    runVersion: Math.max(run?.runVersion ?? 0, version),
    // Null means that the server knows of no origin; undefined, that it doesn't say.
    origin: origin === undefined ? (run?.origin ?? null) : isRunOrigin(origin) ? origin : null,
    resumeBlockedReason: resume_blocked_reason ?? run?.resumeBlockedReason ?? null,
  };
}
