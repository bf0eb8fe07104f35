import { jsonBytes } from '#page/foundation/json-value.ts';
import type { CanonicalRunEvent } from './run-event.ts';
import type { RunView, RunViewMode } from './run-view.ts';
import { RunViewDraft } from './run-view-draft.ts';
import { TimelineDraft, type TimelineProjection } from './timeline/projection.ts';

/** What a session's screens know about its runs. */
export interface ProjectRecords {
  readonly view: RunView;
  readonly chat: TimelineProjection;
}

/** Applies each event of a project to all of its projections. */
export class ProjectProjections {
  readonly runs: RunViewDraft;
  private readonly timeline: TimelineDraft;

  constructor(projectId: string, mode: RunViewMode = 'live') {
    this.runs = new RunViewDraft(projectId, mode);
    this.timeline = new TimelineDraft(projectId);
  }

  /** The projections share the event's strings, so `bytes` is roughly the memory that it takes in total. */
  apply(event: CanonicalRunEvent, bytes = eventBytes(event)): void {
    if (this.runs.apply(event) === 'applied') this.timeline.apply(event, bytes);
  }

  publish(): ProjectRecords {
    return { view: this.runs.publish(), chat: this.timeline.publish() };
  }
}

export function eventBytes(event: CanonicalRunEvent): number {
  const { eventId, projectId, runId, eventType, payload } = event;
  return jsonBytes({ eventId, projectId, runId, eventType, payload });
}
