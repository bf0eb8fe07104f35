/*
 * Builds notices in two ways. `buildNotice` takes text and severity from the event's data and
 * falls back to the event's name and the caller's severity. `buildWriterNotice` uses translated
 * texts instead, and reads only the place in the queue from the data.
 */
import type { JsonRecord } from '#page/foundation/json-value.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import type { NoticeSeverity } from '../event-types.ts';
import type { NodeBase, NoticeNode } from './node.ts';
import { humanizeEventName, read } from './text.ts';

const SEVERITIES: readonly NoticeSeverity[] = ['info', 'success', 'warning', 'error'];
const PURPOSES = ['progress', 'result', 'decision', 'status'] as const;

export function buildNotice(
  base: NodeBase,
  data: JsonRecord,
  defaultSeverity: NoticeSeverity,
): NoticeNode {
  // Lowercase lets "Warning" match. A word outside the list, such as "critical", gives way to the
  // caller's default.
  const severity = read(data, 'severity').toLowerCase();
  const purpose = read(data, 'purpose').toLowerCase();
  const content = read(
    data,
    'notice',
    'content',
    'message_description',
    'messageDescription',
    'message',
    'error',
    'reason',
    'answer',
  );
  // The step id can also come from the envelope's correlation, when the data itself has none.
  return {
    kind: 'notice',
    severity: SEVERITIES.find((known) => known === severity) ?? defaultSeverity,
    content: content || humanizeEventName(base.legacyStep || base.eventType),
    title: read(data, 'title', 'message_title', 'messageTitle') || undefined,
    purpose: PURPOSES.find((known) => known === purpose),
    noticeId: read(data, 'notice_id', 'noticeId') || undefined,
    code: read(data, 'code') || undefined,
    toolCallId: read(data, 'tool_call_id', 'toolCallId', 'call_id', 'callId') || undefined,
    stepId: read(data, 'step_id', 'stepId') || base.semantic?.correlation.step_id,
    ...base,
  };
}

/** Only one task at a time writes to a Space; others wait for their turn. */
export function buildWriterNotice(base: NodeBase, data: JsonRecord): NoticeNode | null {
  // `as const` keeps `kind` and `severity` as literals; as plain strings they wouldn't fit
  // `NoticeNode`.
  const notice = { ...base, kind: 'notice', severity: 'info' } as const;
  if (base.eventType === 'workspace.writer.acquired') {
    return {
      ...notice,
      title: translate('chat.workspace-available-title'),
      content: translate('chat.workspace-available-description'),
    };
  }
  // For other "workspace." events, null makes `toTimelineNode` show an unknown node.
  if (base.eventType !== 'workspace.writer.queued') return null;
  // A missing position reads as "", which `Number` turns into 0, so the check below leaves the
  // place out of the text. "3" is shown, while "2.5" and "abc" are not.
  const place = Number(read(data, 'queue_position'));
  const position =
    Number.isInteger(place) && place > 0
      ? translate('chat.workspace-queue-position', { position: place })
      : '';
  return {
    ...notice,
    title: translate('chat.workspace-waiting-title'),
    content: translate('chat.workspace-waiting-description', { position }),
  };
}
