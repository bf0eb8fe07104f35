import { translate } from '#page/foundation/texts/translation.ts';
import { changeById } from '../../task/subtasks.ts';
import type {
  ChatMessage,
  ChatTask,
  InteractionRequest,
  SubtaskStatus,
} from '../../task/task-types.ts';
import type { Folds } from '../run-step.ts';
import { answeredBy, saidBy } from './messages.ts';
import { stepDisplayText } from './step-text.ts';

interface InteractionOption {
  id: string;
  label: string;
  value?: unknown;
}

/** Stands for an agent that didn't say who it is. */
const NAMELESS_AGENT = 'agent';

export const questionFolds: Folds<'ask' | 'human_reply'> = {
  /** One question is shown at a time; the others wait behind it. */
  ask(task, data, step) {
    const { interaction_id: id, interaction_type: type, agent } = data;
    if (id && (task.resolvedInteractionIds.includes(id) || findAsk(task, id))) return {};
    const ask = saidBy(step, stepDisplayText(step.data), {
      agent_name: agent || NAMELESS_AGENT,
      step: 'ask',
      isConfirm: false,
      ...(id && type && { interaction: { ...data } as InteractionRequest }),
    });
    const asked = { askedAt: step.at, ...changeAsking(task, data, ['running', 'blocked']) };
    if (task.activeAsk) return { ...asked, askList: [...task.askList, ask] };
    return { ...asked, ...showQuestion(task, ask) };
  },

  /** A question was answered, here or on another device. */
  human_reply(task, { interaction_id: id, reply, content, decision }, step) {
    if (id && task.resolvedInteractionIds.includes(id)) return {};
    const open = task.activeAsk
      ? task.messages.findLast((message) => message.step === 'ask')
      : undefined;
    const answered = id ? findAsk(task, id) : open;
    const isWaiting = [open, ...task.askList].some(
      (ask) => ask && ask !== answered && isSameAsker(ask, answered),
    );
    const words = reply || content || (typeof step.data === 'string' ? step.data : '');
    const text =
      words ||
      labelOf(answered, decision?.option_id) ||
      // What was typed into a form may be secret.
      (answered && decision ? translate('chat.response-submitted') : '');
    const resolved = {
      ...(!isWaiting && changeAsking(task, answered?.interaction, ['blocked', 'running'])),
      resolvedInteractionIds: [...task.resolvedInteractionIds, ...(id ? [id] : [])],
    };
    const said = text ? [answeredBy(step, text, { interactionResponseTo: id })] : [];
    const exchange = answered ? exchangeOf(answered, said) : said;

    // Answered before it was shown: the question that is open stays the last one.
    if (answered && task.askList.includes(answered)) {
      return {
        ...resolved,
        askList: task.askList.filter((ask) => ask !== answered),
        messages: task.messages.flatMap((message) =>
          message === open ? [...exchange, message] : message,
        ),
      };
    }
    const messages = answered
      ? task.messages.flatMap((message) => (message === answered ? exchange : message))
      : [...task.messages, ...exchange];
    if (answered !== open) return { ...resolved, messages };
    const [next, ...askList] = task.askList;
    if (next) return { ...resolved, askList, ...showQuestion({ ...task, messages }, next) };
    return { ...resolved, messages, activeAsk: '', isPending: task.status === 'pending' };
  },
};

/** In a team, the subtask that waits for the user is "blocked" meanwhile. */
function changeAsking(
  { sessionMode, taskAssigning, taskRunning }: ChatTask,
  { agent: name, process_task_id }: Partial<InteractionRequest> = {},
  [from, to]: [SubtaskStatus, SubtaskStatus],
): Partial<ChatTask> {
  if (sessionMode === 'single-agent') return {};
  const agent = taskAssigning.find(({ agent_id, type }) => name && [agent_id, type].includes(name));
  const asking = agent?.tasks.find(
    ({ id, status }) => status === from && (!process_task_id || id === process_task_id),
  );
  if (!agent || !asking) return {};
  const change = () => ({ status: to });
  const tasks = changeById(agent.tasks, asking.id, change);
  return {
    taskAssigning: taskAssigning.map((one) => (one === agent ? { ...one, tasks } : one)),
    taskRunning: changeById(taskRunning, asking.id, change),
  };
}

function isSameAsker({ interaction: one }: ChatMessage, other: ChatMessage | undefined): boolean {
  const { agent, process_task_id } = other?.interaction ?? {};
  return one?.agent === agent && one?.process_task_id === process_task_id;
}

function findAsk({ messages, askList }: ChatTask, id: string): ChatMessage | undefined {
  return [...messages, ...askList].find(({ interaction }) => interaction?.interaction_id === id);
}

function showQuestion({ messages }: ChatTask, ask: ChatMessage): Partial<ChatTask> {
  return {
    activeAsk: ask.agent_name ?? NAMELESS_AGENT,
    isPending: false,
    messages: [...messages, ask],
  };
}

/** Returns the text of the option that was chosen; empty if there is none. */
function labelOf(ask: ChatMessage | undefined, optionId: string | undefined): string {
  const options = ask?.interaction ? optionsOf(ask.interaction) : [];
  return options.find(({ id }) => id === optionId)?.label ?? '';
}

/** An answer stays with its question. A decision has no words, and what comes of it is in the work log. */
function exchangeOf(ask: ChatMessage, said: ChatMessage[]): ChatMessage[] {
  if (ask.interaction?.interaction_type === 'approval') return [];
  return said.length > 0 ? [ask, ...said] : [{ ...ask, isExpired: true }];
}

/** The backend uses either of two fields for an option's id. */
export function optionsOf({ options }: InteractionRequest): InteractionOption[] {
  return (options ?? []).map((option: InteractionOption & { option_id?: string }) => ({
    ...option,
    id: option.option_id ?? option.id,
  }));
}
