/*
 * Shows what an agent asks in the chat, offers the controls that fit the type of the request,
 * sends the decision to the run and then puts a receipt in place of the controls. One hook finds
 * out whether a read-only request is still waiting, one takes a decision from open through
 * submitting to decided, and one keeps what is typed into a form as a draft in the task's record.
 * A click or a submitted form goes through onDecide, which drops it while the card is locked, and
 * on to decide. The draft outlives a failed attempt and is cleared after a successful one.
 */
import { CircleHelp } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { Button, SENTENCE_BUTTON_CLASS } from '#page/kit/components/button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import {
  changeTaskRecord,
  getTaskRecord,
  type InteractionRequest,
  optionsOf,
} from '#page/run-engine/chat/index.ts';
import {
  type Decision,
  isInteractionStillPending,
  submitInteractionDecision,
} from '#page/run-engine/control/index.ts';
import { CompactMarkdown } from '../cards/compact-markdown.tsx';
import { useReportedView } from './cards-in-view.ts';
import { formatDecisionReceipt, isSecretType } from './decision-receipt.ts';
import { useComingIntoView } from './use-coming-into-view.ts';

interface Props {
  interaction: InteractionRequest;
  /** Can't be answered, unless the run turns out to be still waiting. */
  readOnly: boolean;
  /**
   * Called once a decision was submitted without an error, not after a failed attempt. The receipt
   * is undefined when there is no text for it.
   */
  onResolved: (receipt?: string) => void;
}

/** An agent's request that isn't answered in words, with its controls. */
export function HumanInteractionCard(properties: Props) {
  // The key mounts a new card for each request. Without it, the next request in the same place
  // would inherit the decided state, the receipt, the typed values and even the id under which the
  // last decision was sent.
  return <Card key={properties.interaction.interaction_id} {...properties} />;
}

