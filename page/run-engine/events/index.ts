export type { NoticeSeverity, RunEventCategory, RunOrigin, RunStatus } from './event-types.ts';
export { isUnfinishedRun } from './event-types.ts';
export { ingestRunEvent } from './ingest-run-event.ts';
export type { InteractionProjection } from './interactions/projection.ts';
export type { InteractionRecord } from './interactions/record.ts';
export {
  disposeProjectEventStore,
  getProjectEventStore,
  type ProjectEventSnapshot,
  type ProjectEventStore,
  resetProjectEventStore,
} from './project-event-store.ts';
export { reduceRunEvents } from './reduce-run-events.ts';
export { rehydrateRunView } from './rehydrate-run-view.ts';
export { type CanonicalRunEvent, normalizeLocalRunEvent, normalizeRunEvent } from './run-event.ts';
export { runDomainEventHub } from './run-event-hub.ts';
export { runEventIngressRegistry } from './run-event-streams.ts';
export { fetchProjectRuns, fetchUnfinishedRuns } from './run-list.ts';
export { runProjectionStore } from './run-projection-store.ts';
export {
  completeGapResync,
  type LegacyStepEntry,
  type ProjectedArtifact,
  type ProjectRunSnapshot,
  type RunSummary,
  type RunView,
} from './run-view.ts';
export { runDurationMs, taskElapsedMs } from './task-time.ts';
export type * from './timeline/node.ts';
export type { TimelineProjection } from './timeline/projection.ts';
