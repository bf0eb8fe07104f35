import { CircleHelp, ShieldAlert } from 'lucide-react';
import { type FormEvent, useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { i18n } from '#page/foundation/texts/translation.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import type { InteractionRequest } from '#page/run-engine/chat/task/task-types.ts';
import {
  type Decision,
  decideInteraction,
  isInteractionStillPending,
} from '#page/run-engine/control/index.ts';
import { formatDecisionReceipt, optionsOf } from './decision-receipt.ts';
import { InteractionDetails } from './interaction-details.tsx';

interface Props {
  interaction: InteractionRequest;
  /** An answer given earlier. */
  response?: string;
  /** Can't be answered, unless the run turns out to be still waiting. */
  readOnly?: boolean;
  onResolved?: (receipt?: string) => void;
  /** The short form used in the work log. */
  timelineReceipt?: boolean;
}

/** An agent's question or request, with the controls to answer it. */
export function HumanInteractionCard(properties: Props) {
  return <Card key={properties.interaction.interaction_id} {...properties} />;
}

function Card({
  interaction,
  response,
  readOnly = false,
  onResolved,
  timelineReceipt = false,
}: Props) {
  const { t } = useTranslation(undefined, { i18n });
  const actorId = useAuthStore((state) => state.user_id);
  const formId = useId();
  // Kept when a decision is sent again, so that it only counts once.
  const [decisionRequestId] = useState(uniqueId);
  const [state, setState] = useState<'open' | 'submitting' | 'decided'>('open');
  const [receipt, setReceipt] = useState<string>();
  const [error, setError] = useState('');
  const [values, setValues] = useState<Record<string, string>>({});
  const isStillPending = useStillPending(interaction, readOnly);

  const { interaction_type: type, fields = [], question } = interaction;
  const isApproval = type === 'approval';
  const shownResponse = response?.trim() || receipt;
  const isLocked = (readOnly && !isStillPending) || state !== 'open';
  const isDisabled = isLocked || Boolean(shownResponse);
  const isSubmitting = state === 'submitting';
  if (state === 'decided' && !timelineReceipt) return null;
  const inputRequired = t('chat.control-input-required');
  const icon = isApproval ? ShieldAlert : CircleHelp;
  if (timelineReceipt && isApproval) {
    return (
      <p className="flex items-center gap-2 text-ds-text-base text-ds-warning-text">
        <IconGlyph icon={icon} />
        {inputRequired}
      </p>
    );
  }

  async function submitCardDecision(decision: Decision) {
    if (isLocked) return;
    setState('submitting');
    setError('');
    try {
      await decideInteraction(interaction, {
        decisionRequestId,
        decision,
        actorId: String(actorId ?? ''),
      });
    } catch (failure) {
      console.error('[HumanInteractionCard] decision failed', failure);
      const text = reasonOf(failure, t('chat.control-decision-failed'));
      setError(text);
      setState('open');
      toast.error(text);
      return;
    }
    const summary = formatDecisionReceipt(interaction, decision, t);
    setReceipt(summary);
    setState('decided');
    onResolved?.(summary || undefined);
  }

  function submitForm(event: FormEvent) {
    event.preventDefault();
    void submitCardDecision({ values });
  }

  const title =
    (!timelineReceipt &&
      (interaction.title || (isApproval && t('chat.control-approval-required')))) ||
    inputRequired;
  return (
    <section
      aria-label={title}
      className={joinClassNames(
        'flex gap-3 rounded-card border border-ds-border-warning-transparent-default bg-ds-neutral-subtle-default p-4',
        timelineReceipt ? 'w-full' : 'my-2',
      )}
    >
      <IconGlyph icon={icon} className="mt-0.5 text-ds-warning-text" />
      <div className="flex min-w-0 flex-1 flex-col gap-3 text-ds-text-base">
        <div className="flex flex-col gap-1">
          <h4 className="font-medium text-ds-ink-default-default">{title}</h4>
          {question && (
            <p className="wrap-anywhere whitespace-pre-wrap text-ds-ink-muted-default">
              {question}
            </p>
          )}
        </div>
        {!timelineReceipt && <InteractionDetails interaction={interaction} />}
        {shownResponse ? (
          <div>
            <p className="text-ds-ink-subtle-default text-ds-text-meta">
              {t('chat.control-your-response')}
            </p>
            <p className="wrap-anywhere whitespace-pre-wrap">{shownResponse}</p>
          </div>
        ) : (
          <>
            {type === 'form' && (
              <form id={formId} onSubmit={submitForm} className="flex flex-col gap-3">
                {fields.map((field) => (
                  <Input
                    key={field.id}
                    title={field.label}
                    type={field.type ?? 'text'}
                    required={field.required}
                    disabled={isDisabled}
                    value={values[field.id] ?? ''}
                    onChange={({ target }) => setValues({ ...values, [field.id]: target.value })}
                  />
                ))}
              </form>
            )}
            <div className="flex flex-wrap gap-2 empty:hidden">{controls()}</div>
          </>
        )}
        <p role="status" className="text-ds-ink-muted-default text-ds-text-meta empty:hidden">
          {isSubmitting && t('chat.control-decision-saving')}
          {state === 'decided' && (
            <span className="text-ds-success-text">{t('chat.control-decision-saved')}</span>
          )}
        </p>
        {error && (
          <p role="alert" className="text-ds-error-text text-ds-text-meta">
            {error}
          </p>
        )}
      </div>
    </section>
  );

  function controls() {
    const button = { type: 'button', size: 'sm', disabled: isDisabled } as const;
    const submitting = t('chat.control-submitting');
    const decide = (decision: Decision) => () => void submitCardDecision(decision);
    switch (type) {
      case 'question':
        return null;
      case 'choice':
        return optionsOf(interaction).map((option) => (
          <Button
            {...button}
            key={option.id}
            variant="outline"
            onClick={decide({ option_id: option.id, value: option.value })}
          >
            {option.label}
          </Button>
        ));
      case 'form':
        return (
          <Button {...button} type="submit" form={formId}>
            {isSubmitting ? submitting : t('chat.control-submit')}
          </Button>
        );
      case 'approval':
        return (
          <>
            <Button {...button} onClick={decide({ decision: 'approved', scope: 'once' })}>
              {isSubmitting ? t('chat.control-approving') : t('chat.control-approve-once')}
            </Button>
            {interaction.allowed_scopes?.includes('space') && (
              <Button
                {...button}
                variant="outline"
                onClick={decide({ decision: 'approved', scope: 'space' })}
              >
                {t('chat.control-approve-space')}
              </Button>
            )}
            <Button
              {...button}
              variant="ghost"
              onClick={decide({ decision: 'rejected', scope: 'once' })}
            >
              {t('chat.control-reject')}
            </Button>
          </>
        );
      default:
        return (
          <>
            <Button {...button} onClick={decide({ decision: 'approved' })}>
              {isSubmitting ? submitting : t('chat.control-confirm')}
            </Button>
            <Button {...button} variant="ghost" onClick={decide({ decision: 'rejected' })}>
              {t('chat.control-reject')}
            </Button>
          </>
        );
    }
  }
}

/** A run may still be waiting for an answer although its task looks finished. */
function useStillPending(interaction: InteractionRequest, readOnly: boolean): boolean {
  const { run_id, interaction_id, version, action_digest } = interaction;
  const [isPending, setIsPending] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same request in a new object asks nothing new.
  useEffect(() => {
    setIsPending(false);
    if (!readOnly || !run_id) return;
    let isCurrent = true;
    isInteractionStillPending(interaction).then(
      (answer) => isCurrent && setIsPending(answer),
      (error) =>
        console.warn('[HumanInteractionCard] pending interaction revalidation failed', error),
    );
    return () => {
      isCurrent = false;
    };
  }, [readOnly, run_id, interaction_id, version, action_digest]);
  return isPending;
}
