import { fingerprint, sameCanonicalJson } from './json-value.ts';
import { type LogLimits, NewestLog, type Slot } from './newest-log.ts';
import { CANONICAL_SOURCE, type CanonicalRunEvent, dataOf } from './run-event.ts';
import type { LegacyStepEntry } from './run-view.ts';

interface StepSlot extends Slot<LegacyStepEntry> {
  /** Tells what it says. */
  readonly key: number;
}

/** What finds the steps of one run again. */
interface RunSteps {
  count: number;
  /** Those that the chat stream gave them; steps of the journal are known by their events. */
  stepIds: Set<string>;
  /** Those that the other lane hasn't told yet, by what they say. */
  untold: Map<number, StepSlot[]>;
  /** The questions since the user's last reply. */
  openAsks: Set<StepSlot>;
}

/** Steps come by two lanes, the chat stream and the journal. The same one may be late by this. */
const CROSS_LANE_WINDOW_SECONDS = 120;

/** The steps of a project's chats, each once, whichever lane told it first. */
export class StepLog {
  private readonly log = new NewestLog<LegacyStepEntry, StepSlot>();
  private readonly runs = new Map<string, RunSteps>();

  constructor(steps: readonly LegacyStepEntry[]) {
    for (const step of steps) this.append({ entry: step, key: contentKey(step), bytes: 0 });
  }

  get entries(): readonly LegacyStepEntry[] {
    return this.log.entries;
  }

  /** False when the step is known already. */
  add(event: CanonicalRunEvent, step: string, bytes: number): boolean {
    const entry = toEntry(event, step);
    const { stepIds, openAsks } = this.stepsOf(entry.taskId);
    if (hasOwnId(entry) && stepIds.has(String(entry.stepId))) return false;

    const key = contentKey(entry);
    const told = this.takeUntold(entry, key);
    if (told) {
      this.log.exchange(told, { ...told.entry, crossLaneEventIds: [entry.eventId] });
      return false;
    }
    const isOpenAsk = ({ entry: ask }: StepSlot) => sameCanonicalJson(ask.data, entry.data);
    if (step === 'ask' && [...openAsks].some(isOpenAsk)) return false;

    this.append({ entry, key, bytes });
    return true;
  }

  trim(limits: LogLimits): void {
    for (const slot of this.log.trim(limits)) this.forget(slot);
  }

  private stepsOf(runId: string): RunSteps {
    let steps = this.runs.get(runId);
    if (!steps) {
      steps = { count: 0, stepIds: new Set(), untold: new Map(), openAsks: new Set() };
      this.runs.set(runId, steps);
    }
    return steps;
  }

  private append(slot: StepSlot): void {
    this.log.add(slot);
    const { entry, key } = slot;
    const steps = this.stepsOf(entry.taskId);
    const { stepIds, untold, openAsks } = steps;
    steps.count += 1;
    if (hasOwnId(entry)) stepIds.add(String(entry.stepId));
    if (entry.step === 'ask') openAsks.add(slot);
    if (entry.step === 'end' || entry.step === 'human_reply') openAsks.clear();
    if (entry.crossLaneEventIds || entry.timestamp === null) return;
    const alike = untold.get(key);
    if (alike) alike.push(slot);
    else untold.set(key, [slot]);
  }

  /** Takes the newest step that the other lane told and this one not yet. */
  private takeUntold(entry: LegacyStepEntry, key: number): StepSlot | undefined {
    const { taskId, step, data, timestamp } = entry;
    if (timestamp === null) return undefined;
    const { untold } = this.stepsOf(taskId);
    const alike = untold.get(keyInOtherLane(key)) ?? [];
    const found = alike.findLastIndex(
      ({ entry: other }) =>
        Math.abs((other.timestamp ?? 0) - timestamp) <= CROSS_LANE_WINDOW_SECONDS &&
        other.step === step &&
        sameCanonicalJson(other.data, data),
    );
    if (found < 0) return undefined;
    const [slot] = alike.splice(found, 1);
    if (alike.length === 0) untold.delete(keyInOtherLane(key));
    return slot;
  }

  private forget(slot: StepSlot): void {
    const { entry, key } = slot;
    const steps = this.stepsOf(entry.taskId);
    const { stepIds, untold, openAsks } = steps;
    steps.count -= 1;
    if (hasOwnId(entry)) stepIds.delete(String(entry.stepId));
    openAsks.delete(slot);
    const alike = untold.get(key) ?? [];
    const place = alike.indexOf(slot);
    if (place >= 0) alike.splice(place, 1);
    if (alike.length === 0) untold.delete(key);
    if (steps.count === 0) this.runs.delete(entry.taskId);
  }
}

function hasOwnId({ stepId, eventId }: LegacyStepEntry): boolean {
  return stepId !== eventId;
}

function toEntry(event: CanonicalRunEvent, step: string): LegacyStepEntry {
  return {
    eventId: event.eventId,
    stepId: event.payload.__legacy_step_id ?? event.eventId,
    taskId: event.runId,
    projectId: event.projectId,
    step,
    data: dataOf(event),
    timestamp: Date.parse(event.createdAt) / 1000 || null,
    runSequence: event.runSequence,
    cloudCursor: event.cloudCursor,
    source: event.source,
  };
}

/** The same for the same content, but for its last bit, which is the lane. */
function contentKey({ step, source, data }: LegacyStepEntry): number {
  const lane = source === CANONICAL_SOURCE ? 1 : 0;
  return ((fingerprint(data) ^ fingerprint(step)) & ~1) | lane;
}

function keyInOtherLane(key: number): number {
  return key ^ 1;
}
