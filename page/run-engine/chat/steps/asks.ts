/*
 * Runs the queue of questions that agents put to the user. One question is in the chat, with its
 * agent's name in activeAsk, and the others wait in askList. A reply to the shown question brings
 * up the next one, whereas a reply to a waiting question leaves the shown one in place.
 */
import { taskOf, updateTaskOf } from '../stream/run-stream.ts';
import { isInteractionKnown } from '../task/interactions.ts';
import { agentMessage, userMessage } from '../task/task.ts';
import type { InteractionRequest } from '../task/task-types.ts';
import type { StepHandlers } from './step-handler.ts';
import { stepDisplayText } from './step-text.ts';

export const askSteps: StepHandlers<'ask' | 'human_reply'> = {
  /** Shows one question at a time; others wait. */
  ask(run, data, step) {
    const { interaction_id: id, interaction_type: type, agent = '' } = data;
    const task = taskOf(run);
    // The backend may repeat a question, so one with a known id is dropped. Without an id, repeats
    // can't be told apart.
    if (!task || (id && isInteractionKnown(task, id))) return;
    const ask = agentMessage(stepDisplayText(step.data), {
      agent_name: agent,
      step: 'ask',
      isConfirm: false,
      ...(id && type && { interaction: { ...data } as InteractionRequest }),
    });
    const isAsking = task.activeAsk !== '';
    updateTaskOf(
      run,
      isAsking
        ? { askList: [...task.askList, ask] }
        : { activeAsk: agent, isPending: false, messages: [...task.messages, ask] },
    );
  },

  /** A question was answered, here or on another device. */
  human_reply(run, { interaction_id: id, reply, content }, { data }) {
    const task = taskOf(run);
    if (!task) return;
    // A reply from this page is already shown.
    const isEcho = task.messages.some((message) => id && message.interactionResponseTo === id);
    // Covers interactions that were resolved without a reply message in this chat.
    if (isEcho || (id && task.resolvedInteractionIds.includes(id))) return;
    // If the answered question was still waiting, the one that is shown stays.
    const wasWaiting = task.askList.some(
      ({ interaction }) => id && interaction?.interaction_id === id,
    );
    if (id) run.store.getState().markHumanInteractionResolved(run.taskId, id);

    // The reply may come in either field or as the step's plain text. If all are empty, no message
    // is added, but the queue still moves on.
    const text = reply || content || (typeof data === 'string' ? data : '');
    updateTaskOf(run, ({ messages, askList }) => {
      const replied = text
        ? [...messages, userMessage(text, { interactionResponseTo: id })]
        : messages;
      if (wasWaiting) return { messages: replied };
      // With B and C waiting, B goes into the chat right after the reply, C stays in askList, and
      // activeAsk becomes B's agent. With nothing waiting, activeAsk becomes '' and the next
      // question is shown at once.
      const [next, ...rest] = askList;
      return {
        messages: next ? [...replied, next] : replied,
        askList: rest,
        activeAsk: next?.agent_name ?? '',
        isPending: false,
      };
    });
  },
};
