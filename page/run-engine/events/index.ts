export { isUnfinishedRun } from './event-types.ts';
export { runEventIngressRegistry } from './follow-active-runs.ts';
export {
  disposeProjectEventStore,
  getProjectEventStore,
  type ProjectEventSnapshot,
} from './project-event-store.ts';
export { fetchProjectRuns, fetchUnfinishedRuns } from './run-list.ts';
export { runProjectionStore } from './run-projection-store.ts';
export type { RunSummary } from './run-view.ts';
export type { ArtifactNode } from './timeline/node.ts';
