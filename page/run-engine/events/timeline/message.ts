/*
 * Builds a message node from an event's data, after laying the fields of a nested `message` record
 * over the outer ones. The role is settled first, because the purpose depends on it; content,
 * attachments and ids are then read from the same merged record. Chat steps and other events keep
 * their attachments under different keys, and only the former may have paths.
 */
import { asRecord, firstText, type JsonRecord } from '#page/foundation/json-value.ts';
import { isChatStep } from '../event-types.ts';
import type { MessageNode, MessagePurpose, MessageRole, NodeAttachment, NodeBase } from './node.ts';
import { fileNameIn, read } from './text.ts';

const PURPOSES: readonly MessagePurpose[] = [
  'query',
  'narration',
  'agent_result',
  'final',
  'interaction_response',
  'unknown',
];

/**
 * Limits for `handoffsOf`: ids that are too long are dropped rather than cut, and further ids
 * beyond the count are ignored.
 */
const MAX_HANDOFFS = 64;
const MAX_HANDOFF_LENGTH = 128;

/** `known` takes precedence over the event's data. */
export function buildMessage(
  base: NodeBase,
  data: JsonRecord,
  known: { role?: MessageRole; content?: string } = {},
): MessageNode {
  // When both levels have a field, the nested one wins. `record.message` may still be the record
  // itself, which `firstGiven` passes over because it isn't a text.
  const record: JsonRecord = { ...data, ...asRecord(data.message) };
  const speaker = firstText(record.role).toLowerCase();
  // A missing or unfamiliar speaker counts as the assistant.
  const role = known.role ?? (speaker === 'user' || speaker === 'human' ? 'user' : 'assistant');
  const isStreaming = base.eventType === 'message.created' || base.eventType === 'message.delta';
  return {
    kind: 'message',
    role,
    content: known.content ?? contentOf(base, record),
    status: isStreaming ? 'streaming' : 'complete',
    purpose: purposeOf(base, record, role),
    attachments: attachmentsOf(base, record),
    messageId: read(record, 'message_id', 'messageId') || undefined,
    agentId: read(record, 'agent_id', 'agentId') || undefined,
    agentName: read(record, 'agent_name', 'agentName', 'agent') || undefined,
    reviewHandoffIds: handoffsOf(record.review_handoff_ids ?? record.reviewHandoffIds),
    ...base,
  };
}

const DELTA_KEYS = ['delta', 'content_delta', 'text_delta', 'chunk'];

function contentOf({ eventType }: NodeBase, record: JsonRecord): string {
  const isDelta = eventType === 'message.delta';
  // The presence of a key decides, not its value: a delta of "" next to the content "Hello" gives
  // "". Falling through to `content` would add text that the delta didn't carry.
  if (isDelta && DELTA_KEYS.some((key) => Object.hasOwn(record, key))) {
    const { delta, content_delta, text_delta, chunk } = record;
    // `delta` may be the text itself or a record around it. `firstGiven` skips the record and goes
    // on to its fields.
    const inner = asRecord(delta);
    return firstGiven(delta, inner.content, inner.text, content_delta, text_delta, chunk);
  }
  const { content, text, message, answer, result, summary, report, question } = record;
  // Summaries, reports and questions are left out for deltas, so they can't slip into the joined
  // text.
  const others = isDelta ? [] : [summary, report, question];
  return firstGiven(content, text, message, answer, result, ...others);
}

/** Unlike `firstText`, accepts a blank string. */
function firstGiven(...values: unknown[]): string {
  // A piece may be a single space or line break, which must not be lost when pieces are joined.
  // Finite numbers count too, so 0 becomes "0", while NaN is skipped.
  const given = values.find((value) => typeof value === 'string' || Number.isFinite(value));
  return String(given ?? '');
}

/**
 * A recognized purpose in the data wins, then the role, then the step or event type. Because the
 * role comes before the step, a "wait_confirm" that holds only the user's question is a 'query',
 * not 'final'.
 */
function purposeOf(base: NodeBase, record: JsonRecord, role: MessageRole): MessagePurpose {
  const { eventType, legacyStep } = base;
  const named = read(
    record,
    'message_purpose',
    'messagePurpose',
    'display_purpose',
    'displayPurpose',
  );
  const purpose = PURPOSES.find((known) => known === named.trim().toLowerCase());
  if (purpose) return purpose;
  if (role === 'user') return legacyStep === 'human_reply' ? 'interaction_response' : 'query';
  // "wait_confirm" is an answer for which no plan was needed.
  const isFinal = legacyStep === 'end' || legacyStep === 'wait_confirm';
  if (isFinal || eventType === 'assistant.final') return 'final';
  const isResult = legacyStep === 'agent_end' || legacyStep === 'agent_summary_end';
  return isResult ? 'agent_result' : 'narration';
}

function attachmentsOf(base: NodeBase, record: JsonRecord): NodeAttachment[] | undefined {
  const isStep = isChatStep(base);
  const listed = isStep
    ? (record.attaches ?? record.attachments)
    : (record.display_attachments ?? record.displayAttachments);
  const attachments = listOf(listed).flatMap((value) => readAttachment(asRecord(value), isStep));
  if (attachments.length > 0) return attachments;
  if (isStep) return undefined;

  // Events other than chat steps may list bare names instead. These are used only if no full
  // attachment could be read, so the two lists are never mixed.
  const names = listOf(record.attachment_names ?? record.attachmentNames)
    .map((name) => ({ fileName: fileNameIn(name) }))
    .filter(({ fileName }) => fileName);
  return names.length > 0 ? names : undefined;
}

/** Only chat steps have usable paths, because they come from this computer. */
function readAttachment(item: JsonRecord, isStep: boolean): NodeAttachment[] {
  const fileName = read(item, 'file_name', 'fileName', 'name');
  const filePath = isStep
    ? read(item, 'file_path', 'filePath', 'relative_path', 'relativePath')
    : undefined;
  // For a chat step, an empty path means that none was given, and the attachment is left out. For
  // other events the path is undefined, which passes this check.
  if (!fileName || filePath === '') return [];
  const { source } = item;
  return [
    {
      fileName,
      filePath,
      fileId: read(item, 'file_id', 'fileId') || undefined,
      source: source === 'local' || source === 'upload' ? source : undefined,
    },
  ];
}

function handoffsOf(value: unknown): string[] | undefined {
  const ids = listOf(value)
    .map((id) => (typeof id === 'string' ? id.trim() : ''))
    .filter((id) => id && id.length <= MAX_HANDOFF_LENGTH);
  // Duplicates are removed before the limit applies, so they don't use up places.
  return ids.length > 0 ? [...new Set(ids)].slice(0, MAX_HANDOFFS) : undefined;
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}
