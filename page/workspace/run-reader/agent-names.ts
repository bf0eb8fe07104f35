import { translate } from '#page/foundation/texts/translation.ts';
import { findAgentType, SINGLE_AGENT_TYPE } from '#page/kit/components/agent-catalogue.tsx';
import { humanizeEventName } from '#page/run-engine/events/index.ts';

interface SubagentFields {
  subagentName?: string;
  subagentType?: string;
  toolCallId?: string;
  stepId?: string;
  id?: string;
  subagentAgentId?: string;
  subagentTaskId?: string;
}

/** The name of an agent that another one has called, and the seed of its avatar. */
export function resolveSubagentIdentity(call: SubagentFields): {
  name: string;
  avatarSeed: string;
} {
  const { toolCallId, stepId, id, subagentAgentId, subagentTaskId } = call;
  const seeds = [toolCallId, stepId, id, subagentAgentId, subagentTaskId];
  return {
    name:
      call.subagentName?.trim() ||
      humanizeEventName(call.subagentType?.trim() ?? '') ||
      translate('layout.session-panel-subagent'),
    avatarSeed: seeds.find((seed) => seed?.trim()) ?? 'subagent',
  };
}

/** Runs know built-in agents by their type, such as "developer_agent". */
export function shownAgentName(name: string): string {
  if (name === SINGLE_AGENT_TYPE) return translate('chat.zarno-agent');
  const isType = /^[a-z]+(?:_[a-z]+)+$/.test(name);
  return findAgentType(name)?.name ?? (isType ? humanizeEventName(name) : name);
}
