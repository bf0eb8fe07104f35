import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import { userMessage } from '#page/run-engine/chat/task/task.ts';

/** Shows the answer with its question, and the question that waited behind it. */
export function recordAnswer(
  chatStore: ChatStore,
  taskId: string,
  interactionId: string,
  answer?: string,
): void {
  chatStore.getState().updateTask(taskId, (task) => {
    const { messages, askList, resolvedInteractionIds: resolved } = task;
    // The backend tells it too, and may have been faster: the next question comes up once.
    const isKnown =
      resolved.includes(interactionId) ||
      messages.some((message) => message.interactionResponseTo === interactionId);
    if (isKnown) return {};
    const id = `interaction-response:${interactionId}`;
    const reply = { id, attaches: [], interactionResponseTo: interactionId };
    const [next, ...rest] = askList;
    return {
      messages: [
        ...messages,
        ...(answer ? [userMessage(answer, reply)] : []),
        ...(next ? [next] : []),
      ],
      askList: rest,
      activeAsk: next?.agent_name ?? '',
      isPending: false,
      resolvedInteractionIds: [...resolved, interactionId],
    };
  });
}
