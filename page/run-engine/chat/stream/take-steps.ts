import { journalAfter, onRunJournal } from '../../events/run-journals.ts';
import { actOnStep } from '../reporting/run-effects.ts';
import { findRecorded, type RecordedTask, showTask } from '../task/recorded-tasks.ts';
import type { RunStep } from '../transcript/run-step.ts';
import { answerPieceOf, stepOfEvent } from './journal-steps.ts';

/** Steps that agents may take by the thousand. */
const FREQUENT: readonly RunStep['step'][] = [
  'decompose_text',
  'activate_agent',
  'deactivate_agent',
  'activate_toolkit',
  'deactivate_toolkit',
  'terminal',
  'write_file',
  'notice',
  'request_usage',
];
const SHOW_MS = 16;
const waiting = new Set<RecordedTask>();

/** Applies a step of the live stream to its task, and carries out its effects on this page. */
export function takeLiveStep(task: RecordedTask, step: RunStep['step'], data: unknown): void {
  if (!task.transcript.takeLive(step, data)) return;
  if (FREQUENT.includes(step)) showSoon(task);
  else showTask(task);
  void actOnStep(task, { step, data });
}

/** Applies new events of the run's journal to its task. Only live ones have effects on this page. */
export function takeJournal(task: RecordedTask, isLive = false): void {
  const { transcript } = task;
  const news = [];
  let canWait = isLive;
  for (const event of journalAfter(task.taskId, task.lastSequence)) {
    task.lastSequence = event.sequence;
    const piece = answerPieceOf(event);
    if (piece) transcript.takePiece(piece);
    const told = stepOfEvent(event);
    if (!told) continue;
    const { step, data, at } = told;
    canWait &&= FREQUENT.includes(step);
    if (transcript.takeJournaled(step, data, at) && isLive) news.push({ step, data });
  }
  if (canWait) showSoon(task);
  else showTask(task);
  for (const step of news) void actOnStep(task, step);
}

/** About sixty times a second, however fast the steps come: showing a long task takes a while. */
function showSoon(task: RecordedTask): void {
  if (waiting.has(task)) return;
  waiting.add(task);
  setTimeout(() => {
    waiting.delete(task);
    if (findRecorded(task.taskId) === task) showTask(task);
  }, SHOW_MS);
}

onRunJournal((runId, isLive) => {
  const task = findRecorded(runId);
  if (task) takeJournal(task, isLive);
});
