import { changeById } from '../../task/subtasks.ts';
import type { ChatMessage, ChatTask, Subtask } from '../../task/task-types.ts';
import type { Folds } from '../run-step.ts';
import { saidBy } from './messages.ts';

/** The editor offers a line to add a subtask. */
const BLANK_LINE: Subtask = { id: '', content: '', status: '' };

export const planFolds: Folds<
  'confirmed' | 'new_task_state' | 'decompose_text' | 'project_metadata' | 'to_sub_tasks'
> = {
  confirmed: ({ sessionMode, taskTime }, _data, { at }) => ({
    isPending: true,
    hasWaitConfirm: false,
    // One agent alone begins at once, a team with its plan.
    ...(sessionMode === 'single-agent' && { taskTime: taskTime || at }),
  }),

  new_task_state: () => ({}),

  decompose_text(task, { content, is_whole }) {
    // The journal may have told the whole plan before its words came.
    if (findPlan(task)) return {};
    const { streamingDecomposeText: before } = task;
    const text = content ?? '';
    // Not every backend tells whether this is the whole text so far or its next piece.
    const isWhole = is_whole || text.startsWith(before);
    return { streamingDecomposeText: isWhole ? text : before + text };
  },

  project_metadata: (_task, { summary_task }) =>
    summary_task?.trim() ? { summaryTask: summary_task } : {},

  to_sub_tasks(task, { sub_tasks, summary_task }, step) {
    const common = { sessionMode: 'workforce', streamingDecomposeText: '' } as const;
    const shown = findPlan(task);
    const isOutdated = shown?.isConfirm === true && task.isTakenUp === true;
    if (shown?.isConfirm && !isOutdated) return common;
    const given = Array.isArray(sub_tasks) ? sub_tasks : [];
    const plan = given
      .filter(({ content }) => content?.trim())
      .map((subtask): Subtask => ({ ...subtask, id: subtask.id ?? '', status: '' }));
    const planMessage = saidBy(step, '', { step: 'to_sub_tasks', isConfirm: false });
    const notes = saidBy({ ...step, key: `${step.key}/notes` }, '', { step: 'notice_card' });
    return {
      ...common,
      isPending: false,
      summaryTask: summary_task ?? '',
      taskInfo: [...plan, BLANK_LINE],
      taskRunning: plan,
      isTakenUp: false,
      ...((!shown || isOutdated) && {
        messages: [...withoutPlan(task), ...(hasNotes(task) ? [] : [notes]), planMessage],
      }),
    };
  },
};

/** One card holds them all. */
export function hasNotes({ messages }: ChatTask): boolean {
  return messages.some(({ step }) => step === 'notice_card');
}

/** Starts the plan as it is now, or as the user has edited it. */
export function startPlan(task: ChatTask, at: number, edited?: Subtask[]): Partial<ChatTask> {
  const plan = (edited ?? task.taskInfo).filter(({ content }) => content !== '');
  return {
    taskInfo: plan,
    taskRunning: plan,
    messages: changeById(task.messages, findPlan(task)?.id ?? '', () => ({ isConfirm: true })),
    status: 'running',
    taskTime: at,
  };
}

/** Once agents are at work, the plan must have been started, here or elsewhere. */
export function beginWork(task: ChatTask, at: number): Partial<ChatTask> {
  if (findPlan(task)?.isConfirm === false) return startPlan(task, at);
  if (task.status !== 'pending') return {};
  return { status: 'running', isPending: false, taskTime: task.taskTime || at };
}

export function withoutPlan(task: ChatTask): ChatMessage[] {
  const plan = findPlan(task);
  return task.messages.filter((message) => message !== plan);
}

export function findPlan({ messages }: ChatTask): ChatMessage | undefined {
  return messages.findLast(({ step }) => step === 'to_sub_tasks');
}
