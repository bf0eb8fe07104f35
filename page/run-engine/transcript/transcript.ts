import type { StepName } from '#api/run-stream.ts';
import type { ChatTask, DurableRunStatus } from '../chat/task/task-types.ts';
import { foldStep } from './folds/index.ts';
import { findPlan, startPlan } from './folds/plan.ts';
import { createStepNamer, type RunStep } from './run-step.ts';
import { presentTask, type TaskRecord, taskOfRecord } from './task-record.ts';

/**
 * What happened in one task, told once. Its run is heard of in two ways: the live stream is quick and may
 * break, the journal is complete and may lag. What both tell has one name, so it counts once; where they
 * differ, the journal's order holds.
 */
export class Transcript {
  private readonly steps: RunStep[] = [];
  private readonly places = new Map<string, number>();
  private readonly nameLive = createStepNamer();
  private readonly nameJournaled = createStepNamer();
  /** So many steps from the beginning are in their final order. */
  private settled = 0;
  private folded: ChatTask;
  private runStatus: DurableRunStatus | undefined;
  private shown: ChatTask | undefined;

  constructor(private record: TaskRecord) {
    this.folded = taskOfRecord(record);
  }

  get task(): ChatTask {
    this.shown ??= presentTask(this.folded, this.record, this.runStatus);
    return this.shown;
  }

  /** A step of the live stream. Returns whether it is news. */
  takeLive(step: StepName, data: unknown, at = Date.now()): boolean {
    const key = this.nameLive(step, data);
    if (this.places.has(key)) return false;
    this.append({ step, data, key, at, order: 0 });
    return true;
  }

  /** A step of the journal, which tells them in order. Returns whether it is news. */
  takeJournaled(step: StepName, data: unknown, at: number): boolean {
    const key = this.nameJournaled(step, data);
    const place = this.places.get(key);
    if (place !== undefined) {
      this.settled = Math.max(this.settled, place + 1);
      return false;
    }
    const news = { step, data, key, at, order: 0 };
    if (this.settled === this.steps.length) this.append(news);
    else {
      // The live stream has missed it.
      this.steps.splice(this.settled, 0, news);
      this.rebuild();
    }
    this.settled += 1;
    return true;
  }

  /** The user has answered, saved, started, paused or stopped something. */
  changeRecord(record: TaskRecord): void {
    const before = this.record;
    this.record = record;
    this.shown = undefined;
    const isSame =
      record.question === before.question &&
      record.attaches === before.attaches &&
      record.plan?.startedAt === before.plan?.startedAt;
    if (!isSame) this.rebuild();
    else this.takeAnswers();
  }

  setRunStatus(status: DurableRunStatus | undefined): void {
    if (status === this.runStatus) return;
    this.runStatus = status;
    this.shown = undefined;
  }

  private append(step: RunStep): void {
    this.places.set(step.key, this.steps.length);
    this.steps.push(step);
    this.fold(step, this.steps.length);
  }

  private rebuild(): void {
    this.folded = taskOfRecord(this.record);
    this.places.clear();
    for (const [index, step] of this.steps.entries()) {
      this.places.set(step.key, index);
      this.fold(step, index + 1);
    }
  }

  private fold(step: RunStep, order: number): void {
    const before = this.folded;
    this.folded = foldStep(before, { ...step, order });
    if (this.folded === before) return;
    this.shown = undefined;
    if (step.step === 'to_sub_tasks') this.takePlan();
    if (step.step === 'ask') this.takeAnswers();
  }

  private takePlan(): void {
    const { plan } = this.record;
    if (!plan || findPlan(this.folded)?.isConfirm !== false) return;
    const { subtasks, startedAt } = plan;
    this.folded = startedAt
      ? { ...this.folded, ...startPlan(this.folded, startedAt, subtasks) }
      : { ...this.folded, taskInfo: subtasks };
  }

  /** Answers that were given here, as long as the journal hasn't told them. */
  private takeAnswers(): void {
    for (const { interactionId, text, at } of this.record.answers) {
      const isAsked = this.places.has(`ask:${interactionId}`);
      if (!isAsked || this.folded.resolvedInteractionIds.includes(interactionId)) continue;
      const key = `human_reply:${interactionId}`;
      const data = { interaction_id: interactionId, reply: text };
      const step: RunStep = { step: 'human_reply', data, key, at, order: this.steps.length };
      this.folded = foldStep(this.folded, step);
      this.shown = undefined;
    }
  }
}
