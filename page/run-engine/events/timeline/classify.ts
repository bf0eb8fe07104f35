import type { JsonRecord } from '#page/foundation/json-value.ts';
import {
  HIDDEN_LEGACY_STEPS,
  INTERACTION_STATUS_MAP,
  isChatStep,
  isReceipt,
  NOTICE_STEP_SEVERITY,
  type NoticeSeverity,
  RUN_LIFECYCLE_STATUS_MAP,
} from '../event-types.ts';
import type { CanonicalRunEvent } from '../run-event.ts';
import { buildActivity } from './activity.ts';
import { buildArtifact } from './artifact.ts';
import { buildInteraction, interactionIdOf } from './interaction.ts';
import { buildMessage } from './message.ts';
import type { ActivityType, NodeBase, RunStatusNode, TimelineNode, UnknownNode } from './node.ts';
import { buildNotice, buildWriterNotice } from './notice.ts';
import { buildPlan } from './plan.ts';
import { parseSemanticEnvelope } from './semantic-envelope.ts';
import { buildStep } from './step.ts';
import { read } from './text.ts';

/** Converts an event to a timeline node, or to null if it isn't shown. */
export function toTimelineNode(event: CanonicalRunEvent): TimelineNode | null {
  const { eventType, legacyStep, payload: data } = event;
  if (isChatStep(event)) {
    const step = legacyStep || eventType.slice('legacy.'.length);
    return HIDDEN_LEGACY_STEPS.has(step)
      ? null
      : buildLegacyTimelineNode(baseOf(event), data, step);
  }
  const isUnwaited = eventType === 'workspace.writer.acquired' && data.waited !== true;
  if (isUnwaited || isReceipt(eventType)) return null;
  const base = baseOf(event);
  const node = buildCanonicalTimelineNode(base, data) ?? buildUnknown(base);
  const isEmpty = node.kind === 'message' && !node.content.trim();
  return isEmpty && eventType === 'assistant.final' ? null : node;
}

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

type Build = (base: NodeBase, data: JsonRecord) => TimelineNode | null;

const asActivity =
  (type: ActivityType): Build =>
  (base, data) =>
    buildActivity(base, data, type, 'running');
const asNotice =
  (severity: NoticeSeverity): Build =>
  (base, data) =>
    buildNotice(base, data, severity);

const BY_TYPE = new Map<string, Build>([
  ['user.message', (base, data) => buildMessage(base, data, { role: 'user' })],
  ['assistant.final', (base, data) => buildMessage(base, data, { role: 'assistant' })],
  ['message.created', (base, data) => buildMessage(base, data)],
  ['message.delta', (base, data) => buildMessage(base, data)],
  ['message.completed', (base, data) => buildMessage(base, data)],
  ['plan.created', buildPlan],
  ['plan.updated', buildPlan],
  ['plan.revised', buildPlan],
  ['plan.completed', buildPlan],
  ['artifact.deleted', (base, data) => buildArtifact(base, data, 'deleted')],
  ['artifact.updated', (base, data) => buildArtifact(base, data, 'updated')],
  ['artifact.modified', (base, data) => buildArtifact(base, data, 'updated')],
  ['artifact.created', (base, data) => buildArtifact(base, data, 'created')],
  ['file.written', (base, data) => buildArtifact(base, data, 'created')],
]);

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
  const status = RUN_LIFECYCLE_STATUS_MAP.get(eventType);
  if (status) return buildRunStatus(base, data, status);
  const outcome = INTERACTION_STATUS_MAP.get(eventType);
  if (outcome) return buildInteraction(base, data, outcome === 'resolved' ? 'responded' : outcome);
  const dot = eventType.indexOf('.');
  const build = BY_TYPE.get(eventType) ?? BY_FAMILY.get(eventType.slice(0, Math.max(dot, 0)));
  return build?.(base, data) ?? null;
}

const STEP_ACTIVITIES = new Map<string, ActivityType>([
  ['create_agent', 'agent'],
  ['activate_agent', 'agent'],
  ['deactivate_agent', 'agent'],
  ['activate_toolkit', 'tool'],
  ['deactivate_toolkit', 'tool'],
  ['terminal', 'terminal'],
  ['assign_task', 'task'],
  ['task_state', 'task'],
  ['new_task_state', 'task'],
  ['add_task', 'task'],
  ['remove_task', 'task'],
  ['decompose_text', 'work_log'],
]);

function buildLegacyTimelineNode(base: NodeBase, data: JsonRecord, step: string): TimelineNode {
  const activity = STEP_ACTIVITIES.get(step);
  if (activity) {
    const isOver = /^(?:create_agent|deactivate_.*|terminal)$/.test(step);
    return buildActivity(base, data, activity, isOver ? 'completed' : 'running');
  }
  const severity = NOTICE_STEP_SEVERITY.get(step);
  if (severity) return buildNotice(base, data, severity);

  switch (step) {
    case 'confirmed':
      return buildMessage(base, data, { role: 'user' });
    case 'wait_confirm':
      return buildDirectAnswer(base, data);
    case 'human_reply':
      return buildHumanReply(base, data);
    case 'ask':
      return buildInteraction(base, data, 'requested');
    case 'agent_summary_end':
    case 'agent_end':
      return buildMessage(base, data, { role: 'assistant' });
    case 'end': {
      const content = read(data, 'content', 'result', 'answer', 'message');
      if (!content) return buildRunStatus(base, data, 'completed');
      return buildMessage(base, data, { role: 'assistant', content });
    }
    case 'to_sub_tasks':
    case 'todo_state':
      return buildPlan(base, data);
    case 'write_file':
      return buildArtifact(base, data, 'created');
    default:
      return buildUnknown(base);
  }
}

function buildDirectAnswer(base: NodeBase, data: JsonRecord): TimelineNode {
  const answer = read(data, 'content', 'answer', 'message', 'result');
  if (answer) return buildMessage(base, data, { role: 'assistant', content: answer });
  const question = read(data, 'question');
  if (question) return buildMessage(base, data, { role: 'user', content: question });
  return buildMessage(base, data, { role: 'assistant' });
}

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
