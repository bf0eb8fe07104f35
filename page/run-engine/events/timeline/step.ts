/*
 * Builds the timeline's node for a step from an event. Most fields are looked up in the `step`
 * record first, then in the data around it or in the event's semantic part, so events that fill in
 * only some of these still give a node. The step's id and status decide whether there is a node at
 * all.
 */
import { asRecord, type JsonRecord } from '#page/foundation/json-value.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { lastWordOf } from '../event-types.ts';
import type { NodeBase, StepNode, StepStatus } from './node.ts';
import { phaseOf } from './phase.ts';
import { read } from './text.ts';

const STATUSES: readonly StepStatus[] = [
  'pending',
  'running',
  'blocked',
  'completed',
  'failed',
  'cancelled',
  'interrupted',
];

/** Returns null for a step without an id or a known status. */
export function buildStep(base: NodeBase, data: JsonRecord): StepNode | null {
  const step = asRecord(data.step);
  const owner = asRecord(step.owner);
  const { semantic, eventType } = base;
  const { correlation, subject, actor } = semantic ?? {};
  const stepId =
    read(step, 'step_id', 'stepId') ||
    read(data, 'step_id', 'stepId') ||
    (subject?.type === 'step' && subject.id);
  // Compared in lower case, so "Running" is found as 'running'. A word outside the list gives no
  // node.
  const reported = read(step, 'status') || semantic?.lifecycle.status || lastWordOf(eventType);
  const status = STATUSES.find((known) => known === reported.toLowerCase());
  if (!stepId || !status) return null;

  // `Number('')` would be 0, so a missing ordinal becomes NaN and then undefined, while the text
  // "0" stays 0.
  const ordinal = Number(read(step, 'ordinal') || Number.NaN);
  // `base` is spread last, so its fields win over any of the same name above.
  return {
    kind: 'step',
    stepId,
    status,
    phase: phaseOf(base, status),
    title: read(step, 'title') || read(data, 'display_title') || translate('chat.task-step'),
    summary: read(step, 'summary') || read(data, 'display_summary') || undefined,
    planId: read(step, 'plan_id', 'planId') || undefined,
    planItemId: read(step, 'plan_item_id', 'planItemId') || correlation?.plan_item_id,
    parentStepId: read(step, 'parent_step_id', 'parentStepId') || correlation?.parent_step_id,
    ordinal: Number.isFinite(ordinal) ? ordinal : undefined,
    agentId: read(owner, 'agent_id', 'agentId') || actor?.id,
    agentName: read(owner, 'agent_name', 'agentName') || actor?.name,
    attemptId: read(data, 'attempt_id') || correlation?.attempt_id,
    source: 'authored',
    ...base,
  };
}
