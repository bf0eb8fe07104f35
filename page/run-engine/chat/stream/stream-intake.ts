import { isRecord } from '#api/json.ts';
import type { StepName } from '#api/run-stream.ts';
import { generateId } from '#page/foundation/ids.ts';
import { asRecord, firstText } from '#page/foundation/json-value.ts';
import type { StreamMessage } from '#page/foundation/requests/event-stream.ts';
import { readJson } from '#page/foundation/requests/read-json.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { runEventIngressRegistry } from '../../events/index.ts';
import { reportExecutionStatus } from '../reporting/execution-report.ts';
import { createHistory } from '../reporting/run-history.ts';
import { beginTask, findRecorded } from '../task/recorded-tasks.ts';
import { agentMessage } from '../task/task.ts';
import { getTaskRecord } from '../transcript/task-records.ts';
import { feedTask, type RunStream, releaseStream } from './run-stream.ts';
import { takeLiveStep } from './take-steps.ts';

/** Takes a message of the stream that carries a session's tasks. */
export function takeMessage(run: RunStream, { data: text }: StreamMessage): void {
  if (!text) return;
  let message: unknown;
  try {
    message = readJson(text);
  } catch (error) {
    reportUnreadable(run, text, error);
    return;
  }
  if (!isRecord(message)) return;
  // A failure may come without a step around it.
  const isBareFailure = message.error !== undefined && message.step === undefined;
  const { step, data } = isBareFailure
    ? { step: 'error', data: { message: firstText(message.error) } }
    : message;
  if (typeof step !== 'string') return;
  chooseTask(run, step, asRecord(data));
  const task = findSubject(run, step, asRecord(data));
  // Steps of a resumed task come from the journal, which has them all. This stream has only the new ones.
  if (!task || task.taskId === run.resumedTaskId) return;
  takeLiveStep(task, step as StepName, data);
  // Asking the transcript after each step would make it copy its lists each time.
  if (run.chat.getState().tasks[run.taskId]?.status === 'finished') releaseStream(run);
}

function reportUnreadable({ chat }: RunStream, text: string, error: unknown): void {
  console.error('Failed to parse SSE message:', error);
  console.error('Raw event.data:', text);
  const { create, updateTask } = chat.getState();
  updateTask(create(), {
    hasWaitConfirm: true,
    messages: [agentMessage(translate('chat.server-message-parse-error'))],
  });
}

/** A task may get its name when the next one has already begun. */
function findSubject({ taskId }: RunStream, step: string, data: Record<string, unknown>) {
  const named = step === 'project_metadata' && typeof data.task_id === 'string' && data.task_id;
  return (named && findRecorded(named)) || findRecorded(taskId);
}

/** The backend says which task follows; else it is the one that the page has announced. */
function chooseTask(run: RunStream, step: string, data: Record<string, unknown>): void {
  if (step === 'new_task_state' && typeof data.task_id === 'string') {
    goOnWith(run, data.task_id, firstText(data.content));
    run.isConfirmDue = true;
  }
  if (step !== 'confirmed') return;
  if (!run.isConfirmDue) {
    const { nextTaskId } = run.chat.getState();
    goOnWith(run, nextTaskId ?? generateId(), firstText(data.question, run.start.question));
  }
  run.isConfirmDue = false;
}

function goOnWith(run: RunStream, taskId: string, question: string): void {
  if (taskId === run.taskId) return;
  const { chat, projectId, sessionMode } = run;
  if (!findRecorded(taskId)) {
    void beginTask(chat, {
      taskId,
      projectId,
      createdAt: Date.now(),
      question,
      attaches: [],
      sessionMode,
      answers: [],
    });
  }
  feedTask(run, taskId);
  const { nextTaskId, setActiveTaskId, setNextTaskId } = chat.getState();
  setActiveTaskId(taskId);
  // A later task or another stream must not use the announced id again.
  if (nextTaskId === taskId) setNextTaskId(null);
  runEventIngressRegistry.ensureLocal(projectId, taskId);
  const task = findRecorded(taskId);
  // A reopened stream announces its tasks again.
  if (!task || getTaskRecord(taskId)?.historyId) return;
  // The cloud gets it later, if it doesn't take it now.
  createHistory(run).catch(() => {});
  void reportExecutionStatus(task, 'running');
}
