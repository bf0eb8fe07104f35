import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { ChatRunRequest, InteractionDecision, PendingInteraction } from '#api/backend.ts';
import {
  type ArtifactManifest,
  type Ask,
  type ChatStep,
  eventTypeOfStep,
  type RunStatus,
  type StepData,
  type StepName,
  type Subtask,
} from '#api/run-stream.ts';
import { unlessAborted } from '#api/unless-aborted.ts';
import { PASTED_PREFIX } from '#disk/folder-names.ts';
import { AnswerDraft } from './answer-draft.ts';
import { fitEvent } from './fit-event.ts';
import type { Journal, NewEvent } from './journal.ts';
import type { RunStore, StoredRun } from './run-store.ts';
import type { Session } from './session.ts';

export interface Answer {
  reply?: string;
  decision?: InteractionDecision['decision'];
}

/** Who asks, and for which subtask. */
export type Asker = Pick<Ask, 'agent' | 'process_task_id'>;

interface OpenAsk {
  ask: Ask;
  answer(answer: Answer): void;
}

/** The steps that tell what came of the work. */
const OUTCOME = new Set<StepName>(['artifact_manifest', 'wait_confirm', 'end']);
/** How exactly the working time is known of a run that is killed with the program. */
const SIGN_OF_LIFE_MS = 1000;

/** Thrown in a run that is stopped early. */
export class Stopped extends Error {
  constructor(readonly why: 'skipped' | 'cancelled' | 'interrupted') {
    super('The task was stopped');
  }
}

/**
 * One task in progress. It reports to the session's stream and the run's journal, and receives what
 * the user does.
 */
export class Run {
  private readonly stopping = new AbortController();
  private readonly asks = new Map<string, OpenAsk>();
  private readonly answeredAsks = new Set<string>();
  /** What each request has answered, as JSON. */
  private readonly takenRequests = new Map<string, string>();
  private readonly journal: Journal;
  private plan: Subtask[] = [];
  private beginWork: ((plan: Subtask[]) => void) | null = null;
  private going: Promise<void> | null = null;
  private goOn: (() => void) | null = null;
  private tellSkip: (() => void) | null = null;
  private startedAt = Date.now();
  private signsOfLife: NodeJS.Timeout | undefined;
  private hasFailed = false;
  /** The ids of those that haven't been repeated with success. */
  private readonly failedSubtasks = new Set<string>();

  /** From now on, a full disk keeps nothing from being told: otherwise nobody would learn what came of the work. */
  isEnding = false;

  /** How often the user has made the agents wait. They may have used the agents' browser meanwhile. */
  pauses = 0;

  /** Aborts with a `Stopped`. */
  readonly signal = this.stopping.signal;

  /** The answer that is being written. */
  readonly draft = new AnswerDraft(
    (event) => this.record(event),
    () => this.going,
  );

  constructor(
    readonly request: ChatRunRequest,
    private readonly runs: RunStore,
    private readonly session: Session,
    /** The page's authorization for the cloud. Never stored on disk. */
    readonly authorization: string | null,
  ) {
    this.journal = runs.journal(request);
  }

  get id(): string {
    return this.request.run_id;
  }

  /** The run's record, with what was stored before an interruption. */
  get stored(): StoredRun {
    const run = this.runs.get(this.id);
    if (!run) throw new Error(`There is no run ${this.id}`);
    return run;
  }

  /** Sends the step to the page and records it. */
  step<Name extends StepName>(step: Name, whole: StepData[Name]): void {
    if (this.isDeleted) return;
    if (OUTCOME.has(step)) this.isEnding = true;
    const data = fitEvent(whole);
    if (step === 'artifact_manifest') {
      this.runs.keepManifest(this.id, whole as ArtifactManifest);
      if (data !== whole) (data as ArtifactManifest).truncated = true;
    }
    this.session.send(this.id, { step, data } as ChatStep);
    if (step === 'error') this.hasFailed = true;
    if (step === 'task_state') this.noteOutcome(whole as StepData['task_state']);
    // Drafts of the plan aren't needed later.
    if (step === 'decompose_text') return;
    const payload = typeof data === 'string' ? { message: data } : (data as NewEvent['payload']);
    const { message_id, notice } = payload;
    this.record({
      event_type: message_id ? 'message.completed' : eventTypeOfStep(step),
      // Messages have their text in `content`.
      payload: message_id && notice ? { ...payload, content: notice } : payload,
      legacy_step: step === 'error' ? null : step,
    });
  }

