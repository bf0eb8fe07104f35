import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';

/** The run that the recording belongs to goes on, with its next question if there is one. */
export function answerRecordedRun(chatStore: ChatStore, taskId: string, interactionId: string) {
  const { markHumanInteractionResolved, updateTask } = chatStore.getState();
  markHumanInteractionResolved(taskId, interactionId);
  updateTask(taskId, ({ messages, askList: [next, ...rest] }) => ({
    messages: next ? [...messages, next] : messages,
    askList: rest,
    activeAsk: next?.agent_name ?? '',
    isPending: false,
    durableRunStatus: next ? 'waiting_for_user' : 'running',
    status: 'running',
  }));
}
