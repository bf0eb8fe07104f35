import { newestWithin } from '../newest-within.ts';
import type { CanonicalRunEvent } from '../run-event.ts';
import { toTimelineNode } from './classify.ts';
import type { TimelineNode } from './node.ts';

/** The timeline of a project's runs. Immutable, and replaced only when something changes. */
export interface TimelineProjection {
  readonly projectId: string;
  /** In order of arrival. */
  readonly nodes: readonly TimelineNode[];
}

interface Entry {
  node: TimelineNode;
  bytes: number;
}

const LIMITS = { count: 2000, bytes: 8 * 1024 * 1024 };
const MAX_UNKNOWN = 200;

/** Collects timeline nodes until they are published. */
export class TimelineDraft {
  private entries: Entry[] = [];
  private published: TimelineProjection | null = null;

  constructor(private readonly projectId: string) {}

  /** Call this once for each event. */
  apply(event: CanonicalRunEvent, bytes: number): void {
    const node = toTimelineNode(event);
    if (!node) return;
    const last = this.entries.at(-1);
    const grown = last && withPiece(last.node, node);
    if (grown) this.entries.splice(-1, 1, { node: grown, bytes: last.bytes + bytes });
    else this.entries.push({ node, bytes });
    if (node.kind === 'unknown' && this.entries.filter(isUnknown).length > MAX_UNKNOWN) {
      this.entries.splice(this.entries.findIndex(isUnknown), 1);
    }
    this.published = null;
  }

  /** Drops the oldest nodes if there are too many. Returns the same timeline until something changes. */
  publish(): TimelineProjection {
    if (this.published) return this.published;
    this.entries = newestWithin(this.entries, LIMITS, ({ bytes }) => bytes);
    this.published = { projectId: this.projectId, nodes: this.entries.map(({ node }) => node) };
    return this.published;
  }
}

function isUnknown({ node }: Entry): boolean {
  return node.kind === 'unknown';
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
