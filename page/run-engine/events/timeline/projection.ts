import { type LogLimits, NewestLog, type Slot } from '../newest-log.ts';
import type { CanonicalRunEvent } from '../run-event.ts';
import { toTimelineNode } from './classify.ts';
import type { TimelineNode } from './node.ts';

/** The timeline of a project's runs. Immutable, and replaced only when something changes. */
export interface TimelineProjection {
  readonly projectId: string;
  /** In order of arrival. */
  readonly nodes: readonly TimelineNode[];
}

export interface TimelineLimits {
  nodes: LogLimits;
  /** Maximum number of nodes of an unknown kind. */
  unknown: number;
}

/** Collects timeline nodes until they are published. */
export class TimelineDraft {
  private readonly log = new NewestLog<TimelineNode>();
  private readonly unknown: Slot<TimelineNode>[] = [];
  private projection: TimelineProjection;

  constructor(
    projectId: string,
    private readonly limits: TimelineLimits,
  ) {
    this.projection = { projectId, nodes: this.log.entries };
  }

  /** Call this once for each event. */
  apply(event: CanonicalRunEvent, bytes: number): void {
    const node = toTimelineNode(event);
    if (!node) return;
    const { last } = this.log;
    const grown = last && withPiece(last.entry, node);
    if (grown) {
      this.log.remove(last);
      this.log.add({ entry: grown, bytes: last.bytes + bytes });
      return;
    }
    const slot = { entry: node, bytes };
    this.log.add(slot);
    if (node.kind === 'unknown') this.unknown.push(slot);
  }

  publish(): TimelineProjection {
    const surplus = Math.max(0, this.unknown.length - this.limits.unknown);
    for (const slot of this.unknown.splice(0, surplus)) this.log.remove(slot);
    for (const slot of this.log.trim(this.limits.nodes)) {
      if (slot === this.unknown[0]) this.unknown.shift();
    }
    const nodes = this.log.entries;
    if (nodes !== this.projection.nodes) this.projection = { ...this.projection, nodes };
    return this.projection;
  }
}

/** Joins the pieces of a message, which would otherwise crowd out everything else. */
function withPiece(last: TimelineNode, next: TimelineNode): TimelineNode | null {
  const isPiece =
    next.eventType === 'message.delta' &&
    next.kind === 'message' &&
    last.kind === 'message' &&
    last.status === 'streaming' &&
    next.messageId !== undefined &&
    next.messageId === last.messageId;
  return isPiece ? { ...last, content: last.content + next.content } : null;
}
