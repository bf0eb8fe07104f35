import {
  type ChatMessage,
  type ChatTask,
  hasUnconfirmedPlan,
} from '#page/run-engine/chat/index.ts';
import { findOpenAsk } from '#page/run-engine/control/index.ts';
import { agentName, hasOwnCard } from '../../run-reader/index.ts';
import type { PlanBarProps } from './plan-bar.tsx';

/** What the user can do with a plan that hasn't started. */
export function getPlanState(task: ChatTask | undefined): PlanBarProps['state'] | undefined {
  if (!task || task.status === 'finished' || !hasUnconfirmedPlan(task)) return undefined;
  return task.planDirty ? 'save' : 'confirm';
}

/** What the composer's button does. Nobody works in a playback, who could be paused. */
export function resolveTaskControlState(task: ChatTask | undefined) {
  if (!task || task.type) return 'idle';
  if (task.status === 'pause') return 'paused';
  return task.status === 'running' ? 'running' : 'idle';
}

export function canStopTask(task: ChatTask | undefined): boolean {
  // A team's leader may ask before there is a plan.
  if (task?.status === 'pending') return task.isPending || findLiveAsk(task) !== undefined;
  return task?.status === 'running' || task?.status === 'pause';
}

/** Answering a question needs neither a model nor room left in the context. */
export function isComposerDisabled(task: ChatTask | undefined, hasModel: boolean): boolean {
  if (task && findOpenAsk(task)) return false;
  return !hasModel || task?.isContextExceeded === true;
}

/** The question shown above the composer. Playbacks and ended tasks have none. */
export function findLiveAsk(task: ChatTask | undefined) {
  return task && !task.type && task.status !== 'finished' ? findOpenAsk(task) : undefined;
}

/** The messages without the question that the composer asks, because nothing is asked twice. */
export function withoutQuestionInComposer(task: ChatTask): ChatMessage[] {
  const ask = findLiveAsk(task);
  if (!ask || (ask.interaction && hasOwnCard(ask.interaction))) return task.messages;
  return task.messages.filter((message) => message !== ask);
}

/** The name of the agent that asks, if it is one of a team. */
export function findAskerName(task: ChatTask | undefined): string | undefined {
  const ask = findLiveAsk(task);
  if (!ask || task?.sessionMode === 'single-agent') return undefined;
  const asker = ask.interaction?.agent || ask.agent_name || '';
  const agent = task?.taskAssigning.find(({ agent_id, type }) => [agent_id, type].includes(asker));
  return agent && agentName(agent);
}