  private noteOutcome({ task_id, state }: StepData['task_state']): void {
    if (state === 'FAILED') this.failedSubtasks.add(task_id);
    else this.failedSubtasks.delete(task_id);
  }

  /** Adds an event to the journal that the page's stream doesn't contain. */
  record(event: NewEvent): void {
    if (this.isDeleted) return;
    const fitting = { ...event, payload: fitEvent(event.payload) };
    if (this.isEnding) this.journal.note(fitting);
    else this.journal.append(fitting);
  }

  /** Commands that were stopped may still print something after the run was deleted. */
  private get isDeleted(): boolean {
    return this.runs.get(this.id) === undefined;
  }

  setStatus(status: RunStatus, change: Partial<StoredRun> = {}): void {
    this.runs.update(this.id, { ...change, status });
  }

  remember(change: Partial<StoredRun>): void {
    this.runs.update(this.id, change);
  }

  begin(): void {
    const attempt_number = this.stored.latest_attempt?.attempt_number ?? 1;
    this.startedAt = Date.now();
    this.signsOfLife = setInterval(() => this.giveSignOfLife(), SIGN_OF_LIFE_MS).unref();
    this.record({ event_type: 'run.attempt_created', payload: { attempt_number } });
    this.record({ event_type: 'run.environment_resolved', payload: {} });
    this.record({ event_type: 'run.attempt_started', payload: { attempt_number } });
    this.setStatus('running');
    this.record({
      event_type: 'user.message',
      payload: {
        message_id: randomUUID(),
        role: 'user',
        content: this.request.question,
        display_attachments: this.request.attaches?.map((path) => ({
          file_name: basename(path).replace(PASTED_PREFIX, ''),
        })),
      },
    });
  }

  private giveSignOfLife(): void {
    try {
      if (this.isDeleted) clearInterval(this.signsOfLife);
      else this.journal.touch();
    } catch {
      // Then the working time is a little less exact, should the program be killed.
    }
  }

  /** Ends the journal, except for files that are still being uploaded. */
  finish(how: 'completed' | 'cancelled' | 'interrupted'): void {
    this.isEnding = true;
    const status = this.hasFailed ? 'failed' : how;
    this.draft.end();
    clearInterval(this.signsOfLife);
    const payload = status === 'interrupted' ? { interrupted_at: Date.now() / 1000 } : {};
    // A failure was already recorded with its reason.
    if (!this.hasFailed) this.record({ event_type: `run.${status}`, payload });
    const before = this.stored.total_attempt_elapsed_ms ?? 0;
    this.setStatus(status, {
      total_attempt_elapsed_ms: before + Date.now() - this.startedAt,
      has_failed_subtask: this.failedSubtasks.size > 0,
    });
    this.journal.close();
  }

  /** Shows the plan and waits until the user or the page's countdown starts the work. */
  async confirmPlan(plan: Subtask[], summary: string): Promise<Subtask[]> {
    this.plan = plan;
    const begun = new Promise<Subtask[]>((resolve) => {
      this.beginWork = resolve;
    });
    this.step('to_sub_tasks', { sub_tasks: plan, summary_task: summary });
    return this.unlessStopped(begun);
  }

  changePlan(plan: Subtask[]): void {
    // Lines that the user added have no id yet.
    this.plan = plan.map((task) => ({ ...task, id: task.id || randomUUID() }));
  }

  start(): void {
    this.beginWork?.(this.plan);
    this.beginWork = null;
  }

