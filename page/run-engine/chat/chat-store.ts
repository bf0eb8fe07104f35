import { createStore } from 'zustand/vanilla';
import { getHost } from '#page/foundation/host.tsx';
import { generateId } from '../vocabulary.ts';
import {
  type ChatData,
  type ChatState,
  type ChatStore,
  type FieldSetters,
  SETTABLE_FIELDS,
  type TaskChange,
} from './chat-state.ts';
import { replayTask } from './playback/replay-task.ts';
import { startTask } from './start/start-task.ts';
import { closeTaskStream, taskStreams } from './stream/task-streams.ts';
import { handleConfirmTask, persistPlan, savePlan } from './task/plan-confirmation.ts';
import { markInteractionResolved, stopTask } from './task/stop-task.ts';
import { changeSubtask } from './task/subtasks.ts';
import { newTask } from './task/task.ts';
import {
  autoConfirmTimers,
  cancelAutoConfirm,
  forgetPlanText,
  forgetTask,
} from './task/task-registries.ts';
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

    function updatePlan(change: (plan: Subtask[]) => Subtask[]): void {
      const { activeTaskId } = get();
      if (activeTaskId)
        updateTask(activeTaskId, ({ taskInfo }) => ({ taskInfo: change(taskInfo) }));
    }

    return {
      activeTaskId: null,
      nextTaskId: null,
      tasks: { ...initial?.tasks },
      updateCount: 0,
      ...fieldSetters(updateTask),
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
      setUpdateCount: () => set({ updateCount: get().updateCount + 1 }),

      addMessages: (taskId, message) =>
        updateTask(taskId, ({ messages }) => ({ messages: [...messages, message] })),
      updateMessage: (taskId, messageId, message) =>
        updateTask(taskId, ({ messages }) => ({
          messages: messages.map((one) => (one.id === messageId ? message : one)),
        })),
      removeMessage: (taskId, messageId) =>
        updateTask(taskId, ({ messages }) => ({
          messages: messages.filter(({ id }) => id !== messageId),
        })),
      getLastUserMessage() {
        const { tasks, activeTaskId } = get();
        const messages = tasks[activeTaskId ?? '']?.messages ?? [];
        return messages.findLast(({ role }) => role === 'user') ?? null;
      },

      setTaskSessionMode: (taskId, sessionMode) => updateTask(taskId, { sessionMode }),
      setTaskSource: (taskId, source) => updateTask(taskId, { source }),
      setActiveAskList: (taskId, asks) => updateTask(taskId, { askList: [...asks] }),
      setSnapshotsTemp: (taskId, snapshot) =>
        updateTask(taskId, ({ snapshotsTemp: taken }) =>
          taken.some(({ browser_url }) => browser_url === snapshot.browser_url)
            ? {}
            : { snapshotsTemp: [...taken, snapshot] },
        ),
      addWebViewUrl: (taskId, url, processTaskId) =>
        updateTask(taskId, ({ webViewUrls }) => ({
          webViewUrls: [...webViewUrls, { url, processTaskId }],
        })),
      clearStreamingDecomposeText(taskId) {
        forgetPlanText(taskId);
        updateTask(taskId, { streamingDecomposeText: '' });
      },
      addTokens: (taskId, count) =>
        updateTask(taskId, ({ tokens }) => ({ tokens: tokens + count })),
      getTokens: (taskId) => get().tasks[taskId]?.tokens ?? 0,
      getFormattedTaskTime: (taskId) => formatTaskTime(get().tasks[taskId]),
      computedProgressValue: (taskId) =>
        updateTask(taskId, ({ taskRunning }) => ({ progressValue: progressOf(taskRunning) })),

      addTerminal: (taskId, subtaskId, output) =>
        updateTask(taskId, ({ taskAssigning }) => ({
          taskAssigning: changeSubtask(taskAssigning, subtaskId, ({ terminal = [] }) => ({
            terminal: [...terminal, output],
          })),
        })),
      addFileList: (taskId, subtaskId, file) =>
        updateTask(taskId, ({ taskAssigning }) => ({
          taskAssigning: changeSubtask(taskAssigning, subtaskId, ({ fileList = [] }, agent) => ({
            fileList: [...fileList, { ...file, agent_id: agent.agent_id, task_id: subtaskId }],
          })),
        })),
      setFileList: (taskId, subtaskId, fileList) =>
        updateTask(taskId, ({ taskAssigning }) => ({
          taskAssigning: changeSubtask(taskAssigning, subtaskId, () => ({ fileList })),
        })),

      startTask: (taskId, start) => startTask(store, taskId, start),
      stopTask: (taskId) => stopTask(store, taskId),
      replay: (taskId, replay) => replayTask(store, taskId, replay),
      markHumanInteractionResolved: (taskId, id) => markInteractionResolved(store, taskId, id),

      handleConfirmTask: (projectId, taskId, type) =>
        handleConfirmTask(store, projectId, taskId, type),
      savePlan: (taskId) => savePlan(store, taskId),
      addTaskInfo: () => updatePlan((plan) => [...plan, { id: '', content: '' }]),
      updateTaskInfo: (index, content) =>
        updatePlan((plan) => plan.map((one, at) => (at === index ? { ...one, content } : one))),
      deleteTaskInfo: (index) => updatePlan((plan) => plan.filter((_, at) => at !== index)),
      saveTaskInfo() {
        const task = get().tasks[get().activeTaskId ?? ''];
        if (!task) return;
        persistPlan(task).catch((error) => console.error('Failed to save the plan:', error));
      },
    };
  });
}

/** Observers aren't called for a task that stays as it was. */
function changesTask(task: ChatTask, fields: Partial<ChatTask>): boolean {
  return Object.entries(fields).some(
    ([name, value]) => !Object.is(task[name as keyof ChatTask], value),
  );
}

function fieldSetters(update: (taskId: string, change: TaskChange) => void): FieldSetters {
  const setters = SETTABLE_FIELDS.map((field) => [
    `set${field.charAt(0).toUpperCase()}${field.slice(1)}`,
    // The caller may go on with its list.
    (taskId: string, value: unknown) =>
      update(taskId, { [field]: Array.isArray(value) ? [...value] : value }),
  ]);
  return Object.fromEntries(setters);
}

/** Percent, with two decimals. */
function progressOf(subtasks: Subtask[]): number {
  const ended = subtasks.filter(({ status }) => status === 'completed' || status === 'failed');
  return subtasks.length && Math.round((ended.length / subtasks.length) * 10_000) / 100;
}

function formatTaskTime(task: ChatTask | undefined): string {
  if (!task) return 'N/A';
  const running = task.taskTime ? Date.now() - task.taskTime : 0;
  const seconds = Math.floor((task.elapsed + running) / 1000);
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':');
}
