import { fingerprint, sameCanonicalJson } from './json-value.ts';
import { type LogLimits, NewestLog, type Slot } from './newest-log.ts';
import { CANONICAL_SOURCE, type CanonicalRunEvent, dataOf } from './run-event.ts';
import type { LegacyStepEntry } from './run-view.ts';

interface StepSlot extends Slot<LegacyStepEntry> {
  /** A hash of the step's content and source. */
  readonly key: number;
}

/** Indexes the steps of one run. */
interface RunSteps {
  count: number;
  /** Ids from the chat stream. Journal steps are identified by their events. */
  stepIds: Set<string>;
  /** Steps that only one source has reported so far, keyed by content. */
  unmatched: Map<number, StepSlot[]>;
  /** The questions since the user's last reply. */
  openAsks: Set<StepSlot>;
}

/** The chat stream and the journal may report the same step up to this long after one another. */
const CROSS_LANE_WINDOW_SECONDS = 120;

/**
 * The steps of a project's chats. Each appears once, although chat stream and journal both report it.
 */
export class StepLog {
  private readonly log = new NewestLog<LegacyStepEntry, StepSlot>();
  private readonly runs = new Map<string, RunSteps>();

  constructor(steps: readonly LegacyStepEntry[]) {
    for (const step of steps) this.append({ entry: step, key: contentKey(step), bytes: 0 });
  }

  get entries(): readonly LegacyStepEntry[] {
    return this.log.entries;
  }

  /** Returns false if the step is already known. */
  add(event: CanonicalRunEvent, step: string, bytes: number): boolean {
    const entry = toEntry(event, step);
    const { stepIds, openAsks } = this.stepsOf(entry.taskId);
    if (hasOwnId(entry) && stepIds.has(String(entry.stepId))) return false;

    const key = contentKey(entry);
    const matched = this.takeUnmatched(entry, key);
    if (matched) {
      this.log.exchange(matched, { ...matched.entry, crossLaneEventIds: [entry.eventId] });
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
      steps = { count: 0, stepIds: new Set(), unmatched: new Map(), openAsks: new Set() };
      this.runs.set(runId, steps);
    }
    return steps;
  }

  private append(slot: StepSlot): void {
    this.log.add(slot);
    const { entry, key } = slot;
    const steps = this.stepsOf(entry.taskId);
    const { stepIds, unmatched, openAsks } = steps;
    steps.count += 1;
    if (hasOwnId(entry)) stepIds.add(String(entry.stepId));
    if (entry.step === 'ask') openAsks.add(slot);
    if (entry.step === 'end' || entry.step === 'human_reply') openAsks.clear();
    if (entry.crossLaneEventIds || entry.timestamp === null) return;
    const alike = unmatched.get(key);
    if (alike) alike.push(slot);
    else unmatched.set(key, [slot]);
  }

  /** Removes and returns the newest equal step that only the other source has reported. */
  private takeUnmatched(entry: LegacyStepEntry, key: number): StepSlot | undefined {
    const { taskId, step, data, timestamp } = entry;
    if (timestamp === null) return undefined;
    const { unmatched } = this.stepsOf(taskId);
    const alike = unmatched.get(keyInOtherLane(key)) ?? [];
    const found = alike.findLastIndex(
      ({ entry: other }) =>
        Math.abs((other.timestamp ?? 0) - timestamp) <= CROSS_LANE_WINDOW_SECONDS &&
        other.step === step &&
        sameCanonicalJson(other.data, data),
    );
    if (found < 0) return undefined;
    const [slot] = alike.splice(found, 1);
    if (alike.length === 0) unmatched.delete(keyInOtherLane(key));
    return slot;
  }

  private forget(slot: StepSlot): void {
    const { entry, key } = slot;
    const steps = this.stepsOf(entry.taskId);
    const { stepIds, unmatched, openAsks } = steps;
    steps.count -= 1;
    if (hasOwnId(entry)) stepIds.delete(String(entry.stepId));
    openAsks.delete(slot);
    const alike = unmatched.get(key) ?? [];
    const place = alike.indexOf(slot);
    if (place >= 0) alike.splice(place, 1);
    if (alike.length === 0) unmatched.delete(key);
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

/** Equal for equal content, except for the last bit, which marks the source. */
function contentKey({ step, source, data }: LegacyStepEntry): number {
  const lane = source === CANONICAL_SOURCE ? 1 : 0;
  return ((fingerprint(data) ^ fingerprint(step)) & ~1) | lane;
}

function keyInOtherLane(key: number): number {
  return key ^ 1;
}
