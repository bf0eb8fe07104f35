/*
 * Turns a recorded event stream from the cloud into steps of a task's transcript. play() reads the
 * stream and hands each step with its time to a callback; the player from createPlayer() puts it
 * into the current task and opens another when the recording moves on to a further question.
 * loadFromCloud() joins the two and ends the task with the status it was given. Taking a step
 * doesn't show the task, except where one task gives way to the next, so callers decide when to
 * call show().
 */
import type { StoredSnapshot } from '#api/cloud.ts';
import { isRecord } from '#api/json.ts';
import type { StepName } from '#api/run-stream.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { asRecord, firstText, stringOf } from '#page/foundation/json-value.ts';
import { cloudGet, getCloudBaseUrl } from '#page/foundation/requests/cloud.ts';
import { localEventStream } from '#page/foundation/requests/event-stream.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { readJson } from '#page/foundation/requests/read-json.ts';
import { listOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { stepTimestampMs } from '../events/run-event.ts';
import type { ChatStore } from './chat-state.ts';
import { getNotices } from './neighbours.ts';
import { requireEventStream } from './stream/admission-error.ts';
import { TASK_STOPPED_SUMMARY } from './task/history-status.ts';
import { findRecorded, openRecorded, showTask } from './task/recorded-tasks.ts';
import type { AgentWebview, DurableRunStatus } from './task/task-types.ts';
import type { TaskRecord } from './transcript/task-record.ts';

/** Builds a task from the steps that the cloud has of it. Fails when it has none. */
export async function loadFromCloud(
  chat: ChatStore,
  record: TaskRecord,
  status: DurableRunStatus,
): Promise<void> {
  const { taskId } = record;
  const { token } = getAuthStore();
  const path = at('/api/v1/chat/steps/playback/{taskId}', { taskId }, { delay_time: 0 });
  const headers = token ? { Authorization: `Bearer ${token}` } : undefined;
  const player = createPlayer(chat, record);
  await play({ path, extraHeaders: headers, taskId }, player.take);
  // Reached only if play() resolved. A refused or broken recording throws before this, and the
  // task gets no end here.
  player.end(status);
}

type TakeStep = (step: StepName, data: unknown, at: number) => void;

interface Recording {
  path: string;
  extraHeaders?: Record<string, string>;
  /** The task's id where it was recorded. */
  taskId: string;
  signal?: AbortSignal;
}

/** Resolves when the recording ends or is aborted. */
export async function play(recording: Recording, take: TakeStep): Promise<void> {
  const { path, extraHeaders, taskId, signal } = recording;
  const cloud = getCloudBaseUrl();
  // Fetched before the stream opens, because the step that creates the browser agent is given its
  // pictures as it passes.
  const snapshots = await cloudGet('/api/v1/chat/snapshots', { api_task_id: taskId });
  const views = recordedViews(listOf(snapshots), cloud);
  // An error told inside the stream is kept until the stream has closed, so steps around it are
  // still taken. A later error replaces an earlier one.
  let refusal: unknown;
  await localEventStream({
    url: cloud + path,
    method: 'GET',
    extraHeaders,
    signal,
    onopen: requireEventStream,
    onmessage({ data: text }) {
      if (!text) return;
      const message: unknown = readJson(text);
      if (!isRecord(message)) return;
      const { step, data, error, timestamp, created_at } = message;
      if (typeof step === 'string') {
        // The recorded time comes first, so that durations are those of the original run; the
        // present is used only when neither field gives a time.
        const time = stepTimestampMs(timestamp) ?? stepTimestampMs(created_at) ?? Date.now();
        take(step as StepName, withRecordedViews(step, data, views), time);
      } else if (error !== undefined) refusal = error;
    },
    onerror(error) {
      throw error;
    },
  });
  if (refusal === undefined) return;
  throw new Error(stringOf(refusal) ?? translate('chat.replay-data-unavailable'));
}

/** One recording may hold several tasks, each begun by a confirmed message. */
export function createPlayer(chat: ChatStore, first: TaskRecord) {
  // These variables move on together during a recording. The functions below read them at each
  // call and must not hold on to an earlier task.
  let record = first;
  let task = openRecorded(chat, record);
  let lastAt = first.createdAt;
  let confirmations = 0;

  function change(fields: Partial<TaskRecord>): void {
    record = { ...record, ...fields };
    task = openRecorded(chat, record);
  }
  // Compares the object and not just the id, so a different task now kept under the same id isn't
  // touched either.
  function show(): void {
    // The user may have deleted it.
    if (findRecorded(task.taskId) === task) showTask(task);
  }
  function end(status: DurableRunStatus): void {
    // The end bears the time of the last step, or the record's creation time if there was none,
    // and not the time of playing.
    task.transcript.takeJournaled('attempt:ended', { status }, lastAt);
    show();
  }
  function fail(text: string): void {
    change({ notice: { text, isFailure: true } });
    show();
    // The chat leaves out a task in which nothing was asked.
    if (!record.question) getNotices().error(text);
  }
  const take: TakeStep = (step, data, time) => {
    if (step === 'confirmed') {
      confirmations += 1;
      const question = firstText(asRecord(data).question);
      // With the first id "x", the first confirmed message stays in "x" and at most fills in a
      // missing question. The second ends "x" as completed and opens "x:2", created at the first
      // time plus 2; the third opens "x:3". The growing times keep the tasks in order.
      if (confirmations > 1) {
        end('completed');
        change({
          taskId: `${first.taskId}:${confirmations}`,
          createdAt: first.createdAt + confirmations,
          question,
          attaches: [],
        });
      } else if (!record.question) change({ question });
    }
    // Must come after the branch above: the task that ends there takes the time of its own last
    // step, not that of the message that begins the next one.
    lastAt = time;
    task.transcript.takeJournaled(step, data, time);
  };
  /** As if the agents had been stopped at this point. */
  function stop(): void {
    take('end', TASK_STOPPED_SUMMARY, lastAt);
    show();
  }
  // The id is given as a function because it changes when a further task begins.
  return { take, end, stop, fail, show, taskId: () => task.taskId };
}

/** Gives the browser agent of a recorded task the pictures that were taken of its pages. */
function withRecordedViews(step: string, data: unknown, recorded_views: AgentWebview[]): unknown {
  const agent = asRecord(data);
  const isBrowser = step === 'create_agent' && agent.agent_name === 'browser_agent';
  return isBrowser ? { ...agent, recorded_views } : data;
}

/** Uses the last picture of each subtask. */
function recordedViews(snapshots: StoredSnapshot[], cloud: string): AgentWebview[] {
  // For a repeated key a Map keeps the last value but the first position: snapshots of subtasks a,
  // b, a give the third picture, then the second. This relies on the snapshots arriving oldest
  // first.
  const last = new Map(snapshots.map((snapshot) => [snapshot.zarno_task_id, snapshot]));
  return [...last.values()].map((snapshot) => {
    const { id, zarno_task_id, browser_url } = snapshot;
    const { image_path } = snapshot as { image_path?: string };
    const picture = snapshot.image_url || image_path || '';
    // "/public/a.png" gets the cloud's address in front, a full address stays as it is, and a
    // missing picture stays empty.
    const img = picture.startsWith('/') && picture.includes('/public') ? cloud + picture : picture;
    return { id: String(id), img, processTaskId: zarno_task_id, url: browser_url };
  });
}
