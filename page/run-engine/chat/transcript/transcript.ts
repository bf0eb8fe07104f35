import { asRecord, isSameJson } from '#page/foundation/json-value.ts';
import { keepLists } from '../task/growing-lists.ts';
import type { ChatMessage, ChatTask } from '../task/task-types.ts';
import { foldStep, isTooLate } from './fold-step.ts';
import { findPlan, startPlan } from './folds/plan.ts';
import { createStepNamer, interactionIdOfAsk, type RunStep } from './run-step.ts';
import { presentTask, type TaskRecord, taskOfRecord } from './task-record.ts';

type StepKind = RunStep['step'];

/** A part of an answer that is being written. */
export interface AnswerPiece {
  /** Of the message. */
  id: string;
  text: string;
  /** Whether it follows on the pieces before it; else the answer begins anew. */
  isMore: boolean;
}

/**
 * The steps of one task, each of them once. They arrive in two ways: the live stream is fast but may break,
 * the journal is complete but may lag. A step has the same name in both, so it counts once. Where their order
 * differs, the journal's holds.
 */
export class Transcript {
  private readonly steps: RunStep[] = [];
  private readonly places = new Map<string, number>();
  private nameLive = createStepNamer();
  private readonly nameJournaled = createStepNamer();
  /** This many steps from the beginning are in their final order. */
  private settled = 0;
  private folded: ChatTask;
  private shown: ChatTask | undefined;
  /** Questions whose answer from the record is in the task. */
  private answered = new Set<string>();
  private draft: ChatMessage | undefined;
  /** Ids of the messages that a step has told as a whole. */
  private readonly whole = new Set<unknown>();

  constructor(private record: TaskRecord) {
    this.folded = taskOfRecord(record);
  }

  get task(): ChatTask {
    this.shown ??= this.present();
    return this.shown;
  }

  private present(): ChatTask {
    keepLists();
    const task = presentTask(this.folded, this.record);
    const isWriting = task.status !== 'finished' && !task.hasWaitConfirm;
    if (!isWriting || !this.draft?.content) return task;
    // Whoever answers doesn't go on with a plan.
    return { ...task, answerDraft: this.draft, streamingDecomposeText: '' };
  }

  /** Only the journal has the pieces of an answer; the step that tells the whole may come first. */
  takePiece({ id, text, isMore }: AnswerPiece): void {
    if (this.whole.has(id)) return;
    const before = isMore && this.draft?.id === id ? this.draft.content : '';
    this.draft = { id, role: 'agent', content: before + text };
    this.shown = undefined;
  }

  /** The live stream was opened again, and repeats the run from its beginning. */
  restartLive(): void {
    this.nameLive = createStepNamer();
  }

  /** Takes a step of the live stream. Returns whether it is news. */
  takeLive(step: StepKind, data: unknown, at = Date.now()): boolean {
    this.endDraft(step, data);
    const key = this.nameLive(step, data);
    if (this.places.has(key)) return false;
    const isNews = !isTooLate(this.folded, step);
    this.append({ step, data, key, at, order: 0 });
    return isNews;
  }

  /** Takes a step of the journal, which has them in order. Returns whether it is news. */
  takeJournaled(step: StepKind, data: unknown, at: number): boolean {
    this.endDraft(step, data);
    const key = this.nameJournaled(step, data);
    const place = this.places.get(key);
    if (place !== undefined) {
      this.settled = Math.max(this.settled, place + 1);
      return false;
    }
    // The agents have already ended the task themselves.
    const { status, durableRunStatus } = this.folded;
    const isOver = status === 'finished' && durableRunStatus !== 'interrupted';
    if (step === 'attempt:ended' && isOver) return false;

    const end = step === 'attempt:ended' ? asRecord(data) : {};
    const isTimeUnknown = end.status === 'interrupted' && !end.isTimeKnown;
    const last = isTimeUnknown ? this.steps[this.settled - 1] : undefined;
    const shownAnswer = this.findShownAnswer({ step, key });
    const isNews = !isTooLate(this.folded, step) && !shownAnswer;
    const news = { step, data, key, at: last?.at ?? at, order: 0 };
    // The record may only know that the question is closed. Approvals have no words anyway.
    const { reply, decision } = asRecord(step === 'human_reply' ? data : null);
    const isMissing = shownAnswer?.text === '' && (reply || asRecord(decision).option_id);
    if (this.settled === this.steps.length && !isMissing) this.append(news);
    else {
      // The live stream doesn't have this step.
      this.steps.splice(this.settled, 0, news);
      this.rebuild();
    }
    this.settled += 1;
    return isNews;
  }

