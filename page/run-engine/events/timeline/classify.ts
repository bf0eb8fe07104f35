/*
 * Turns one run event into the node that the timeline shows, or into null when nothing should
 * appear. Chat steps are looked up by step name in `BY_STEP`. Other events go through the
 * lifecycle map, the interaction map, `BY_TYPE` and finally `BY_FAMILY`, so a more specific match
 * wins over a general one. On both paths the builder gets the common fields from `baseOf`, and an
 * "unknown" node stands in when no builder matches or the builder returns null. Nothing is kept
 * between events; the tables are filled once, when the module loads.
 */
import type { JsonRecord } from '#page/foundation/json-value.ts';
import {
  HIDDEN_LEGACY_STEPS,
  INTERACTION_STATUS_MAP,
  isChatStep,
  isReceipt,
  type NoticeSeverity,
  RUN_LIFECYCLE_STATUS_MAP,
} from '../event-types.ts';
import type { CanonicalRunEvent } from '../run-event.ts';
import { buildActivity } from './activity.ts';
import { buildArtifact } from './artifact.ts';
import { buildInteraction, interactionIdOf } from './interaction.ts';
import { buildMessage } from './message.ts';
import type {
  ActivityStatus,
  ActivityType,
  ArtifactNode,
  MessageRole,
  NodeBase,
  RunStatusNode,
  TimelineNode,
  UnknownNode,
} from './node.ts';
import { buildNotice, buildWriterNotice } from './notice.ts';
import { buildPlan } from './plan.ts';
import { parseSemanticEnvelope } from './semantic-envelope.ts';
import { buildStep } from './step.ts';
import { read } from './text.ts';

/** Converts an event to a timeline node, or to null if it isn't shown. */
export function toTimelineNode(event: CanonicalRunEvent): TimelineNode | null {
  const { eventType, legacyStep, payload: data } = event;
  if (isChatStep(event)) {
    // A chat step whose name is null or empty takes it from the event type: "legacy.write_file"
    // gives "write_file".
    const step = legacyStep || eventType.slice('legacy.'.length);
    if (HIDDEN_LEGACY_STEPS.has(step)) return null;
    const base = baseOf(event);
    return BY_STEP.get(step)?.(base, data) ?? buildUnknown(base);
  }
  // Getting the writer is worth a notice only after a wait. The flag must be exactly `true`; a
  // missing flag or the text "true" hides the event.
  const isUnwaited = eventType === 'workspace.writer.acquired' && data.waited !== true;
  // Leaves before `baseOf`, so no envelope is parsed for an event that isn't shown.
  if (isUnwaited || isReceipt(eventType)) return null;
  const base = baseOf(event);
  const node = buildCanonicalTimelineNode(base, data) ?? buildUnknown(base);
  // Only a final answer is dropped for being blank. A blank `message.delta` must survive, because
  // its spaces or line breaks belong to the text that is being joined.
  const isEmpty = node.kind === 'message' && !node.content.trim();
  return isEmpty && eventType === 'assistant.final' ? null : node;
}

/**
 * `semantic` is undefined, not null, when the payload has no acceptable envelope, which matches
 * the optional field in `NodeBase`.
 */
function baseOf(event: CanonicalRunEvent): NodeBase {
  const { eventId, projectId, runId, createdAt, runSequence, cloudCursor } = event;
  return {
    id: eventId,
    eventId,
    projectId,
    runId,
    createdAt,
    runSequence,
    cloudCursor,
    eventType: event.eventType,
    legacyStep: event.legacyStep,
    semantic: parseSemanticEnvelope(event.payload) ?? undefined,
  };
}

/**
 * Returning null means that the builder has no node for this event; the callers then show it as
 * unknown.
 */
type Build = (base: NodeBase, data: JsonRecord) => TimelineNode | null;

/**
 * This and the next three factories must stand above the tables, which call them while the module
 * loads.
 */
const asMessage =
  (role: MessageRole): Build =>
  (base, data) =>
    buildMessage(base, data, { role });
const asActivity =
  (type: ActivityType, defaultStatus: ActivityStatus = 'running'): Build =>
  (base, data) =>
    buildActivity(base, data, type, defaultStatus);
const asNotice =
  (severity: NoticeSeverity): Build =>
  (base, data) =>
    buildNotice(base, data, severity);
const asArtifact =
  (operation: ArtifactNode['operation']): Build =>
  (base, data) =>
    buildArtifact(base, data, operation);

/**
 * `buildMessage` stands here without a role, so it reads the speaker from the data, while the two
 * entries with `asMessage` fix the role. There is no "artifact" or "file" family below, so a type
 * such as "artifact.renamed" becomes an unknown node.
 */
const BY_TYPE = new Map<string, Build>([
  ['user.message', asMessage('user')],
  ['assistant.final', asMessage('assistant')],
  ['message.created', buildMessage],
  ['message.delta', buildMessage],
  ['message.completed', buildMessage],
  ['plan.created', buildPlan],
  ['plan.updated', buildPlan],
  ['plan.revised', buildPlan],
  ['plan.completed', buildPlan],
  ['artifact.deleted', asArtifact('deleted')],
  ['artifact.updated', asArtifact('updated')],
  ['artifact.modified', asArtifact('updated')],
  ['artifact.created', asArtifact('created')],
  ['file.written', asArtifact('created')],
]);

