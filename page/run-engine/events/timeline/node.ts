/*
 * Describes what a timeline can show, as a union of node types that are told apart by `kind`. Each
 * extends `NodeBase`, which carries the identity and origin of the event, so code can sort or look
 * up nodes without knowing their type. Checking `kind` narrows a `TimelineNode` to the fields of
 * that type.
 */
import type { NoticeSeverity, RunStatus } from '../event-types.ts';
import type { SemanticEnvelope } from './semantic-envelope.ts';

/** One event as shown in a session. Fields that the event doesn't mention are absent. */
export type TimelineNode =
  | MessageNode
  | NoticeNode
  | InteractionNode
  | PlanNode
  | StepNode
  | ActivityNode
  | ArtifactNode
  | RunStatusNode
  | UnknownNode;

export interface NodeBase {
  /** Same as `eventId`. */
  id: string;
  eventId: string;
  projectId: string;
  runId: string;
  /** ISO 8601. */
  createdAt: string;
  runSequence: number;
  cloudCursor: number | null;
  eventType: string;
  /**
   * The name of a chat step. It can be empty even for one; `toTimelineNode` then derives the name
   * from `eventType`.
   */
  legacyStep: string | null;
  /**
   * Present only if `parseSemanticEnvelope` accepted the payload. Where it exists, `phaseOf`
   * relies on it rather than on names.
   */
  semantic?: SemanticEnvelope;
}

export type MessageRole = 'user' | 'assistant';

export type MessagePurpose =
  'query' | 'narration' | 'agent_result' | 'final' | 'interaction_response' | 'unknown';

export interface MessageNode extends NodeBase {
  kind: 'message';
  role: MessageRole;
  /**
   * May be blank, because a piece of a streamed message can consist of spaces.
   */
  content: string;
  /**
   * `buildMessage` sets 'streaming' for "message.created" and "message.delta". `TimelineDraft`
   * appends a delta only to a node that is still streaming.
   */
  status: 'streaming' | 'complete';
  purpose: MessagePurpose;
  attachments?: NodeAttachment[];
  /**
   * Needed for joining: a delta without this id stays a node of its own.
   */
  messageId?: string;
  agentId?: string;
  agentName?: string;
  /**
   * Trimmed, without duplicates, and limited in count and length by `handoffsOf`.
   */
  reviewHandoffIds?: string[];
  /** On a reply: the interaction that it answers. */
  interactionId?: string;
  interactionResponse?: true;
}

export interface NodeAttachment {
  fileName: string;
  /** Only for chat steps. */
  filePath?: string;
  fileId?: string;
  /**
   * Absent if the data names some other source.
   */
  source?: 'local' | 'upload';
}

export interface NoticeNode extends NodeBase {
  kind: 'notice';
  severity: NoticeSeverity;
  /**
   * If the data has no text, `buildNotice` fills this from the name of the step or event.
   */
  content: string;
  title?: string;
  purpose?: 'progress' | 'result' | 'decision' | 'status';
  noticeId?: string;
  code?: string;
  toolCallId?: string;
  stepId?: string;
}

export type InteractionNodeStatus = 'requested' | 'responded' | 'expired' | 'cancelled';

export interface InteractionNode extends NodeBase {
  kind: 'interaction';
  /**
   * Open text, since the data may name its own type. Otherwise it is 'approval' for "approval."
   * events and 'question' for the rest.
   */
  interactionType: string;
  status: InteractionNodeStatus;
  interactionId?: string;
  stepId?: string;
  prompt?: string;
  response?: string;
  responseOptionIds?: string[];
  agentName?: string;
  /**
   * An id may be just the position in the list, such as "1", when the option came without one.
   */
  options?: { id: string; label: string; description?: string }[];
  /** Of a question that stands together with its answer. */
  requestEventId?: string;
  resolutionEventId?: string;
}

export type PlanTaskStatus =
  'pending' | 'running' | 'completed' | 'failed' | 'skipped' | 'blocked' | 'unknown';

export interface PlanTask {
  /**
   * Falls back to the node's id and the position, such as "e7:task:0", which is unique only as
   * long as no task brings the same id.
   */
  id: string;
  title: string;
  status: PlanTaskStatus;
  agentId?: string;
  agentName?: string;
}

export interface PlanNode extends NodeBase {
  kind: 'plan';
  /**
   * `buildPlan` sets this only for "plan." events; plans from chat steps have none.
   */
  status?: 'active' | 'completed';
  title?: string;
  summary?: string;
  tasks: PlanTask[];
}

/**
 * What the event reports, as opposed to the state that results from it. `phaseOf` gives 'blocked',
 * 'resumed' and 'interrupted' only from an envelope of version 2, because its own tables don't
 * contain them.
 */
export type ActivityPhase =
  | 'requested'
  | 'started'
  | 'progress'
  | 'completed'
  | 'failed'
  | 'cancelled'
  | 'blocked'
  | 'resumed'
  | 'interrupted'
  | 'unknown';

export type StepStatus =
  'pending' | 'running' | 'blocked' | 'completed' | 'failed' | 'cancelled' | 'interrupted';

export interface StepNode extends NodeBase {
  kind: 'step';
  stepId: string;
  status: StepStatus;
  phase: ActivityPhase;
  title: string;
  summary?: string;
  planId?: string;
  planItemId?: string;
  parentStepId?: string;
  ordinal?: number;
  agentId?: string;
  agentName?: string;
  attemptId?: string;
  source: 'authored';
}

export type ActivityType = 'agent' | 'tool' | 'terminal' | 'task' | 'work_log';
/**
 * Includes each `StepStatus`, so `phaseOf` can take the status of a step as well as that of an
 * activity.
 */
export type ActivityStatus = StepStatus | 'timed_out' | 'outcome_unknown' | 'unknown';

export interface ActivityNode extends NodeBase {
  kind: 'activity';
  activityType: ActivityType;
  status: ActivityStatus;
  phase: ActivityPhase;
  title: string;
  detail?: string;
  input?: string;
  output?: string;
  durationMs?: number;
  agentId?: string;
  agentName?: string;
  /** The subtask in which it happened. */
  taskId?: string;
  toolkitName?: string;
  methodName?: string;
  toolName?: string;
  toolCallId?: string;
  stepId?: string;
  /** The tool is another agent. */
  subagentInvocation?: true;
  subagentType?: string;
  subagentName?: string;
  subagentStatus?: ActivityStatus;
  subagentAgentId?: string;
  subagentTaskId?: string;
  agentProvider?: string;
  agentModel?: string;
  activityId?: string;
  /** Set on fragments of a longer text, which are joined either as they are or with spaces. */
  streamFragmentMode?: 'exact' | 'normalized';
  semanticKind?: string;
  semanticCompleteness?: 'complete' | 'partial';
}

export interface ArtifactNode extends NodeBase {
  kind: 'artifact';
  operation: 'created' | 'updated' | 'deleted' | 'unknown';
  /** Relative to the Space, or just the name of a file outside of it. */
  path: string;
  artifactId?: string;
  name?: string;
  relativePath?: string;
  mimeType?: string;
  agentId?: string;
  taskId?: string;
  stepId?: string;
}

export interface RunStatusNode extends NodeBase {
  kind: 'run_status';
  status: RunStatus;
  reason?: string;
}

export interface UnknownNode extends NodeBase {
  kind: 'unknown';
  /**
   * Names the event type, so an event without a builder still leaves a trace in the timeline.
   */
  summary: string;
}
