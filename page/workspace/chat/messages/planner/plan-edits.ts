import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import { keepPlanDraft } from '#page/run-engine/chat/task/plan-confirmation.ts';
import type { Subtask } from '#page/run-engine/chat/task/task-types.ts';

/** Functions that edit one task's plan, even if the chat is showing another task. */
export function planEdits(chatStore: ChatStore, taskId: string) {
  const { updateTask } = chatStore.getState();
  const change = (edit: (plan: Subtask[]) => Subtask[]) => {
    updateTask(taskId, ({ taskInfo }) => ({ taskInfo: edit(taskInfo) }));
    keepPlanDraft(chatStore, taskId);
  };
  return {
    markDirty() {
      updateTask(taskId, { planDirty: true });
      keepPlanDraft(chatStore, taskId);
    },
    add: () => change((plan) => [...plan, { id: '', content: '' }]),
    update: (index: number, content: string) =>
      change((plan) => plan.map((one, at) => (at === index ? { ...one, content } : one))),
    remove: (index: number) => change((plan) => plan.filter((_, at) => at !== index)),
  };
}
