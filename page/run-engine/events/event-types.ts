import type { RunStatus as ListedRunStatus, RunEvent, StepName } from '#api/run-stream.ts';

/** Where a run stands. */
export type RunStatus = ListedRunStatus | 'cancelling';

/** Where a run came from: this computer, the cloud's backup or another device. */
export type RunOrigin = RunEvent['origin'];

export const RUN_STATUSES: readonly RunStatus[] = [
  'pending',
  'running',
  'waiting_for_user',
  'cancelling',
  'completed',
  'failed',
  'cancelled',
  'interrupted',
];

/** A run with any other status goes on only if it is resumed. */
export const UNFINISHED_RUN_STATUSES = [
  'pending',
  'running',
  'waiting_for_user',
] as const satisfies RunStatus[];

const RUN_ORIGINS: readonly unknown[] = ['local', 'cloud_restore', 'remote'] satisfies RunOrigin[];

export function isUnfinishedRun(status: unknown): boolean {
  return UNFINISHED_RUN_STATUSES.some((unfinished) => unfinished === status);
}

export function isRunOrigin(value: unknown): value is RunOrigin {
  return RUN_ORIGINS.includes(value);
}

/** The status that a run has after each of these events. */
export const RUN_LIFECYCLE_STATUS_MAP: ReadonlyMap<string, RunStatus> = new Map([
  ['run.attempt_created', 'pending'],
  ['run.attempt_started', 'running'],
  ['run.cancel_requested', 'cancelling'],
  ['run.completed', 'completed'],
  ['run.failed', 'failed'],
  ['run.deadline_reached', 'failed'],
  ['run.cancelled', 'cancelled'],
  ['run.interrupted', 'interrupted'],
  ['runtime.interrupted', 'interrupted'],
]);

/** After an answer the run counts as interrupted, unless the event says that the attempt continues. */
export const RUN_EVENT_STATUS_MAP: ReadonlyMap<string, RunStatus> = new Map([
  ...RUN_LIFECYCLE_STATUS_MAP,
  ['interaction.requested', 'waiting_for_user'],
  ['interaction.resolved', 'interrupted'],
  ['interaction.expired', 'interrupted'],
  ['approval.requested', 'waiting_for_user'],
  ['approval.decided', 'interrupted'],
  ['approval.expired_rejected', 'interrupted'],
  ['approval.cancelled', 'interrupted'],
  ['approval.canceled', 'interrupted'],
]);

type InteractionStatus = 'requested' | 'resolved' | 'expired' | 'cancelled';

/** What becomes of a question or request for approval with each of these events. */
export const INTERACTION_STATUS_MAP: ReadonlyMap<string, InteractionStatus> = new Map([
  ['interaction.requested', 'requested'],
  ['approval.requested', 'requested'],
  ['interaction.resolved', 'resolved'],
  ['approval.decided', 'resolved'],
  ['interaction.expired', 'expired'],
  ['approval.expired', 'expired'],
  ['approval.expired_rejected', 'expired'],
  ['interaction.cancelled', 'cancelled'],
  ['interaction.canceled', 'cancelled'],
  ['approval.cancelled', 'cancelled'],
  ['approval.canceled', 'cancelled'],
]);

const RECEIPT_EVENT_TYPES = new Set([
  'run.environment_resolved',
  'run.timeout_policy_configured',
  'run.attempt_environment_bound',
  'run.forked',
  'approval.expiry_observed',
  'artifact.manifest.finalized',
  'artifact.uploaded',
  'workspace.writer.released',
  'workspace.writer.interrupted',
]);

const RECEIPT_EVENT_PREFIXES = [
  'permission.action.',
  'admission.',
  'execution.',
  'model.invocation.',
];

/** Receipts are kept for the record and never shown. */
export function isReceipt(eventType: string): boolean {
  return (
    RECEIPT_EVENT_TYPES.has(eventType) ||
    RECEIPT_EVENT_PREFIXES.some((prefix) => eventType.startsWith(prefix))
  );
}

/** Chat steps that only carry names, counts or lists of files, and aren't shown. */
export const HIDDEN_LEGACY_STEPS: ReadonlySet<string> = new Set<StepName>([
  'artifact_manifest',
  'artifact_uploaded',
  'project_metadata',
  'request_usage',
  'sync',
]);

export type NoticeSeverity = 'info' | 'success' | 'warning' | 'error';

export type RunEventCategory =
  | 'artifact'
  | 'approval'
  | 'interaction'
  | 'tool'
  | 'runtime'
  | 'workspace'
  | 'sync'
  | 'memory'
  | 'lifecycle'
  | 'other';

/** The first matching prefix wins. */
const CATEGORY_PREFIXES: [string, RunEventCategory][] = [
  ['artifact.', 'artifact'],
  ['approval.', 'approval'],
  ['interaction.', 'interaction'],
  ['tool.', 'tool'],
  ['runtime.', 'runtime'],
  ['workspace.', 'workspace'],
  ['sync.', 'sync'],
  ['run.sync.', 'sync'],
  ['memory.', 'memory'],
  ['run.', 'lifecycle'],
  ['attempt.', 'lifecycle'],
];

export function runEventCategory(eventType: string): RunEventCategory {
  return CATEGORY_PREFIXES.find(([prefix]) => eventType.startsWith(prefix))?.[1] ?? 'other';
}

/** Whether the event only carries a step of the chat, which the backend journals beside its own events. */
export function isChatStep({ eventType }: { eventType: string }): boolean {
  return eventType.startsWith('legacy.');
}

/** The last word usually tells how far something has come: "completed" in "step.completed". */
export function lastWordOf(eventType: string): string {
  return eventType.slice(eventType.lastIndexOf('.') + 1);
}
