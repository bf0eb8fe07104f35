/*
 * Chooses the names under which agents appear. Subagents are named from what their call carries,
 * with a translated word as the last resort, while other agents go through one lookup of built-in
 * types before their own name is used.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import { findAgentType, SINGLE_AGENT_TYPE } from '#page/kit/components/agent-catalogue.tsx';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { type ActivityNode, humanizeEventName } from '#page/run-engine/events/index.ts';
import type { TimelineCall } from './narrative/timeline-call.ts';

/** The name of an agent that another one has called, and the seed of its avatar. */
export function resolveSubagentIdentity(call: ActivityNode | TimelineCall) {
  const { toolCallId, stepId, id, subagentAgentId, subagentTaskId } = call;
  // The first id that isn't blank wins, so the order decides which avatar a call gets.
  const seeds = [toolCallId, stepId, id, subagentAgentId, subagentTaskId];
  return {
    name:
      call.subagentName?.trim() ||
      humanizeEventName(call.subagentType?.trim() ?? '') ||
      translate('layout.session-panel-subagent'),
    avatarSeed: seeds.find((seed) => seed?.trim()) ?? 'subagent',
  };
}

export function agentName({ type, name }: Pick<TaskAgent, 'type' | 'name'>): string {
  return builtInName(type) ?? name;
}

/** Journals know built-in agents by their type, such as "developer_agent". */
export function shownAgentName(name: string): string {
  // At least one underscore is required: "developer_agent" counts as a type, but "developer" or
  // "Ann" stays as written.
  const isType = /^[a-z]+(?:_[a-z]+)+$/.test(name);
  return builtInName(name) ?? (isType ? humanizeEventName(name) : name);
}

function builtInName(type: string): string | undefined {
  return type === SINGLE_AGENT_TYPE ? translate('chat.zarno-agent') : findAgentType(type)?.name;
}