/**
 * Keyed by the text before the first dot: "tool.call.started" is looked up as "tool". Consulted
 * only when the full type has no entry in `BY_TYPE`.
 */
const BY_FAMILY = new Map<string, Build>([
  ['workspace', buildWriterNotice],
  ['step', buildStep],
  ['agent', asActivity('agent')],
  ['tool', asActivity('tool')],
  ['terminal', asActivity('terminal')],
  ['task', asActivity('task')],
  ['subtask', asActivity('task')],
  ['activity', asActivity('work_log')],
  ['git', asActivity('work_log')],
  ['notice', asNotice('info')],
  ['warning', asNotice('warning')],
  ['error', asNotice('error')],
]);

function buildCanonicalTimelineNode(base: NodeBase, data: JsonRecord): TimelineNode | null {
  const { eventType } = base;
  // Lifecycle and interaction types are settled first, so a type listed in those maps doesn't
  // reach the tables, even if its family is there.
  const status = RUN_LIFECYCLE_STATUS_MAP.get(eventType);
  if (status) return buildRunStatus(base, data, status);
  const outcome = INTERACTION_STATUS_MAP.get(eventType);
  // The map says "resolved" where nodes say "responded"; other outcomes have the same name in
  // both.
  if (outcome) return buildInteraction(base, data, outcome === 'resolved' ? 'responded' : outcome);
  const dot = eventType.indexOf('.');
  // Without a dot, `indexOf` gives -1, and `slice(0, -1)` would cut off the last letter, so that
  // "tools" would pass for the family "tool". `Math.max` makes the family empty instead, which
  // matches nothing.
  const build = BY_TYPE.get(eventType) ?? BY_FAMILY.get(eventType.slice(0, Math.max(dot, 0)));
  return build?.(base, data) ?? null;
}

/**
 * The builders named here may be declared further down, because function declarations are hoisted.
 * Steps that report an end, such as "deactivate_agent", pass 'completed' as the default status;
 * the other activities start from 'running'.
 */
const BY_STEP = new Map<string, Build>([
  ['confirmed', asMessage('user')],
  ['wait_confirm', buildDirectAnswer],
  ['human_reply', buildHumanReply],
  ['agent_summary_end', asMessage('assistant')],
  ['agent_end', asMessage('assistant')],
  ['end', buildEnd],
  ['ask', (base, data) => buildInteraction(base, data, 'requested')],
  ['to_sub_tasks', buildPlan],
  ['todo_state', buildPlan],
  ['write_file', asArtifact('created')],
  ['notice', asNotice('info')],
  ['notice_card', asNotice('info')],
  ['context_too_long', asNotice('warning')],
  ['error', asNotice('error')],
  ['failed', asNotice('error')],
  ['create_agent', asActivity('agent', 'completed')],
  ['activate_agent', asActivity('agent')],
  ['deactivate_agent', asActivity('agent', 'completed')],
  ['activate_toolkit', asActivity('tool')],
  ['deactivate_toolkit', asActivity('tool', 'completed')],
  ['terminal', asActivity('terminal', 'completed')],
  ['assign_task', asActivity('task')],
  ['task_state', asActivity('task')],
  ['new_task_state', asActivity('task')],
  ['add_task', asActivity('task')],
  ['remove_task', asActivity('task')],
  ['decompose_text', asActivity('work_log')],
]);

/**
 * An end that carries text is the assistant's last message. Without text it becomes a run status,
 * which avoids an empty message.
 */
function buildEnd(base: NodeBase, data: JsonRecord): TimelineNode {
  const content = read(data, 'content', 'result', 'answer', 'message');
  if (!content) return buildRunStatus(base, data, 'completed');
  return buildMessage(base, data, { role: 'assistant', content });
}

/**
 * The answer is tried first, so data with both an answer and a question gives the assistant's
 * message. A question alone is shown as the user's. With neither, `buildMessage` gets no content
 * and searches its own longer list of fields, which may still end in an empty text.
 */
function buildDirectAnswer(base: NodeBase, data: JsonRecord): TimelineNode {
  const answer = read(data, 'content', 'answer', 'message', 'result');
  if (answer) return buildMessage(base, data, { role: 'assistant', content: answer });
  const question = read(data, 'question');
  if (question) return buildMessage(base, data, { role: 'user', content: question });
  return buildMessage(base, data, { role: 'assistant' });
}

/**
 * An empty `content` is passed on as it is: `buildMessage` replaces only undefined, so it doesn't
 * search the other fields. The link to the interaction is added only when an id is found.
 */
function buildHumanReply(base: NodeBase, data: JsonRecord): TimelineNode {
  const content = read(data, 'reply', 'content');
  const message = buildMessage(base, data, { role: 'user', content });
  const interactionId = interactionIdOf(data);
  return interactionId ? { ...message, interactionId, interactionResponse: true } : message;
}

function buildRunStatus(
  base: NodeBase,
  data: JsonRecord,
  status: RunStatusNode['status'],
): RunStatusNode {
  const reason = read(data, 'reason', 'error', 'message') || undefined;
  return { ...base, kind: 'run_status', status, reason };
}

function buildUnknown(base: NodeBase): UnknownNode {
  return { ...base, kind: 'unknown', summary: `Unsupported event: ${base.eventType}` };
}
