import { TriangleAlert } from 'lucide-react';
import { type KeyboardEvent, useLayoutEffect } from 'react';
import { useTranslation } from 'react-i18next';
import type { SessionMode } from '#api/backend.ts';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { Button } from '#page/kit/components/button.tsx';
import { catchLateClicks } from '#page/kit/components/catch-late-clicks.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { focusAtEnd, focusIfUnused } from '#page/kit/focus-at-end.ts';
import { ApprovalSurface } from './approval/approval-surface.tsx';
import type { ControlVariant } from './approval/control-variant.ts';
import { ComposerInput, type ComposerInputProps } from './composer-input.tsx';
import { ENTERING_CLASS } from './entrance-animation.ts';
import { ComposerFooter } from './footer/composer-footer.tsx';
import { PickerPanel, usePicker } from './pickers/picker-panel.tsx';
import { PlanBar, type PlanBarProps } from './plan-bar.tsx';
import { type QueuedMessageItem, QueuedMessageList } from './queued-messages.tsx';
import { useSmoothHeight } from './use-smooth-height.ts';

export interface BottomBoxProps {
  /** Waits for the user. */
  plan?: PlanBarProps;
  variant?: ControlVariant;
  queuedMessages?: QueuedMessageItem[];
  inputProps: ComposerInputProps;
  /** The footer is hidden without it. */
  sessionMode?: SessionMode;
  /** Without it, the mode is only shown. */
  onSessionModeChange?(mode: SessionMode): void;
  /** The session whose model the footer shows. */
  modelSelectProjectId?: string;
  /** No model is set up, so nothing can be written until the user chooses one. */
  noModelOverlay?: boolean;
}

/** The bottom of a session: queued messages, requests from agents, and the composer. */
export function BottomBox({
  plan,
  variant = { kind: 'input' },
  queuedMessages = [],
  inputProps,
  sessionMode,
  onSessionModeChange,
  modelSelectProjectId,
  noModelOverlay = false,
}: BottomBoxProps) {
  const { t } = useTranslation();
  const isInput = variant.kind === 'input';
  const picker = usePicker(isInput);
  const content = useSmoothHeight(isInput);
  const isModelMissing = noModelOverlay && isInput;
  const approvalId = isInput ? undefined : variant.interaction.interaction_id;
  // The button that had the keyboard may have gone. Whoever types on must not press the next one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each approval.
  useLayoutEffect(() => {
    if (!inputProps.disabled) focusIfUnused(inputProps.textareaRef.current);
  }, [approvalId]);

  function handleKey({ key, ctrlKey, metaKey, altKey, target, currentTarget }: KeyboardEvent) {
    // Whoever has chosen something in the picker is back in the field.
    if (key === 'Escape') picker.close();
    // Whoever has clicked a button beside the field, and types on, means the field.
    const isText = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey;
    if (!isText || inputProps.disabled) return;
    // What is typed in a menu of the footer bubbles up to here, too.
    const button = (target as Element).closest('button');
    if (button && currentTarget.contains(button)) focusAtEnd(inputProps.textareaRef.current);
  }

  return (
    <div className="relative flex w-full flex-col gap-2">
      {queuedMessages.length > 0 && (
        <div
          data-plan={plan?.state}
          className={joinClassNames(ENTERING_CLASS, 'starting:translate-y-1')}
        >
          <QueuedMessageList queuedMessages={queuedMessages} />
        </div>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the field in it is what is used. */}
      <div
        onKeyDown={handleKey}
        className={joinClassNames(
          'relative flex flex-col justify-end overflow-clip rounded-[16px] border border-ds-hairline-subtle-default bg-ds-neutral-default-default shadow-card transition-colors',
          plan && 'border-ds-border-success-default-default bg-ds-bg-success-subtle-default',
        )}
      >
        <div ref={content} className="group/box flex flex-col gap-1 p-1">
          {plan && (
            <div ref={catchSecondClick}>
              <PlanBar key={plan.state} {...plan} />
            </div>
          )}
          {/* Stays behind an approval, and as wide as it was, so that an input method isn't disturbed. */}
          <div
            className={
              isInput
                ? joinClassNames(
                    ENTERING_CLASS,
                    'grid *:col-start-1 *:row-start-1 *:min-w-0 starting:translate-y-1.5',
                  )
                : 'pointer-events-none absolute inset-x-1 bottom-1 opacity-0'
            }
          >
            <div inert={isModelMissing}>
              <ComposerInput
                {...inputProps}
                {...picker.toggles}
                header={isInput ? variant.header : undefined}
                isBehindApproval={!isInput}
              />
            </div>
            {/* A model can also be chosen in the footer. */}
            {isModelMissing && <NoModelNotice />}
          </div>
          {!isInput && (
            <section
              // A key that answered one approval must not answer the next.
              key={approvalId}
              aria-label={t('chat.control-region-label')}
              aria-live="assertive"
              className={joinClassNames(ENTERING_CLASS, 'starting:translate-y-1.5')}
            >
              <ApprovalSurface {...variant} />
            </section>
          )}
          {sessionMode && isInput && (
            <ComposerFooter
              sessionMode={sessionMode}
              onSessionModeChange={onSessionModeChange}
              projectId={modelSelectProjectId}
              disabled={inputProps.disabled}
            />
          )}
        </div>
      </div>
      {picker.open && <PickerPanel key={picker.open} {...picker} inputProps={inputProps} />}
    </div>
  );
}

/** Once a plan has started, the last queued message moves to where "Start now" was. */
function catchSecondClick(plan: HTMLElement | null) {
  return plan ? () => catchLateClicks(plan) : undefined;
}

function NoModelNotice() {
  const { t } = useTranslation();
  return (
    <div
      role="alert"
      className="z-10 flex items-center justify-center gap-2 rounded-card bg-ds-bg-warning-subtle-default px-4 py-2 text-ds-warning-text"
    >
      <TriangleAlert aria-hidden className="size-icon-md shrink-0" />
      <span>{t('layout.please-select-model')}</span>
      <Button tone="warning" size="xs" onClick={() => openSettingsSection('models')}>
        {t('layout.select-model-cta')}
      </Button>
    </div>
  );
}
