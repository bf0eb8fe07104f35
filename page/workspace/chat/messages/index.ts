export { AnimatedTokenCount } from './cards/animated-token-count.tsx';
export { AssistantMessageCard } from './cards/assistant-message-card.tsx';
export { CompactMarkdown } from './cards/compact-markdown.tsx';
export { formatElapsed } from './cards/figures.ts';
export { PreparingTasksIndicator } from './cards/preparing-tasks-indicator.tsx';
export { RequestResponseDetails } from './cards/request-response-details.tsx';
export { ShinyText } from './cards/shiny-text.tsx';
export { UserContentText } from './cards/user-content-text.tsx';
export { UserQueryBubble } from './cards/user-query-bubble.tsx';
export {
  isInteractionReadOnly,
  isInteractionStillPending,
  submitInteractionDecision,
} from './interactions/decisions.ts';
export { HumanInteractionCard } from './interactions/human-interaction-card.tsx';
export { animateScrollTo } from './list/animate-scroll.ts';
export { ChatMessageList } from './list/chat-message-list.tsx';
export { isWritingPlan } from './planner/plan-state.ts';
export { PLAN_TASK_OVERLAY_ROOT_ID, SubtaskPlanner } from './planner/subtask-planner.tsx';
export { RunFilesCard } from './run-files/run-files-card.tsx';
export { RunFilesGroup } from './run-files/run-files-group.tsx';
export { TaskStateFilter } from './task-list/task-state-filter.tsx';
