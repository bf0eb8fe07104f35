import type { CloudRunEvent, RemoteStep } from '#api/remote-control.ts';
import type { RunEvent } from '#api/run-stream.ts';
import { asRecord, firstText } from '#page/foundation/json-value.ts';
import {
  answerPieceOf,
  type ChatTask,
  stepOfEvent,
  type TaskRecord,
  Transcript,
} from '#page/run-engine/chat/index.ts';
import { stepTimestampMs } from '#page/run-engine/events/index.ts';

export interface ToldTask {
  runId: string;
  task: ChatTask;
}

interface ToldRun {
  record: TaskRecord;
  transcript: Transcript;
}

type StepEvent = Pick<RunEvent, 'run_id' | 'event_type' | 'payload' | 'legacy_step' | 'created_at'>;

/** The tasks of a session as the desktop's chat shows them, made from the events that the cloud forwards. */
export class SessionStory {
  private readonly runs = new Map<string, ToldRun>();
  private lastCursor = 0;
  private withdrawnIds: readonly string[] = [];

  constructor(readonly projectId: string) {}

  /** The cloud's number of the last event that is included. */
  get cursor(): number {
    return this.lastCursor;
  }

  get tasks(): ToldTask[] {
    return [...this.runs].map(([runId, { transcript }]) => ({ runId, task: transcript.task }));
  }

  /** The commands whose messages were removed before they became tasks. */
  get withdrawn(): readonly string[] {
    return this.withdrawnIds;
  }

  /** Leaves the event out and returns false if events before it are missing. */
  take(event: CloudRunEvent): boolean {
    const { cloud_cursor: cursor } = event;
    if (cursor <= this.lastCursor) return true;
    if (this.lastCursor > 0 && cursor > this.lastCursor + 1) return false;
    this.lastCursor = cursor;
    this.tell(event as RunEvent);
    return true;
  }

  /** Call this when the events up to the cursor won't come. */
  skipTo(cursor: number): void {
    this.lastCursor = Math.max(this.lastCursor, cursor);
  }

  /** For a cloud that has no events, only steps. */
  takeStep({ task_id: run_id, step, data, timestamp: created_at }: RemoteStep): void {
    const payload = typeof data === 'string' ? { message: data } : { ...asRecord(data) };
    this.tell({ run_id, event_type: `legacy.${step}`, legacy_step: step, payload, created_at });
  }

  /** Shows what was answered on this device. */
  answer(runId: string, askId: string, text: string): void {
    this.changeAnswers(runId, (answers) => [...answers, { askId, text, at: Date.now() }]);
  }

  /** The desktop has refused the answer, so the question is still open. */
  withdrawAnswer(runId: string, askId: string): void {
    this.changeAnswers(runId, (answers) => answers.filter((one) => one.askId !== askId));
  }

  private changeAnswers(
    runId: string,
    change: (answers: TaskRecord['answers']) => TaskRecord['answers'],
  ): void {
    const run = this.runs.get(runId);
    if (run) changeRecord(run, { answers: change(run.record.answers) });
  }

  private tell(event: StepEvent): void {
    if (event.event_type === 'admission.withdrawn') {
      this.withdrawnIds = [...this.withdrawnIds, String(event.payload.command_id)];
      return;
    }
    const run = this.runOf(event);
    const { event_type, legacy_step } = event;
    const isQuestion = event_type === 'user.message' || legacy_step === 'confirmed';
    if (isQuestion && !run.record.question) {
      const { content, question } = event.payload;
      changeRecord(run, { question: firstText(content, question) });
    }
    const piece = answerPieceOf(event as RunEvent);
    if (piece) run.transcript.takePiece(piece);
    const step = event_type === 'user.message' ? null : stepOfEvent(event as RunEvent);
    if (step) run.transcript.takeJournaled(step.step, step.data, step.at);
  }

  private runOf({ run_id: taskId, created_at }: StepEvent): ToldRun {
    const known = this.runs.get(taskId);
    if (known) return known;
    const createdAt = stepTimestampMs(created_at) ?? Date.now();
    const record: TaskRecord = {
      taskId,
      projectId: this.projectId,
      createdAt,
      question: '',
      attaches: [],
      answers: [],
    };
    const run = { record, transcript: new Transcript(record) };
    this.runs.set(taskId, run);
    return run;
  }
}

function changeRecord(run: ToldRun, change: Partial<TaskRecord>): void {
  run.record = { ...run.record, ...change };
  run.transcript.changeRecord(run.record);
}
