import { translate } from '#page/foundation/texts/translation.ts';
import {
  type ChatMessage,
  type ChatTask,
  type InteractionRequest,
  LEADER,
  normalizeToolToken,
} from '#page/run-engine/chat/index.ts';
import { shownAgentName } from '../agent-names.ts';
import type { HumanInputItem, WorkLogBlock } from './log-records.ts';

/**
 * Places the agents' questions and their answers where they were asked: at the tool call that
 * asked, or else at the end of the agent's work. A team's leader has a group of its own for what it asked:
 * above the others until there is a plan, and then below them. Approvals are left out.
 */
export function attachHumanInputs(groups: WorkLogBlock[], messages: ChatMessage[]): WorkLogBlock[] {
  const asks = messages.filter(
    ({ step, interaction }) => step === 'ask' && interaction?.interaction_type !== 'approval',
  );
  if (asks.length === 0) return groups;

  const blocks = groups.map((block) => ({ ...block, items: [...block.items] }));
  const askingCalls = blocks.flatMap((block) =>
    block.items.flatMap((item) =>
      item.kind === 'tool' && item.isQuestion ? { block, call: item } : [],
    ),
  );
  const takeCall = (places: WorkLogBlock[]) => {
    const index = askingCalls.findIndex(({ block }) => places.includes(block));
    return index < 0 ? undefined : askingCalls.splice(index, 1)[0];
  };
  const planAt = messages.findIndex(({ step }) => step === 'to_sub_tasks');
  const beforePlan: WorkLogBlock[] = [];
  const afterPlan: WorkLogBlock[] = [];
  for (const ask of asks) {
    const { interaction, agent_name } = ask;
    const item = readHumanInput(ask, messages);
    const agent = agent_name || interaction?.agent;
    const token = normalizeToolToken(agent);
    const isBeforePlan = messages.indexOf(ask) < planAt;
    const own = blocks.filter((one) => matchesAgent(one, token));
    if (own.length === 0 && (isBeforePlan || agent === LEADER)) {
      const apart = isBeforePlan ? beforePlan : afterPlan;
      const known = apart.find((one) => matchesAgent(one, token));
      const group = known ?? newGroup(ask, agent, item);
      if (known) known.items.push(item);
      else apart.push(group);
      group.isWaiting = !(isBeforePlan || item.response || item.isExpired);
      group.status = group.isWaiting ? 'running' : 'done';
      continue;
    }
    const subtaskId = interaction?.process_task_id;
    // If the subtask was handed over, two agents have a group for it.
    const group = [...own, ...blocks].find((one) => one.subtaskId && one.subtaskId === subtaskId);
    const asking = group ? takeCall([group]) : (takeCall(own) ?? takeCall(blocks));
    const block = asking?.block ?? group ?? own[0] ?? blocks.at(-1);
    if (asking) {
      const { items } = asking.block;
      items[items.indexOf(asking.call)] = { ...asking.call, humanInput: item };
    } else if (block) block.items.push(item);
    else blocks.push(newGroup(ask, agent, item));
    if (!block || !findOpenCard(item)) continue;
    block.openCardId = item.id;
    // The agent waits for the user, even if others have gone on.
    if (!block.subtaskId) block.status = 'running';
  }
  const leader = afterPlan.at(-1);
  // When nobody else works, it is the leader that goes on with the user's answer.
  if (leader && blocks.every(({ status }) => status === 'done')) leader.status = 'running';
  return [...beforePlan, ...blocks, ...afterPlan];
}

/** A question with its answer, both among the messages of one task. */
export function readHumanInput(ask: ChatMessage, messages: ChatMessage[]): HumanInputItem {
  const { id, interaction, content, isExpired } = ask;
  return {
    kind: 'human-input',
    id: `human-input:${id}`,
    question: interaction?.question?.trim() || content.trim(),
    response: formatHumanInputResponse(ask, findReply(messages, ask)),
    isExpired,
    interaction,
  };
}

/** Choices and forms are answered in a card of their own, and everything else in the composer. */
export function hasOwnCard({ interaction_type: type, options }: InteractionRequest): boolean {
  return type !== 'approval' && (type !== 'question' || Boolean(options?.length));
}

/** Returns the request whose card waits for the user's answer. */
export function findOpenCard({
  interaction,
  response,
  isExpired,
}: HumanInputItem): InteractionRequest | undefined {
  if (!interaction || response || isExpired) return undefined;
  return hasOwnCard(interaction) ? interaction : undefined;
}

/** Nobody waits for the answers any more. */
export function isAnsweringOver({ type, status }: ChatTask): boolean {
  return type === 'share' || status === 'finished';
}

function findReply(messages: ChatMessage[], ask: ChatMessage): ChatMessage | undefined {
  const id = ask.interaction?.interaction_id;
  const later = messages.slice(messages.indexOf(ask) + 1);
  const named = id && later.find((one) => one.role === 'user' && one.interactionResponseTo === id);
  if (named) return named;
  const [next] = later;
  const isAnswer = !next?.interactionResponseTo || next.interactionResponseTo === id;
  return next?.role === 'user' && isAnswer ? next : undefined;
}

function formatHumanInputResponse(
  ask: ChatMessage,
  reply: ChatMessage | undefined,
): string | undefined {
  const content = reply?.content.trim();
  if (!content) return undefined;
  const type = ask.interaction?.interaction_type;
  // Form input may be secret.
  if (type === 'form' || type === 'credential_binding') return translate('chat.response-submitted');
  return content === 'skip' ? translate('chat.response-skipped') : content;
}

function matchesAgent({ agentType, agentName }: WorkLogBlock, token: string): boolean {
  const type = normalizeToolToken(agentType);
  return (
    !token ||
    token === normalizeToolToken(agentName) ||
    type.includes(token) ||
    token.includes(type)
  );
}

function newGroup(ask: ChatMessage, agent: string | undefined, item: HumanInputItem): WorkLogBlock {
  return {
    kind: 'agent-group',
    id: `group-human-input:${ask.id}`,
    agentId: agent || 'agent',
    agentType: agent || 'agent',
    agentName: agent ? shownAgentName(agent) : translate('chat.agent'),
    items: [item],
    status: 'running',
  };
}