  /** The user has answered, saved, started, paused or stopped something. */
  changeRecord(record: TaskRecord): void {
    const before = this.record;
    if (record === before) return;
    this.record = record;
    this.shown = undefined;
    const isLonger =
      record.question === before.question &&
      // Another tab's record is a copy.
      isSameJson(record.attaches, before.attaches) &&
      isSamePlan(record.plan, before.plan) &&
      before.answers.every(({ askId, text }, index) => {
        const now = record.answers[index];
        return now?.askId === askId && now.text === text;
      });
    if (isLonger) this.takeAnswers();
    else this.rebuild();
  }

  private endDraft(step: StepKind, data: unknown): void {
    const { message_id: id } = asRecord(data);
    if (id) this.whole.add(id);
    if (!this.draft || (id !== this.draft.id && step !== 'attempt:begun')) return;
    this.draft = undefined;
    this.shown = undefined;
  }

  private append(step: RunStep): void {
    this.places.set(step.key, this.steps.length);
    this.steps.push(step);
    this.fold(step, this.steps.length);
  }

  private rebuild(): void {
    this.folded = taskOfRecord(this.record);
    this.shown = undefined;
    this.places.clear();
    this.answered.clear();
    for (const [index, step] of this.steps.entries()) {
      this.places.set(step.key, index);
      this.fold(step, index + 1);
    }
  }

  /** If the step is an answer that the task already has from the record, returns that. */
  private findShownAnswer({ step, key }: Pick<RunStep, 'step' | 'key'>) {
    const askId = key.replace('human_reply', 'ask');
    if (step !== 'human_reply' || !this.answered.has(askId)) return undefined;
    return this.record.answers.find((answer) => answer.askId === askId);
  }

  private fold(step: RunStep, order: number): void {
    // Kept nevertheless, because the record may withdraw its answer.
    if (this.findShownAnswer(step)) return;
    const before = this.folded;
    this.folded = foldStep(before, { ...step, order });
    if (this.folded === before) return;
    this.shown = undefined;
    if (step.step === 'to_sub_tasks') this.takePlan(step);
    if (step.step === 'ask') this.takeAnswers();
    if (this.record.isPlayback && before.status !== 'finished') {
      // Its clock follows the recording.
      const elapsed = Math.max(0, step.at - (this.steps[0]?.at ?? step.at));
      this.folded = { ...this.folded, taskTime: 0, elapsed };
    }
  }

  private takePlan({ at }: RunStep): void {
    const { plan, isPlayback } = this.record;
    const waiting = findPlan(this.folded);
    if (waiting?.isConfirm !== false) return;
    if (isPlayback) this.folded = { ...this.folded, ...startPlan(this.folded, at) };
    if (plan?.id !== waiting.id) return;
    const { subtasks, startedAt } = plan;
    this.folded = startedAt
      ? { ...this.folded, ...startPlan(this.folded, startedAt, subtasks) }
      : { ...this.folded, taskInfo: subtasks };
  }

  /** Adds the answers that were given here and aren't in the journal yet. */
  private takeAnswers(): void {
    for (const { askId, text, at } of this.record.answers) {
      if (this.answered.has(askId) || !this.places.has(askId)) continue;
      const key = askId.replace('ask', 'human_reply');
      // The journal has the answer.
      if (!text && this.steps.some((step) => step.key === key)) continue;
      this.answered.add(askId);
      const id = interactionIdOfAsk(askId);
      const data = { ...(id && { interaction_id: id }), reply: text };
      const step: RunStep = { step: 'human_reply', data, key, at, order: this.steps.length };
      this.folded = foldStep(this.folded, step);
      this.shown = undefined;
    }
  }
}

function isSamePlan(one: TaskRecord['plan'], other: TaskRecord['plan']): boolean {
  return one?.startedAt === other?.startedAt && isSameJson(one?.subtasks, other?.subtasks);
}
