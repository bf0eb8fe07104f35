import type { Translate } from '#page/foundation/texts/translation.ts';
import { type InteractionRequest, optionsOf } from '#page/run-engine/chat/index.ts';
import type { Decision } from '#page/run-engine/control/index.ts';

/** Whether what is typed into such a field of a form may neither be shown again nor kept. */
export function isSecretType(type: string | undefined): boolean {
  return /password|secret|credential|token|key/i.test(type ?? '');
}

/**
 * A short text that replaces the controls once the user has decided. Never contains what was typed
 * into a secret field.
 */
export function formatDecisionReceipt(
  interaction: InteractionRequest,
  decision: Decision,
  t: Translate,
): string | undefined {
  if ('option_id' in decision) {
    return optionsOf(interaction).find(({ id }) => id === decision.option_id)?.label;
  }
  if ('decision' in decision) {
    const isRejected = decision.decision === 'rejected';
    return t(isRejected ? 'chat.control-rejected' : 'chat.control-approved-once-receipt');
  }
  const { fields = [] } = interaction;
  if (fields.length === 0) return t('chat.control-form-submitted');
  return fields
    .map(({ id, label, type }) => {
      const value = describe(decision.values[id], isSecretType(type), t);
      return t('common.label-value', { label, value });
    })
    .join('\n');
}

function describe(value: unknown, isSecret: boolean, t: Translate): string | number {
  if (isSecret) return t('chat.control-redacted');
  if (typeof value === 'string' || typeof value === 'number') return value;
  if (typeof value !== 'boolean') return t('chat.control-submitted');
  return t(value ? 'chat.control-yes' : 'chat.control-no');
}
