/*
 * Builds the plain values that a chat task starts from, namely the blank task and its messages,
 * and derives the name, summary and running time from a task's fields.
 */
import { generateId } from '#page/foundation/ids.ts';
import type { ChatMessage, ChatTask } from './task-types.ts';

export function newTask(type?: ChatTask['type']): ChatTask {
  return {
    type,
    source: 'user',
    messages: [],
    summaryTask: '',
    taskInfo: [],
    taskRunning: [],
    taskAssigning: [],
    fileList: [],
    webViewUrls: [],
    activeAsk: '',
    askList: [],
    resolvedInteractionIds: [],
    progressValue: 0,
    isPending: false,
    activeWorkspace: 'workflow',
    hasMessages: false,
    activeAgent: '',
    status: 'pending',
    taskTime: 0,
    tokens: 0,
    elapsed: 0,
    hasWaitConfirm: false,
    cotList: [],
    selectedFile: null,
    snapshotsTemp: [],
    planDirty: false,
    autoConfirmDeadline: null,
    streamingDecomposeText: '',
    createdAt: Date.now(),
  };
}

/**
 * `more` is spread last, so a caller can replace the generated id as well as add fields.
 */
export function agentMessage(content: string, more: Partial<ChatMessage> = {}): ChatMessage {
  return { id: generateId(), role: 'agent', content, ...more };
}

export function userMessage(content: string, more: Partial<ChatMessage> = {}): ChatMessage {
  return { id: generateId(), role: 'user', content, ...more };
}

/** Splits "name|summary". */
export function splitSummary(summaryTask: string): { name: string; summary: string } {
  // Without a bar the whole text is the name and the summary is empty. "a|b|c" gives "a" and "b";
  // what follows a second bar is dropped.
  const [name = '', summary = ''] = summaryTask.split('|');
  return { name, summary };
}

/** How long a task has been running in total. */
export function getTaskElapsedMs(
  { elapsed, taskTime }: Pick<ChatTask, 'elapsed' | 'taskTime'>,
  now: number,
): number {
  // With 5000 elapsed, a start at 1000 and now at 4000, the total is 8000. A start later than now
  // adds nothing, and a `taskTime` of 0 leaves just the earlier time.
  const before = Number.isFinite(elapsed) ? Math.max(0, elapsed) : 0;
  return taskTime > 0 && Number.isFinite(taskTime) ? before + Math.max(0, now - taskTime) : before;
}
