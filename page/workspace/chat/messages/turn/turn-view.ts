import type { ChatMessage, ChatTask } from '#page/run-engine/chat/index.ts';
import { resolveSessionMode } from '#page/run-engine/control/index.ts';
import { getTaskRunOutcome } from '../../../run-reader/index.ts';
import type { QueryGroup } from '../list/query-groups.ts';
import { isWritingPlan } from '../planner/plan-state.ts';

/**
 * What a turn shows of its task. Only contains primitives and the task's own objects, so that a
 * turn is only re-rendered when it would look different.
 */
export interface TurnView {
  /** Below the user's message: the plan being written, or the subtasks of the confirmed one. */
  area?: 'planner' | 'tasks';
  hasPlannerAtEnd: boolean;
  /** Whether this turn represents its task when another screen links to it. */
  hasTaskCard: boolean;
  hasWorkLog: boolean;
  isPreparing: boolean;
  isAnswerMissing: boolean;
  thinkingNotes?: string[];
  /** The answer that is being written. */
  draft?: ChatMessage;
  /** The message that is being typed out. */
  typedMessageId?: string;
  deletedFileCount?: number;
  scanStatus?: string;
  isFileListTruncated: boolean;
}

export function viewTurn(task: ChatTask, groups: QueryGroup[], group: QueryGroup): TurnView {
  const { status, streamingDecomposeText: planText } = task;
  const isSingle = resolveSessionMode(task) === 'single-agent';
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

  const draft = group === groups.at(-1) ? task.answerDraft : undefined;
  return {
    area: hasArea
      ? (isConfirmed && 'tasks') || (isPlannerInArea && 'planner') || undefined
      : undefined,
    hasPlannerAtEnd,
    hasTaskCard,
    hasWorkLog: hasTaskCard && group.ownsRunWorkLog,
    draft,
    isPreparing:
      status === 'pending' &&
      !draft &&
      !task.hasWaitConfirm &&
      (waitsForPlan || (hasArea && isConfirmed) || (isOwnerOnly && isSingle)),
    isAnswerMissing:
      hasCardTask &&
      status === 'finished' &&
      getTaskRunOutcome(task) !== undefined &&
      !group.otherMessages.some(hasText),
    thinkingNotes: hasCardTask ? task.cotList : undefined,
    typedMessageId: hasCardTask ? typedMessageIdOf(task) : undefined,
    deletedFileCount: hasCardTask ? task.artifactManifestDeletedCount : undefined,
    scanStatus: hasCardTask ? task.artifactManifestScanStatus : undefined,
    isFileListTruncated: hasCardTask && task.artifactManifestTruncated === true,
  };
}

function hasText({ step, content }: ChatMessage): boolean {
  return step !== 'ask' && content.trim() !== '';
}

/** The newest message of a running task. */
function typedMessageIdOf({ status, messages }: ChatTask): string | undefined {
  if (status !== 'running') return undefined;
  const last = messages.at(-1);
  return last?.role === 'agent' ? last.id : undefined;
}