  /**
   * Asks the user, and waits for the answer as long as it takes. With an id of the caller's own, the
   * caller can answer as well.
   */
  ask(
    question: Omit<Ask, 'interaction_id' | 'run_id' | 'version'>,
    interaction_id = `int-${randomUUID()}`,
  ): Promise<Answer> {
    return this.answerTo({ ...question, interaction_id, run_id: this.id, version: 1 });
  }

  async answerTo(ask: Ask): Promise<Answer> {
    const answered = new Promise<Answer>((resolve) => {
      this.asks.set(ask.interaction_id, { ask, answer: resolve });
    });
    this.session.send(this.id, { step: 'ask', data: ask });
    const isApproval = ask.interaction_type === 'approval';
    this.record({
      event_type: isApproval ? 'approval.requested' : 'interaction.requested',
      payload: { ...ask },
      legacy_step: 'ask',
    });
    this.setStatus('waiting_for_user');
    const answer = await this.unlessStopped(answered)
      .catch((error) => {
        // The next attempt asks again, and approvals are only shown while they are open.
        if (!this.isInterrupted && !isApproval) {
          const { interaction_id } = ask;
          this.record({ event_type: 'interaction.cancelled', payload: { interaction_id } });
        }
        throw error;
      })
      .finally(() => this.asks.delete(ask.interaction_id));
    this.record({
      event_type: isApproval ? 'approval.decided' : 'interaction.resolved',
      payload: { interaction_id: ask.interaction_id, ...answer, continued_attempt: true },
    });
    // Other agents may still be waiting for an answer.
    if (this.asks.size === 0) this.setStatus('running');
    return answer;
  }

  openAsks(): PendingInteraction[] {
    return [...this.asks.values()].map(({ ask }) => ({
      interaction_id: ask.interaction_id,
      status: 'presented',
      version: ask.version,
      action_digest: ask.action_digest,
    }));
  }

  /**
   * Returns false if this question isn't open any more. Without an id, the oldest question is
   * answered.
   */
  answer(id: string | undefined, answer: Answer, requestId?: string): boolean {
    const given = JSON.stringify(answer);
    const taken = requestId && this.takenRequests.get(requestId);
    // Browsers repeat requests by themselves when the connection breaks. Another tab, where the
    // question has the same request, may have sent another answer.
    if (taken) return taken === given;
    const [oldest] = this.asks.keys();
    const key = id ?? oldest ?? '';
    const open = this.asks.get(key);
    this.asks.delete(key);
    if (!open) return false;
    this.answeredAsks.add(key);
    if (requestId) this.takenRequests.set(requestId, given);
    open.answer(answer);
    return true;
  }

  /** Whether somebody has answered this question. */
  isAnswered(id: string | undefined): boolean {
    return id !== undefined && this.answeredAsks.has(id);
  }

  get isPaused(): boolean {
    return this.going !== null;
  }

  pause(): void {
    if (this.going) return;
    this.pauses += 1;
    this.going = new Promise((resolve) => {
      this.goOn = resolve;
    });
  }

  resume(): void {
    this.goOn?.();
    this.going = null;
    this.goOn = null;
  }

  /** Call this between two steps of the work. Waits while the user has paused the run. */
  async mayGoOn(): Promise<void> {
    if (this.going) await this.unlessStopped(this.going);
    this.signal.throwIfAborted();
  }

  /** Whether the run was stopped in such a way that it can be resumed. */
  get isInterrupted(): boolean {
    return this.signal.reason instanceof Stopped && this.signal.reason.why === 'interrupted';
  }

  /** Resolves when the user skips the task, which then doesn't stop the run. */
  untilSkipped(): Promise<void> {
    const skipped = new Promise<void>((resolve) => {
      this.tellSkip = resolve;
    });
    return this.unlessStopped(skipped);
  }

  stop(why: Stopped['why']): void {
    if (why === 'skipped' && this.tellSkip) this.tellSkip();
    else this.stopping.abort(new Stopped(why));
  }

  /** Rejects as soon as the run is stopped, even if `work` continues. */
  unlessStopped<Value>(work: Promise<Value>): Promise<Value> {
    return unlessAborted(this.signal, work);
  }
}
