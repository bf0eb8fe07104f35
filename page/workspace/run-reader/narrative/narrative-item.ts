import type { NoticeNode, PlanNode } from '#page/run-engine/events/index.ts';
import type { TimelineCall } from './timeline-call.ts';

/** What an agent said, with the calls that followed. */
export interface TimelineSegment {
  kind: 'segment';
  id: string;
  narration: string;
  label: string;
  calls: TimelineCall[];
  status: TimelineCall['status'];
  agentId?: string;
  agentName?: string;
  taskId?: string;
  /** Of a step that the agents have named themselves. */
  stepId?: string;
  parentStepId?: string;
}

export interface SubagentItem {
  kind: 'subagent';
  id: string;
  call: TimelineCall;
  /** What the agents say about it, if it is a step that they have named themselves. */
  reasoning?: string;
  /** What the agent did itself. */
  children?: NarrativeItem[];
}

export type NarrativeItem =
  | TimelineSegment
  | SubagentItem
  | { kind: 'plan'; id: string; node: PlanNode }
  | { kind: 'notice'; id: string; node: NoticeNode }
  /** A question to the user. */
  | { kind: 'interrupt'; id: string; call: TimelineCall };
