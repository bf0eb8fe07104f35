export { isChatStep, isUnfinishedRun, type RunStatus } from './event-types.ts';
export { runEventIngressRegistry } from './follow-active-runs.ts';
export {
  disposeProjectEventStore,
  getProjectEventStore,
  type ProjectEventSnapshot,
} from './project-event-store.ts';
export { stepTimestampMs } from './run-event.ts';
export { fetchProjectRuns, fetchUnfinishedRuns } from './run-list.ts';
export { runProjectionStore } from './run-projection-store.ts';
export type { RunSummary, RunView } from './run-view.ts';
export type {
  ActivityNode,
  ActivityStatus,
  ArtifactNode,
  InteractionNode,
  InteractionNodeStatus,
  MessageNode,
  NoticeNode,
  PlanNode,
  PlanTaskStatus,
  RunStatusNode,
  StepNode,
  TimelineNode,
} from './timeline/node.ts';
export { humanizeEventName } from './timeline/text.ts';
