import { shallow } from 'zustand/shallow';
import type { ChatMessage } from '#page/run-engine/chat/index.ts';

/** A request by the user and everything that followed from it. */
export interface QueryGroup {
  queryId: string;
  /** Missing if something came before the first query, or if a query got a second plan. */
  userMessage?: ChatMessage;
  taskMessage?: ChatMessage;
  otherMessages: ChatMessage[];
  /** A task's work log is only shown with its first query. */
  ownsRunWorkLog: boolean;
}

/** Answers to agents' questions don't start a new group; they are shown with their questions. */
export function groupQueryMessages(messages: ChatMessage[]): QueryGroup[] {
  const groups: QueryGroup[] = [];
  const planIds = new Set<string>();
  const open = (queryId: string, more: Partial<QueryGroup>) =>
    groups.push({ queryId, otherMessages: [], ownsRunWorkLog: false, ...more });

  messages.forEach((message, index) => {
    const current = groups.at(-1);
    if (message.role === 'user') {
      const isAnswer =
        message.interactionResponseTo || (current && messages[index - 1]?.step === 'ask');
      if (!isAnswer) open(message.id, { userMessage: message });
    } else if (message.step === 'to_sub_tasks') {
      if (planIds.has(message.id)) return;
      planIds.add(message.id);
      if (current && !current.taskMessage) current.taskMessage = message;
      else open(`task-${message.id}`, { taskMessage: message });
    } else if (current) {
      current.otherMessages.push(message);
    } else {
      open(`orphan-${message.id}`, { otherMessages: [message] });
    }
  });

  const first = groups.find(({ userMessage }) => userMessage);
  if (first) first.ownsRunWorkLog = true;
  return groups;
}

const known = new WeakMap<ChatMessage[], QueryGroup[]>();

/** Caches the groups by message list, which the chat store never mutates. */
export function queryGroupsOf(messages: ChatMessage[]): QueryGroup[] {
  const groups = known.get(messages) ?? groupQueryMessages(messages);
  known.set(messages, groups);
  return groups;
}

export function isSameGroup(one: QueryGroup, other: QueryGroup): boolean {
  const { otherMessages, ...fields } = one;
  const { otherMessages: otherOnes, ...otherFields } = other;
  return shallow(fields, otherFields) && shallow(otherMessages, otherOnes);
}
