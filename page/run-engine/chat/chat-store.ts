/*
 * Builds the zustand store of one chat, in which state and actions live together. The actions
 * written out here replace parts of the state; starting, ending and confirming tasks is left to
 * other modules, and those for plans receive the store itself. updateTask changes a single task by
 * making new objects, so subscribers can compare by reference.
 */
import { shallow } from 'zustand/shallow';
import { createStore } from 'zustand/vanilla';
import { generateId } from '#page/foundation/ids.ts';
import type { ChatState, ChatStore, TaskChange } from './chat-state.ts';
import { startTask } from './start/start-task.ts';
import { closeTaskStream } from './stream/task-streams.ts';
import { endTask } from './task/end-task.ts';
import { forgetCountdown, handleConfirmTask, savePlan } from './task/plan-confirmation.ts';
import { forgetRecorded } from './task/recorded-tasks.ts';
import { newTask } from './task/task.ts';

export function createChatStore(): ChatStore {
  return createStore<ChatState>()((set, get, store) => {
    function updateTask(taskId: string, change: TaskChange): void {
      // Work that outlives its task may still report back; after removeTask its change is dropped
      // here instead of reviving the task.
      const task = get().tasks[taskId];
      if (!task) return;
      const changed = { ...task, ...(typeof change === 'function' ? change(task) : change) };
      // Spares listeners a call for a task that stays the same.
      if (shallow(task, changed)) return;
      set({ tasks: { ...get().tasks, [taskId]: changed } });
    }

    return {
      activeTaskId: null,
      nextTaskId: null,
      tasks: {},
      olderTasks: [],
      updateTask,

      create(taskId = generateId()) {
        // An id already in use gets a fresh, empty task in place of the old one.
        set({ activeTaskId: taskId, tasks: { ...get().tasks, [taskId]: newTask() } });
        return taskId;
      },
      removeTask(taskId) {
        forgetRecorded(taskId);
        forgetCountdown(taskId);
        closeTaskStream(taskId);
        const { [taskId]: _removed, ...tasks } = get().tasks;
        set({ tasks });
      },

      setActiveTaskId: (activeTaskId) => set({ activeTaskId }),
      setNextTaskId: (nextTaskId) => set({ nextTaskId }),

      startTask,
      endTask,
      handleConfirmTask: (projectId, taskId) => handleConfirmTask(store, projectId, taskId),
      savePlan: (taskId) => savePlan(store, taskId),
    };
  });
}
