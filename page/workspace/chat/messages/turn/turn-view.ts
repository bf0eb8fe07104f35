import type { ChatMessage, ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import type { QueryGroup } from '../list/query-groups.ts';
import { isWritingPlan } from '../planner/plan-state.ts';
import { getTaskRunOutcome } from '../work-log/run-state.ts';

/**
 * What a turn shows of its task. Every value is a plain one or the task's own, so that a turn is
 * drawn again only when it would look different.
 */
export interface TurnView {
  /** Under the user's message: the plan in the making, or the subtasks of the confirmed one. */
  area?: 'planner' | 'tasks';
  hasPlannerAtEnd: boolean;
  /** Whether the turn is the one to show for its task. */
  hasTaskCard: boolean;
  hasWorkLog: boolean;
  isPreparing: boolean;
  lacksAnswer: boolean;
  hasThinkingNotes: boolean;
  /** The message that is typed out. */
  typedMessageId?: string;
  scanStatus?: string;
  isFileListCut: boolean;
  /** Questions of a recorded run that still goes on are answered in the chat. */
  canAnswer: boolean;
  answeredInteractionIds: string[];
}

export function viewTurn(task: ChatTask, groups: QueryGroup[], group: QueryGroup): TurnView {
  const { status, streamingDecomposeText: planText } = task;
  const isSingle = isSingleAgentTask(task);
  const plans = task.messages.filter(({ step }) => step === 'to_sub_tasks');
  const isPlanning =
    !isSingle &&
    !task.hasWaitConfirm &&
    (isWritingPlan(task) || planText !== '' || plans.some(({ isConfirm }) => !isConfirm));

  const isLatest = groups.findLast(({ userMessage }) => userMessage) === group;
  const isOpen = !group.taskMessage && isLatest && status !== 'finished';
  const waitsForPlan = isOpen && task.isPending && planText === '' && plans.length === 0;
  const isOwnerOnly = group.ownsRunWorkLog && !isPlanning;
  const hasCardTask = Boolean(group.taskMessage) || (isOpen && isPlanning) || isOwnerOnly;

  const hasPlannerAtEnd =
    hasCardTask && !isSingle && isWritingPlan(task) && isOpen && !waitsForPlan;
  const hasTaskCard = hasCardTask && !hasPlannerAtEnd;
  const hasArea = hasTaskCard && !(isOwnerOnly && isSingle) && !waitsForPlan;
  const isConfirmed = plans.some(({ isConfirm }) => isConfirm);
  const isPlannerInArea = !isConfirmed && (isOpen || Boolean(group.taskMessage));

  return {
    area: hasArea
      ? (isConfirmed && 'tasks') || (isPlannerInArea && 'planner') || undefined
      : undefined,
    hasPlannerAtEnd,
    hasTaskCard,
    hasWorkLog: hasTaskCard && group.ownsRunWorkLog,
    isPreparing:
      status === 'pending' &&
      (waitsForPlan || (hasArea && isConfirmed) || (isOwnerOnly && isSingle)),
    lacksAnswer:
      hasCardTask &&
      status === 'finished' &&
      getTaskRunOutcome(task) !== undefined &&
      !group.otherMessages.some(saysSomething),
    hasThinkingNotes: hasCardTask && !task.isTakeControl && task.cotList.length > 0,
    typedMessageId: hasCardTask ? typedMessageIdOf(task) : undefined,
    scanStatus: hasCardTask ? task.artifactManifestScanStatus : undefined,
    isFileListCut: hasCardTask && task.artifactManifestTruncated === true,
    canAnswer: task.type === 'replay' && !hasRunEnded(task.durableRunStatus),
    answeredInteractionIds: task.resolvedInteractionIds,
  };
}

function isSingleAgentTask({
  sessionMode,
  taskAssigning,
}: Pick<ChatTask, 'sessionMode' | 'taskAssigning'>): boolean {
  if (sessionMode) return sessionMode === 'single-agent';
  return taskAssigning.some(({ type }) => type === 'single_agent');
}

/** An interrupted run may go on, and its question with it. */
function hasRunEnded(status: ChatTask['durableRunStatus']): boolean {
  return ['completed', 'failed', 'cancelled', 'stopped'].includes(status ?? '');
}

function saysSomething({ step, content }: ChatMessage): boolean {
  return step !== 'ask' && content.trim() !== '';
}

/** The newest message of a task at work, unless a playback shows everything at once. */
function typedMessageIdOf({ status, type, delayTime, messages }: ChatTask): string | undefined {
  if (status !== 'running' || (type === 'replay' && delayTime === 0)) return undefined;
  const last = messages.at(-1);
  return last?.role === 'agent' ? last.id : undefined;
}
