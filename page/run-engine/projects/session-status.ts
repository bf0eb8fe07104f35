import type { GroupedHistoryProject, StoredHistory } from '#api/cloud.ts';
import { HISTORY_STATUS_COMPLETED, isStoppedSummary } from '../chat/task/history-status.ts';
import {
  getTaskActivityPhase,
  getTaskPhase,
  hasSubtask,
  hasTaskFailed,
} from '../chat/task/task-phase.ts';
import type { ChatMessage, ChatTask } from '../chat/task/task-types.ts';

/** The state of a session, shown as an icon in front of its name. */
export interface NavLead {
  kind: NavLeadKind;
  /** Only while it is running. */
  spin?: true;
}

export type NavLeadKind =
  | 'error'
  | 'warning'
  /** Something needs the user's answer. */
  | 'hitl'
  | 'blocked'
  | 'splitting'
  | 'running'
  | 'finished'
  | 'idle';

const IDLE: NavLead = { kind: 'idle' };

export function makeNavLead(kind: NavLeadKind, spinning = false): NavLead {
  if (kind === 'idle') return IDLE;
  return kind === 'running' && spinning ? { kind, spin: true } : { kind };
}

export function isSameNavLead(one: NavLead | undefined, other: NavLead): boolean {
  return one?.kind === other.kind && one.spin === other.spin;
}

export function navLeadForTask(task: ChatTask): NavLead {
  return makeNavLead(kindOfTask(task), task.status === 'running');
}

/** Checks the most urgent states first. */
function kindOfTask(task: ChatTask): NavLeadKind {
  if (hasTaskFailed(task)) return 'error';
  if (task.isContextExceeded) return 'warning';
  if (needsUserAttention(task)) return 'hitl';
  if (hasSubtask(task, 'blocked')) return 'blocked';
  const phase = getTaskActivityPhase(task);
  if (phase !== 'default') return phase;
  // Until then, the agents may do it again.
  if (hasSubtask(task, 'failed')) return 'error';
  // The agents can also answer without a plan. The task then stays open for the next message.
  const isAnswered = task.status === 'finished' || task.messages.at(-1)?.step === 'wait_confirm';
  return isAnswered && task.durableRunStatus !== 'stopped' ? 'finished' : 'idle';
}

export function needsUserAttention(task: ChatTask): boolean {
  const { durableRunStatus: runStatus, messages, resolvedInteractionIds } = task;
  // Only the user can resume it.
  if (runStatus === 'interrupted' && task.status === 'finished') return true;
  if (isPassive(task)) return false;
  if (task.isPending && runStatus === 'running') return false;
  if (runStatus === 'waiting_for_user') return true;
  if (task.activeAsk || task.askList.length > 0 || getTaskPhase(task) === 'confirm') return true;
  const answered = collectAnsweredInteractionIds(messages);
  return messages.some(({ step, interaction }) => {
    const id = step === 'ask' && interaction?.interaction_id;
    return id && !answered.has(id) && !resolvedInteractionIds.includes(id);
  });
}

function isPassive({ type, status }: ChatTask): boolean {
  return type === 'share' || status === 'finished';
}

function navLeadForHistoryTask({
  status,
  summary,
}: Pick<StoredHistory, 'status' | 'summary'>): NavLead {
  const isCompleted = status === HISTORY_STATUS_COMPLETED && !isStoppedSummary(summary);
  return makeNavLead(isCompleted ? 'finished' : 'idle');
}

/** The cloud alone can't tell whether anything runs. */
export function navLeadForHistoryProject(project: GroupedHistoryProject): NavLead {
  if (project.latest_task_failed) return makeNavLead('error');
  const [newest] = project.tasks ?? [];
  if (newest) return navLeadForHistoryTask(newest);
  const { total_ongoing_tasks: ongoing, total_completed_tasks: completed } = project;
  return makeNavLead(ongoing === 0 && completed > 0 ? 'finished' : 'idle');
}

/** A session that the user ended rests, whatever it was doing. */
export function resolveSessionNavLead(cachedLead = IDLE, isAchieved: boolean): NavLead {
  return isAchieved ? IDLE : cachedLead;
}

/** A message that names no question answers the one right before it. */
function collectAnsweredInteractionIds(messages: ChatMessage[]): Set<string> {
  const answered = messages.map(({ role, interactionResponseTo }, index) => {
    if (interactionResponseTo || role !== 'user') return interactionResponseTo;
    const before = messages[index - 1];
    return before?.step === 'ask' ? before.interaction?.interaction_id : undefined;
  });
  return new Set(answered.filter((id) => id !== undefined));
}
