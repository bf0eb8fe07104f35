import type { Translate } from '#page/foundation/texts/translation.ts';
import type { ChatTask, InteractionRequest } from '#page/run-engine/chat/task/task-types.ts';
import type { Decision } from '#page/run-engine/control/index.ts';
import { hasRunEnded } from '../turn/turn-view.ts';

export interface InteractionOption {
  id: string;
  label: string;
  value?: unknown;
}

/** The backend names an option by either of two fields. */
export function optionsOf({ options = [] }: InteractionRequest): InteractionOption[] {
  return options.map((option: InteractionOption & { option_id?: string }) => ({
    ...option,
    id: option.option_id ?? option.id,
  }));
}

/** Whether a question of a recorded or finished task is only shown. */
export function isInteractionReadOnly({
  interaction,
  activeTaskId,
  taskType,
  taskStatus,
  durableRunStatus,
}: {
  interaction: InteractionRequest;
  activeTaskId: string;
  taskType: ChatTask['type'];
  taskStatus: ChatTask['status'];
  durableRunStatus: ChatTask['durableRunStatus'];
}): boolean {
  if (taskType === 'share') return true;
  if (interaction.run_id === activeTaskId && !hasRunEnded(durableRunStatus)) return false;
  return taskType === 'replay' || taskStatus === 'finished';
}

const SECRET_TYPE = /password|secret|credential|token|key/i;

/** What stands for the decision afterwards; nothing of what was typed into a secret field. */
export function formatDecisionReceipt(
  interaction: InteractionRequest,
  decision: Decision,
  t: Translate,
): string | undefined {
  if ('option_id' in decision) {
    return optionsOf(interaction).find(({ id }) => id === decision.option_id)?.label;
  }
  if ('decision' in decision) {
    if (decision.decision === 'rejected') return t('chat.control-rejected');
    if (decision.scope === 'run') return t('chat.control-approved-run-receipt');
    if (decision.scope === 'space') return t('chat.control-approved-space-receipt');
    return t('chat.control-approved-once-receipt');
  }
  const { fields = [] } = interaction;
  if (fields.length === 0) return t('chat.control-form-submitted');
  return fields
    .map(({ id, label, type = 'text' }) => {
      const value = decision.values[id];
      if (SECRET_TYPE.test(type)) return `${label}: ${t('chat.control-redacted')}`;
      if (typeof value === 'string' || typeof value === 'number') return `${label}: ${value}`;
      if (typeof value !== 'boolean') return `${label}: ${t('chat.control-submitted')}`;
      return `${label}: ${value ? t('chat.control-yes') : t('chat.control-no')}`;
    })
    .join('\n');
}

/** Stays the same when a decision is sent again, so that the run takes it once. */
export function newDecisionRequestId(): string {
  // Pages that aren't served securely lack it.
  return (
    globalThis.crypto?.randomUUID?.() ??
    `interaction-${Date.now()}-${Math.random().toString(16).slice(2)}`
  );
}
