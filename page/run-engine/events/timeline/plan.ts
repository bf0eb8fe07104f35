/*
 * Builds a plan node from data whose fields may be at the top level or in a nested `plan`, which
 * wins. Title and summary come from their own fields or, failing that, from the combined text in
 * `summary_task`. Tasks may be texts or records, and `readTask` returns a list so that unusable
 * ones simply vanish.
 */
import { isRecord } from '#api/json.ts';
import { asRecord, type JsonRecord } from '#page/foundation/json-value.ts';
import type { NodeBase, PlanNode, PlanTask, PlanTaskStatus } from './node.ts';
import { read, stripTaskTags } from './text.ts';

export function buildPlan(base: NodeBase, data: JsonRecord): PlanNode {
  const record: JsonRecord = { ...data, ...asRecord(data.plan) };
  const [name, description] = readSummary(read(record, 'summary_task'));
  const title = read(record, 'display_title', 'displayTitle', 'title', 'name') || name;
  const summary =
    read(record, 'display_summary', 'displaySummary', 'summary', 'description') || description;
  const tasks = [record.tasks, record.sub_tasks, record.todos].find(Array.isArray) ?? [];
  // The default task id uses the position in the original list, so dropped entries don't renumber
  // the others, and the same event gives the same ids again.
  return {
    kind: 'plan',
    status: statusOf(base),
    title: title || undefined,
    summary: summary || undefined,
    tasks: tasks.flatMap((task: unknown, index: number) =>
      readTask(task, `${base.id}:task:${index}`),
    ),
    ...base,
  };
}

function statusOf({ eventType }: NodeBase): PlanNode['status'] {
  if (!eventType.startsWith('plan.')) return undefined;
  return eventType === 'plan.completed' ? 'completed' : 'active';
}

/** Splits "name|summary"; without a bar, everything is the summary. */
function readSummary(text: string): [string, string] {
  // Only the first bar splits: "Trip|Book a | b" gives "Trip" and "Book a | b".
  const bar = text.indexOf('|');
  return bar < 0 ? ['', text] : [text.slice(0, bar).trim(), text.slice(bar + 1).trim()];
}

function readTask(item: unknown, defaultId: string): PlanTask[] {
  if (typeof item === 'string') {
    // A plain text carries no state, so the task counts as pending.
    return [{ id: defaultId, title: stripTaskTags(item), status: 'pending' }];
  }
  if (!isRecord(item)) return [];
  const title = stripTaskTags(
    read(item, 'title', 'content', 'description', 'active_form', 'summary', 'name'),
  );
  if (!title) return [];
  // A missing status reads as "", which the table maps to 'pending'. A word that the table lacks,
  // such as "paused", becomes 'unknown' instead.
  const status = read(item, 'status', 'state').toLowerCase();
  return [
    {
      id: read(item, 'id', 'task_id', 'taskId') || defaultId,
      title,
      status: TASK_STATUSES.get(status) ?? 'unknown',
      agentId: read(item, 'agent_id', 'assignee_id') || undefined,
      agentName: read(item, 'agent_name', 'assignee_name') || undefined,
    },
  ];
}

const TASK_STATUSES = new Map<string, PlanTaskStatus>([
  ['', 'pending'],
  ['pending', 'pending'],
  ['open', 'pending'],
  ['waiting', 'pending'],
  ['running', 'running'],
  ['in_progress', 'running'],
  ['active', 'running'],
  ['completed', 'completed'],
  ['complete', 'completed'],
  ['done', 'completed'],
  ['success', 'completed'],
  ['failed', 'failed'],
  ['error', 'failed'],
  ['skipped', 'skipped'],
  ['blocked', 'blocked'],
]);