function Card({ interaction, readOnly, onResolved }: Props) {
  const { t } = useTranslation();
  const isStillPending = useStillPending(interaction, readOnly);
  const { state, receipt, error, decide } = useDecision(interaction, onResolved);
  // A read-only card stays locked until the run confirms that it still waits: with readOnly true,
  // isStillPending true and state 'open' this is false, and it turns true again as soon as a
  // decision is being sent.
  const isLocked = (readOnly && !isStillPending) || state !== 'open';
  const title = t('chat.control-input-required');
  const card = useRef<HTMLElement>(null);
  // Follows the lock, so a read-only card that turns out to be waiting comes into view once it can
  // be answered.
  useComingIntoView(card, !isLocked);
  useReportedView(card, interaction.interaction_id);
  return (
    <section
      ref={card}
      aria-label={title}
      // Leaves room for the button that stops the task.
      className="flex w-full scroll-mb-14 gap-3 rounded-card border border-ds-border-warning-transparent-default bg-ds-neutral-subtle-default p-4"
    >
      <IconGlyph icon={CircleHelp} className="mt-0.5 text-ds-warning-text" />
      <div className="flex min-w-0 flex-1 flex-col gap-3 text-ds-text-base">
        <div className="flex flex-col gap-1">
          <h4 className="font-medium text-ds-ink-default-default">{title}</h4>
          {interaction.question && <CompactMarkdown content={interaction.question} />}
        </div>
        {receipt ? (
          <div>
            <p className="text-ds-ink-subtle-default text-ds-text-meta">
              {t('chat.control-your-response')}
            </p>
            <p dir="auto" className="wrap-anywhere whitespace-pre-wrap">
              {receipt}
            </p>
          </div>
        ) : (
          <Controls
            interaction={interaction}
            isLocked={isLocked}
            isSubmitting={state === 'submitting'}
            onDecide={(decision) => !isLocked && void decide(decision)}
          />
        )}
        <p role="status" className="text-ds-ink-muted-default text-ds-text-meta empty:hidden">
          {state === 'submitting' && t('chat.control-decision-saving')}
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
}

function useDecision(interaction: InteractionRequest, onResolved: Props['onResolved']) {
  const { t } = useTranslation();
  const actorId = useAuthStore((state) => state.user_id);
  // Kept when a decision is sent again, so that it only counts once.
  const [decisionRequestId] = useState(uniqueId);
  // Only a failed attempt leads from submitting back to open. Nothing leaves decided, so the
  // controls stay locked even if there is no receipt to replace them.
  const [state, setState] = useState<'open' | 'submitting' | 'decided'>('open');
  const [receipt, setReceipt] = useState<string>();
  const [error, setError] = useState('');

  // A failed submission is dealt with in here and doesn't reject, so the caller needn't wait for
  // the promise.
  async function decide(decision: Decision): Promise<void> {
    setState('submitting');
    setError('');
    try {
      await submitInteractionDecision(interaction, {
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
      // Leaves before the receipt and the draft are touched, so the user can try again with the
      // same values and the same request id.
      return;
    }
    // Undefined when the chosen option isn't found among those of the request.
    const summary = formatDecisionReceipt(interaction, decision, t);
    setReceipt(summary);
    // Has to come after the submission succeeded, or a failed one would cost the user the draft.
    // The fallback for a missing run id matches the one in useFormValues, so both use the same
    // record.
    void changeTaskRecord(interaction.run_id ?? '', { formDraft: undefined });
    setState('decided');
    onResolved(summary || undefined);
  }
  return { state, receipt, error, decide };
}

interface ControlsProps {
  interaction: InteractionRequest;
  isLocked: boolean;
  isSubmitting: boolean;
  onDecide(decision: Decision): void;
}

function Controls({ interaction, isLocked, isSubmitting, onDecide }: ControlsProps) {
  const { t } = useTranslation();
  const [values, changeValue] = useFormValues(interaction);
  // While a decision is being sent the controls are locked but not disabled: the buttons look busy
  // and the inputs are read-only. Once it is decided, isLocked is true and isSubmitting false,
  // which disables them.
  const isDisabled = isLocked && !isSubmitting;
  // The form's own button sets its type after spreading these, since 'button' wouldn't submit the
  // form.
  const button = {
    type: 'button',
    size: 'sm',
    disabled: isDisabled,
    isBusy: isSubmitting,
  } as const;
  const submitting = t('chat.control-submitting');
  switch (interaction.interaction_type) {
    case 'choice':
    case 'question':
      return (
        <div className="flex flex-wrap gap-2">
          {optionsOf(interaction).map(({ id, label, value }) => (
            <Button
              {...button}
              key={id}
              variant="outline"
              className={SENTENCE_BUTTON_CLASS}
              onClick={() => onDecide({ option_id: id, value })}
            >
              {label}
            </Button>
          ))}
        </div>
      );
    case 'form':
      return (
        <form
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load a page.
            event.preventDefault();
            // Holds only fields that were changed or came from the draft; an untouched one shows
            // as empty but has no entry.
            onDecide({ values });
          }}
          className="flex flex-col gap-3"
        >
          {interaction.fields?.map(({ id, label, type = 'text', required }) => (
            <Input
              key={id}
              title={label}
              type={type}
              required={required}
              disabled={isDisabled}
              readOnly={isSubmitting}
              value={values[id] ?? ''}
              onChange={({ target }) => changeValue(id, target.value)}
            />
          ))}
          <Button {...button} type="submit" className="self-start">
            {isSubmitting ? submitting : t('chat.control-submit')}
          </Button>
        </form>
      );
    // Requests of every other type are approved or rejected, and neither decision carries a scope.
    default:
      return (
        <div className="flex flex-wrap gap-2">
          <Button {...button} onClick={() => onDecide({ decision: 'approved' })}>
            {isSubmitting ? submitting : t('chat.control-confirm')}
          </Button>
          <Button {...button} variant="ghost" onClick={() => onDecide({ decision: 'rejected' })}>
            {t('chat.control-reject')}
          </Button>
        </div>
      );
  }
}

/**
 * The values of the form. They are kept when the user opens another session or reloads the page.
 */
function useFormValues({ interaction_id: interactionId, run_id, fields }: InteractionRequest) {
  const taskId = run_id ?? '';
  const [values, setValues] = useState(() => {
    // A task's record has one draft, so its id is compared: what was typed for an earlier question
    // of the same run must not fill in this one.
    const draft = getTaskRecord(taskId)?.formDraft;
    return draft?.interactionId === interactionId ? draft.values : {};
  });
  function changeValue(field: string, value: string): void {
    const changed = { ...values, [field]: value };
    setValues(changed);
    // Secret values stay on the screen but out of the draft. With a text field 'user' and a
    // password field 'pw', the set holds 'pw' and only 'user' is kept, so 'pw' has to be typed
    // again after a reload.
    const secret = new Set(fields?.flatMap(({ id, type }) => (isSecretType(type) ? id : [])));
    const kept = Object.entries(changed).filter(([id]) => !secret.has(id));
    void changeTaskRecord(taskId, {
      formDraft: { interactionId, values: Object.fromEntries(kept) },
    });
  }
  return [values, changeValue] as const;
}

/** A run may still be waiting for an answer although its task looks finished. */
function useStillPending(interaction: InteractionRequest, readOnly: boolean): boolean {
  const { run_id, interaction_id, version, action_digest } = interaction;
  const [isPending, setIsPending] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same request in a new object asks nothing new.
  useEffect(() => {
    // An answer about an earlier version of the request must not keep this one unlocked while the
    // new answer is on its way.
    setIsPending(false);
    // A card that can be answered anyway needs no check, and without a run there is nothing to
    // ask, so a read-only one stays locked.
    if (!readOnly || !run_id) return;
    let isCurrent = true;
    // If the check fails, the card stays locked and the user sees no error.
    isInteractionStillPending(interaction).then(
      (answer) => isCurrent && setIsPending(answer),
      (error) =>
        console.warn('[HumanInteractionCard] pending interaction revalidation failed', error),
    );
    return () => {
      // An answer that arrives after the request changed or the card is gone is ignored.
      isCurrent = false;
    };
  }, [readOnly, run_id, interaction_id, version, action_digest]);
  return isPending;
}
