export { type ApprovalScope, approvalScopesOf } from './approval-scopes.ts';
export { splitApproval } from './approval-text.ts';
export type { ChatStore, ListedTask } from './chat-state.ts';
export { connectRuns } from './neighbours.ts';
export { isForWantOfModel, isForWantOfSettings } from './start/choose-model.ts';
export { sessionsThatBegin } from './start/start-task.ts';
export { answerPieceOf, stepOfEvent } from './stream/journal-steps.ts';
export { keepPlanDraft } from './task/plan-confirmation.ts';
export { hasEnded } from './task/subtasks.ts';
export { getTaskElapsedMs, splitSummary } from './task/task.ts';
export { hasUnconfirmedPlan, isFailure } from './task/task-phase.ts';
export type {
  AgentLogEntry,
  AgentWebview,
  BrowserSnapshot,
  ChatAttachment,
  ChatMessage,
  ChatTask,
  DurableRunStatus,
  InteractionRequest,
  Subtask,
  SubtaskStatus,
  TaskAgent,
  TaskFileEntry,
  ToolkitEntry,
} from './task/task-types.ts';
export {
  formatToolTitle,
  isAskHumanTool,
  isPreparation,
  isSearch,
  normalizeToolToken,
  toolActionLabel,
  toolkitLabel,
} from './tool-names.ts';
export { agentDisplayName, LEADER, SINGLE_AGENT_NAME } from './transcript/folds/agent-names.ts';
export { HIDDEN_AGENTS } from './transcript/folds/agents.ts';
export { findPlan } from './transcript/folds/plan.ts';
export { optionsOf } from './transcript/folds/questions.ts';
export { shownAnswer } from './transcript/folds/results.ts';
export { toDisplayText } from './transcript/folds/step-text.ts';
export type { TaskRecord } from './transcript/task-record.ts';
export {
  changeTaskRecord,
  getTaskRecord,
  isTaskDeleted,
  loadTaskRecords,
  onTaskKept,
} from './transcript/task-records.ts';
export { Transcript } from './transcript/transcript.ts';
