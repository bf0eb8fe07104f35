// Turns what the chat's tasks and the journals tell of a session's runs into what the views draw.

export { agentName, resolveSubagentIdentity, shownAgentName } from './agent-names.ts';
export { fileDisplayPath, normalizeRelativePath, runFileKey } from './files/file-paths.ts';
export { resolveOpenableArtifact, runArtifactFiles, toForeignFile } from './files/run-artifacts.ts';
export {
  type Narrative,
  type NarrativeEntry,
  type NarrativeGroup,
  readNarrative,
} from './narrative/item-groups.ts';
export type { NarrativeItem, SubagentItem, TimelineSegment } from './narrative/narrative-item.ts';
export type { TimelineCall } from './narrative/timeline-call.ts';
export {
  isActiveRunStatus,
  isFailureStatus,
  isInProgressStatus,
  isTerminalRunStatus,
} from './run-status.ts';
export { findOpenableFiles } from './session-panel/files.ts';
export { buildSessionPanelModel, type SessionPanelModel } from './session-panel/panel-model.ts';
export {
  countCurrent,
  type SessionAgent,
  type SessionContextItem,
  type SessionEnvironment,
  type SessionFileItem,
  type SessionItem,
  type SessionProgressItem,
  type SessionResource,
  splitByScope,
} from './session-panel/session-items.ts';
export type { RunScope } from './session-panel/session-runs.ts';
export type { ActionKind } from './timeline/action-kind.ts';
export { limitTimelineNodes, TIMELINE_NODE_WINDOW } from './timeline/node-window.ts';
export { TimelineReader } from './timeline/timeline-reader.ts';
export { findOpenPlan, hasProgress, type TimelineRun } from './timeline/timeline-run.ts';
export { invocationTitle, type ToolInvocation } from './timeline/tool-invocation.ts';
export type { TraceRow } from './timeline/trace-rows.ts';
export {
  findOpenCard,
  hasOwnCard,
  isAnsweringOver,
  readHumanInput,
} from './work-log/human-inputs.ts';
export type {
  HumanInputItem,
  MessageItem,
  RepeatedToolItem,
  ToolItem,
  WorkLogBlock,
  WorkLogItem,
} from './work-log/log-records.ts';
export {
  getSingleAgentActiveLine,
  getTaskRunOutcome,
  workLogParts,
} from './work-log/run-state.ts';
export {
  buildAgentWorkLog,
  foldRepeatedToolCalls,
  summarizeAgentGroup,
  summarizeWorkLogBlock,
} from './work-log/work-log.ts';
