/*
 * Keeps a short history of automation events in memory, so a reload of the page empties it.
 * `addLog` puts entries in front, and `modifyLog` later finds one by its execution id to record
 * how things went. Changes replace the array instead of altering it, so a list that was read
 * earlier stays as it was.
 */
import { createStore } from 'zustand/vanilla';

export const ActivityType = {
  TriggerCreated: 'trigger_created',
  TriggerUpdated: 'trigger_updated',
  TriggerDeleted: 'trigger_deleted',
  TriggerActivated: 'trigger_activated',
  TriggerDeactivated: 'trigger_deactivated',
  TriggerExecuted: 'trigger_executed',
  ExecutionSuccess: 'execution_success',
  ExecutionFailed: 'execution_failed',
  ExecutionCancelled: 'execution_cancelled',
  WebhookTriggered: 'webhook_triggered',
  TaskCompleted: 'task_completed',
  AgentStarted: 'agent_started',
  FileGenerated: 'file_generated',
} as const;
/**
 * Shares its name with the object, so one import gives both the constants and the union of their
 * strings.
 */
export type ActivityType = (typeof ActivityType)[keyof typeof ActivityType];

export interface NewActivity {
  type: ActivityType;
  message: string;
  projectId?: string;
  triggerId?: number | string;
  triggerName?: string;
  executionId?: string;
  metadata?: Record<string, unknown>;
}

export interface ActivityLogEntry extends NewActivity {
  id: string;
  timestamp: Date;
}

/** What happened to the user's automations since the page was opened. */
export interface ActivityLogStore {
  /** The newest first. */
  logs: ActivityLogEntry[];
  addLog(activity: NewActivity): void;
  /** Changes the entry of an execution; false when it has none. */
  modifyLog(executionId: string, patch: Partial<NewActivity>): boolean;
  clearLogs(): void;
  clearLogsForProject(projectId: string): void;
  getRecentLogs(count?: number): ActivityLogEntry[];
  getLogsForProject(projectId: string, count?: number): ActivityLogEntry[];
}

const LOG_LIMIT = 100;
/**
 * Not reset by `clearLogs`, so ids stay distinct even for entries of the same millisecond, such as
 * `log_5_1` and `log_5_2`.
 */
let entryCount = 0;

const activityLogStore = createStore<ActivityLogStore>()((set, get) => ({
  logs: [],
  addLog(activity) {
    const timestamp = new Date();
    entryCount += 1;
    const entry = { ...activity, id: `log_${timestamp.getTime()}_${entryCount}`, timestamp };
    // The 101st entry pushes out the oldest.
    set(({ logs }) => ({ logs: [entry, ...logs].slice(0, LOG_LIMIT) }));
  },
  modifyLog(executionId, patch) {
    const { logs } = get();
    // Finds the newest entry if several share the id. Without a match the index is -1, which
    // yields undefined below.
    const index = logs.findIndex((entry) => entry.executionId === executionId);
    const entry = logs[index];
    if (!entry) return false;
    // Metadata is merged key by key, whereas other fields are replaced: `{ a: 1 }` patched with `{
    // b: 2 }` keeps both.
    const metadata = { ...entry.metadata, ...patch.metadata };
    set({ logs: logs.with(index, { ...entry, ...patch, metadata }) });
    return true;
  },
  clearLogs: () => set({ logs: [] }),
  clearLogsForProject: (projectId) =>
    set(({ logs }) => ({ logs: logs.filter((entry) => entry.projectId !== projectId) })),
  getRecentLogs: (count = 10) => get().logs.slice(0, count),
  getLogsForProject: (projectId, count = LOG_LIMIT) =>
    get()
      .logs.filter((entry) => entry.projectId === projectId)
      .slice(0, count),
}));

export const getActivityLogStore = activityLogStore.getState;
