import { setTimeout as sleep } from 'node:timers/promises';
import type { ChatStep, StepData, StepName } from '#api/run-stream.ts';
import type { Work } from '../runs/conductor.ts';
import type { NewEvent } from '../runs/journal.ts';
import type { Run } from '../runs/run.ts';

type ScriptedStep =
  | (ChatStep & { afterMs?: number })
  | { event: NewEvent; afterMs?: number }
  | { waitFor: 'start' | 'human-reply' | 'skip' | 'resume'; afterMs?: number };

/** What the next run should do in a test. */
export interface Script {
  steps: ScriptedStep[];
  /** Makes a long run out of a few steps. */
  repeat?: number;
}

/** Lets a run follow a script, if there is one, instead of doing its own work. */
export class ScriptedWork {
  private scripts: Script[] = [];

  constructor(private readonly ownWork: Work) {}

  next(script: Script): void {
    this.scripts.push(script);
  }

  forget(): void {
    this.scripts = [];
  }

  async work(run: Run): Promise<void> {
    const script = this.scripts.shift();
    if (!script) return this.ownWork(run);
    const follower = new ScriptFollower(run);
    for (let round = 0; round < (script.repeat ?? 1); round++) {
      for (const step of script.steps) await follower.follow(step);
    }
  }
}

class ScriptFollower {
  /** The user may respond before the script waits for it. */
  private started: Promise<unknown> | undefined;
  private answered: Promise<unknown> | undefined;

  constructor(private readonly run: Run) {}

  async follow(step: ScriptedStep): Promise<void> {
    const { run } = this;
    // Stopping the run ends the pause.
    if (step.afterMs) {
      await sleep(step.afterMs, undefined, { signal: run.signal }).catch(() => {});
    }
    run.signal.throwIfAborted();
    if ('event' in step) {
      run.record(step.event);
    } else if ('waitFor' in step) {
      await this.waitFor(step.waitFor);
    } else if (step.step === 'to_sub_tasks') {
      this.started = run.confirmPlan(step.data.sub_tasks, step.data.summary_task);
      // It only matters whether this fails if the script waits for it.
      this.started.catch(() => {});
    } else if (step.step === 'ask') {
      this.answered = run.answerTo({ ...step.data, run_id: run.id });
      this.answered.catch(() => {});
    } else {
      run.step(step.step as StepName, step.data as StepData[StepName]);
    }
  }

  private async waitFor(what: 'start' | 'human-reply' | 'skip' | 'resume'): Promise<void> {
    if (what === 'start') await this.started;
    if (what === 'human-reply') await this.answered;
    if (what === 'skip') await this.run.untilSkipped();
    if (what === 'resume') {
      this.run.pause();
      await this.run.mayGoOn();
    }
  }
}
