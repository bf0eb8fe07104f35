import { type ChatStore, keepPlanDraft, type Subtask } from '#page/run-engine/chat/index.ts';

const BLANK: Subtask = { id: '', content: '' };

/** What the user can do to one task's plan, even if the chat is showing another task. */
export interface PlanEdits {
  /** Adds an empty line to write in, which doesn't change the plan yet. */
  offerLine(): void;
  add(): void;
  update(index: number, content: string): void;
  remove(index: number): void;
}

export function planEdits(chatStore: ChatStore, taskId: string): PlanEdits {
  const { updateTask } = chatStore.getState();
  const change = (edit: (plan: Subtask[]) => Subtask[]) => {
    updateTask(taskId, ({ taskInfo }) => ({ taskInfo: edit(taskInfo), planDirty: true }));
    keepPlanDraft(chatStore, taskId);
  };
  return {
    offerLine: () => updateTask(taskId, ({ taskInfo }) => ({ taskInfo: [...taskInfo, BLANK] })),
    add: () => change((plan) => [...plan, BLANK]),
    update: (index, content) =>
      change((plan) => plan.map((one, at) => (at === index ? { ...one, content } : one))),
    remove: (index) => change((plan) => plan.filter((_, at) => at !== index)),
  };
}
