import { journalAfter, onRunJournal } from '../../events/run-journals.ts';
import { actOnStep } from '../reporting/run-effects.ts';
import { findRecorded, type RecordedTask, showTask } from '../task/recorded-tasks.ts';
import type { RunStep } from '../transcript/run-step.ts';
import { answerPieceOf, stepOfEvent } from './journal-steps.ts';

/** The plan is shown about sixty times a second while it is being written, however fast it comes. */
const PLAN_TEXT_MS = 16;

const writtenPlans = new Set<string>();

/** Applies a step of the live stream to its task, and carries out its effects on this page. */
export function takeLiveStep(task: RecordedTask, step: RunStep['step'], data: unknown): void {
  const { taskId, transcript } = task;
  if (!transcript.takeLive(step, data)) return;
  if (step === 'decompose_text') {
    if (writtenPlans.has(taskId)) return;
    writtenPlans.add(taskId);
    setTimeout(() => {
      writtenPlans.delete(taskId);
      if (findRecorded(taskId) === task) showTask(task);
    }, PLAN_TEXT_MS);
    return;
  }
  showTask(task);
  void actOnStep(task, { step, data });
}

/** Applies new events of the run's journal to its task. Only live ones have effects on this page. */
export function takeJournal(task: RecordedTask, isLive = false): void {
  const { transcript } = task;
  const news = [];
  for (const event of journalAfter(task.taskId, task.lastSequence)) {
    task.lastSequence = event.sequence;
    const piece = answerPieceOf(event);
    if (piece) transcript.takePiece(piece);
    const told = stepOfEvent(event);
    if (!told) continue;
    const { step, data, at } = told;
    if (transcript.takeJournaled(step, data, at) && isLive) news.push({ step, data });
  }
  showTask(task);
  for (const step of news) void actOnStep(task, step);
}

onRunJournal((runId, isLive) => {
  const task = findRecorded(runId);
  if (task) takeJournal(task, isLive);
});
