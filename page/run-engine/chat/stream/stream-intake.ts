import { isRecord } from '#api/json.ts';
import type { StreamMessage } from '#page/foundation/requests/event-stream.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { ingestRunEvent, runEventIngressRegistry } from '../../events/index.ts';
import { asRecord, firstText } from '../../events/json-value.ts';
import { getProjects } from '../neighbours.ts';
import { handleStep } from '../steps/index.ts';
import { agentMessage, failureMessage, userMessage } from '../task/task.ts';
import { acceptDurableReplayEvent, durableEventToChatStep, type RawStep } from './journal-steps.ts';
import { advanceRunCursor, feedTask, type RunStream, taskOf, updateTaskOf } from './run-stream.ts';

/** Steps that still matter after a task has ended. */
const STEPS_AFTER_END = [
  'confirmed',
  'new_task_state',
  'end',
  'wait_confirm',
  'artifact_manifest',
  'artifact_uploaded',
  'project_metadata',
];

export async function takeMessage(run: RunStream, message: StreamMessage): Promise<void> {
  if (run.isJournal && message.event === 'replay_caught_up') {
    run.isFollowing = run.start.detachReplayAfterCatchUp === true;
    run.caughtUp.resolve();
    return;
  }
  let data: unknown;
  try {
    data = JSON.parse(message.data);
  } catch (error) {
    reportUnreadable(run, message, error);
    return;
  }
  const step = run.isJournal ? readEvent(run, data, message.id) : readStep(run, data);
  if (!step) return;

  if (run.type) noteTime(run, step);
  const task = taskOf(run);
  if (!task) {
    console.warn(`Task ${run.taskId} not found, ignoring SSE message for step: ${step.step}`);
    return;
  }
  if (task.status === 'finished' && !STEPS_AFTER_END.includes(step.step)) {
    console.log(`Ignoring SSE message for finished task ${run.taskId}, step: ${step.step}`);
    return;
  }
  await handleStep(run, step);
}

function reportUnreadable({ store }: RunStream, { data }: StreamMessage, error: unknown): void {
  console.error('Failed to parse SSE message:', error);
  console.error('Raw event.data:', data);
  const { create, updateTask } = store.getState();
  updateTask(create(), {
    hasWaitConfirm: true,
    messages: [agentMessage(translate('chat.server-message-parse-error'))],
  });
}

function readEvent(run: RunStream, event: unknown, messageId: string): RawStep | null {
  run.cursor = advanceRunCursor(run.cursor);
  if (!isRecord(event) || !acceptDurableReplayEvent(run.seenEvents, event, messageId)) return null;
  const projectId = typeof event.project_id === 'string' ? event.project_id : run.projectId;
  if (projectId) {
    try {
      runEventIngressRegistry.ingest(projectId, run.taskId, event, 'historical_rehydrate');
    } catch (error) {
      console.warn(`Could not take an event of run ${run.taskId} into its view:`, error);
    }
  }
  passOn(run, event, 'local_run');
  const step = durableEventToChatStep(event);
  if (!step) return null;
  run.stepCount += 1;
  const timelineSequence = Number(event.sequence) || run.cursor.sequence;
  return { ...step, timelineSequence };
}

function readStep(run: RunStream, value: unknown): RawStep | null {
  if (!isRecord(value)) return null;
  if (value.error !== undefined && value.step === undefined) {
    endUnplayable(run, value.error);
    return null;
  }
  if (typeof value.step !== 'string') return null;
  const step = value as unknown as RawStep;
  const data = asRecord(step.data);
  const runId = selectStreamRunId(run, step.step, data);
  if (runId !== run.cursor.runId) {
    const question = firstText(data.content, data.question);
    switchStreamTask(run, runId, question, step.step === 'new_task_state');
  }
  run.cursor = advanceRunCursor(run.cursor, runId);
  passOn(run, value, 'legacy_chat');
  return { ...step, timelineSequence: run.cursor.sequence };
}

function passOn(run: RunStream, raw: unknown, transport: 'local_run' | 'legacy_chat'): void {
  const { projectId, cursor } = run;
  if (projectId) ingestRunEvent({ raw, projectId, transport, ...cursor });
}

function endUnplayable(run: RunStream, error: unknown): void {
  const reason = typeof error === 'string' ? error : translate('chat.replay-data-unavailable');
  updateTaskOf(run, ({ messages }) => ({
    isPending: false,
    status: 'finished',
    messages: [...messages, failureMessage(reason)],
  }));
}

/** The page announces the next task; the backend says when it starts. */
function selectStreamRunId(
  { store, cursor, type, isFirstConfirmDue }: RunStream,
  step: string,
  data: Record<string, unknown>,
): string {
  // Announced tasks don't concern playbacks, or runs that have only just started.
  if (type || isFirstConfirmDue) return cursor.runId;
  const { nextTaskId } = store.getState();
  const isNext = step === 'confirmed' || (step === 'new_task_state' && data.task_id === nextTaskId);
  return nextTaskId && isNext ? nextTaskId : cursor.runId;
}

function switchStreamTask(
  run: RunStream,
  runId: string,
  question: string,
  mayCreate: boolean,
): void {
  if (runId === run.taskId) return;
  const { projectId } = run;
  const { getActiveChatStore, appendInitChatStore } = getProjects();
  const active = projectId ? getActiveChatStore(projectId) : null;
  const holder = [run.store, active].find((store) => store?.getState().tasks[runId]);
  const made = !holder && mayCreate && projectId ? appendInitChatStore(projectId, runId) : null;
  const store = holder ?? made?.chatStore;
  if (!store) return;

  const { tasks, updateTask, setActiveTaskId } = store.getState();
  const messages = tasks[runId]?.messages ?? [];
  if (question && !messages.some(({ role }) => role === 'user')) {
    // The message may have been added to the stream's previous task.
    const said = taskOf(run)?.messages.findLast(
      ({ role, content }) => role === 'user' && content === question,
    );
    if (said) run.store.getState().removeMessage(run.taskId, said.id);
    store.getState().addMessage(runId, said ?? userMessage(question));
  }
  setActiveTaskId(runId);
  updateTask(runId, { isPending: true, hasMessages: true });
  feedTask(run, store, runId);
}

function noteTime(run: RunStream, { timestamp, created_at }: RawStep): void {
  const time = stepTimestampMs(timestamp) ?? stepTimestampMs(created_at);
  if (time === undefined) return;
  run.firstStepAt ??= time;
  run.lastStepAt = time;
}

function stepTimestampMs(value: unknown): number | undefined {
  if (typeof value === 'number') return value < 1e12 ? value * 1000 : value;
  const time = typeof value === 'string' ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? undefined : time;
}
