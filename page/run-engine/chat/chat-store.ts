import { createStore } from 'zustand/vanilla';
import { getHost } from '#page/foundation/host.tsx';
import { generateId } from '#page/foundation/ids.ts';
import type { ChatData, ChatState, ChatStore, TaskChange } from './chat-state.ts';
import { replayTask } from './playback/replay-task.ts';
import { startTask } from './start/start-task.ts';
import { closeTaskStream, taskStreams } from './stream/task-streams.ts';
import { endTask } from './task/end-task.ts';
import { markInteractionResolved } from './task/interactions.ts';
import { handleConfirmTask, savePlan } from './task/plan-confirmation.ts';
import { newTask } from './task/task.ts';
import { autoConfirmTimers, cancelAutoConfirm, forgetTask } from './task/task-registries.ts';
import type { ChatTask, Subtask } from './task/task-types.ts';

export function createChatStore(initial?: Pick<ChatData, 'tasks'>): ChatStore {
  return createStore<ChatState>()((set, get, store) => {
    function updateTask(taskId: string, change: TaskChange): void {
      const task = get().tasks[taskId];
      if (!task) return;
      const fields = typeof change === 'function' ? change(task) : change;
      if (!changesTask(task, fields)) return;
      const changed = { ...task, ...fields };
      if (fields.taskRunning) changed.progressValue = progressOf(changed.taskRunning);
      set({ tasks: { ...get().tasks, [taskId]: changed } });
    }

    return {
      activeTaskId: null,
      nextTaskId: null,
      tasks: { ...initial?.tasks },
      updateTask,

      create(taskId = generateId(), type) {
        console.log('Create Task', taskId);
        set({ activeTaskId: taskId, tasks: { ...get().tasks, [taskId]: newTask(type) } });
        return taskId;
      },
      hydrateTask(taskId, saved) {
        const answered = saved.resolvedInteractionIds;
        const task: ChatTask = {
          ...saved,
          isPending: false,
          activeAsk: '',
          askList: [],
          autoConfirmDeadline: null,
          streamingDecomposeText: '',
          attaches: [],
          resolvedInteractionIds: Array.isArray(answered) ? [...new Set(answered)] : [],
        };
        set({ activeTaskId: taskId, tasks: { ...get().tasks, [taskId]: task } });
      },
      removeTask(taskId) {
        forgetTask(taskId);
        closeTaskStream(taskId);
        const { [taskId]: _removed, ...tasks } = get().tasks;
        set({ tasks });
      },
      clearTasks() {
        console.log('clearTasks');
        for (const taskId of autoConfirmTimers.keys()) cancelAutoConfirm(taskId);
        for (const taskId of taskStreams.keys()) closeTaskStream(taskId);
        getHost()
          .desktopApi?.restartBackend()
          .then(console.log, (error) => console.error('Error in clearTasks cleanup:', error));
        for (const taskId of Object.keys(get().tasks)) forgetTask(taskId);
        const taskId = generateId();
        set({ activeTaskId: taskId, tasks: { [taskId]: newTask() } });
      },

      setActiveTaskId: (activeTaskId) => set({ activeTaskId }),
      setNextTaskId: (nextTaskId) => set({ nextTaskId }),

      addMessage: (taskId, message) =>
        updateTask(taskId, ({ messages }) => ({ messages: [...messages, message] })),
      removeMessage: (taskId, messageId) =>
        updateTask(taskId, ({ messages }) => ({
          messages: messages.filter(({ id }) => id !== messageId),
        })),

      startTask: (taskId, start) => startTask(store, taskId, start),
      endTask: (taskId) => endTask(store, taskId),
      replay: (taskId, replay) => replayTask(store, taskId, replay),
      markHumanInteractionResolved: (taskId, id) => markInteractionResolved(store, taskId, id),

      handleConfirmTask: (projectId, taskId, type) =>
        handleConfirmTask(store, projectId, taskId, type),
      savePlan: (taskId) => savePlan(store, taskId),
    };
  });
}

/** Spares listeners a call for a task that stays the same. */
function changesTask(task: ChatTask, fields: Partial<ChatTask>): boolean {
  return Object.entries(fields).some(
    ([name, value]) => !Object.is(task[name as keyof ChatTask], value),
  );
}

/** Percent, with two decimals. */
function progressOf(subtasks: Subtask[]): number {
  const ended = subtasks.filter(({ status }) => status === 'completed' || status === 'failed');
  return subtasks.length && Math.round((ended.length / subtasks.length) * 10_000) / 100;
}
