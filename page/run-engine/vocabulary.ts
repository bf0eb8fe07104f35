import type { StepName } from '#api/run-stream.ts';
import type * as task from './chat/task-types.ts';

/** The steps of a task's stream. */
export const ChatStepName = {
  CONFIRMED: 'confirmed',
  NEW_TASK_STATE: 'new_task_state',
  END: 'end',
  WAIT_CONFIRM: 'wait_confirm',
  DECOMPOSE_TEXT: 'decompose_text',
  TO_SUB_TASKS: 'to_sub_tasks',
  PROJECT_METADATA: 'project_metadata',
  CREATE_AGENT: 'create_agent',
  TASK_STATE: 'task_state',
  ACTIVATE_AGENT: 'activate_agent',
  DEACTIVATE_AGENT: 'deactivate_agent',
  REQUEST_USAGE: 'request_usage',
  ASSIGN_TASK: 'assign_task',
  ACTIVATE_TOOLKIT: 'activate_toolkit',
  DEACTIVATE_TOOLKIT: 'deactivate_toolkit',
  TERMINAL: 'terminal',
  WRITE_FILE: 'write_file',
  ARTIFACT_MANIFEST: 'artifact_manifest',
  ARTIFACT_UPLOADED: 'artifact_uploaded',
  TODO_STATE: 'todo_state',
  CONTEXT_TOO_LONG: 'context_too_long',
  ERROR: 'error',
  ADD_TASK: 'add_task',
  REMOVE_TASK: 'remove_task',
  NOTICE: 'notice',
  ASK: 'ask',
  HUMAN_REPLY: 'human_reply',
  SYNC: 'sync',
  NOTICE_CARD: 'notice_card',
  FAILED: 'failed',
  AGENT_SUMMARY_END: 'agent_summary_end',
  AGENT_END: 'agent_end',
} as const satisfies Record<string, StepName>;
export type ChatStepName = StepName;

export const ChatTaskStatus = {
  RUNNING: 'running',
  FINISHED: 'finished',
  PENDING: 'pending',
  PAUSE: 'pause',
} as const satisfies Record<string, task.ChatTaskStatus>;
export type ChatTaskStatus = task.ChatTaskStatus;

export const SubtaskStatus = {
  COMPLETED: 'completed',
  FAILED: 'failed',
  SKIPPED: 'skipped',
  WAITING: 'waiting',
  RUNNING: 'running',
  BLOCKED: 'blocked',
  EMPTY: '',
} as const satisfies Record<string, task.SubtaskStatus>;
export type SubtaskStatus = task.SubtaskStatus;

export const AgentStatus = {
  RUNNING: 'running',
  COMPLETED: 'completed',
} as const satisfies Record<string, task.AgentStatus>;
export type AgentStatus = task.AgentStatus;

export const SessionMode = {
  WORKFORCE: 'workforce',
  SINGLE_AGENT: 'single-agent',
} as const satisfies Record<string, task.SessionMode>;
export type SessionMode = task.SessionMode;

export const ThinkingEffort = {
  LOW: 'low',
  MEDIUM: 'medium',
  HIGH: 'high',
  XHIGH: 'xhigh',
  MAX: 'max',
} as const;
export type ThinkingEffort = (typeof ThinkingEffort)[keyof typeof ThinkingEffort];

/** Of tasks, chats, projects, messages and queued items. */
export function generateId(): string {
  return `${Date.now()}-${Math.floor(Math.random() * 10_000)}`;
}

/**
 * The first value that says something: a text that isn't blank, as it stands, or a finite number.
 * The empty text when none does.
 */
export function firstText(...values: unknown[]): string {
  for (const value of values) {
    if (typeof value === 'string' && /\S/.test(value)) return value;
    if (typeof value === 'number' && Number.isFinite(value)) return String(value);
  }
  return '';
}
