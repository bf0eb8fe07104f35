/*
 * Offers one bar for confirming a new plan and one for saving an edited plan. Both fill in the
 * label and handler of a shared private bar, which lays out the edit button and the main button.
 * Only the confirm bar adds a countdown, passed as children; it shows the time left but doesn't
 * start the plan itself.
 */
import { Pencil } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';

/**
 * Several ticks per second keep the shown number close to the clock.
 */
const COUNTDOWN_STEP_MS = 250;

interface PlanBarProps {
  onEdit?(): void;
  /**
   * Marks the main button as busy; the edit button isn't affected.
   */
  loading: boolean;
}

interface PlanConfirmBarProps extends PlanBarProps {
  onStartTask?(): void;
  /** When the plan starts by itself, in epoch milliseconds. */
  autoStartDeadline?: number | null;
}

/** A new plan is waiting to be confirmed. */
export function PlanConfirmBar({ onStartTask, autoStartDeadline, ...bar }: PlanConfirmBarProps) {
  const { t } = useTranslation();
  // A missing deadline, null or 0 shows no countdown. The key replaces the countdown when the
  // deadline changes, so its first number already belongs to the new one.
  return (
    <PlanBar {...bar} action={t('chat.start-task')} onAction={onStartTask}>
      {autoStartDeadline && <Countdown key={autoStartDeadline} deadline={autoStartDeadline} />}
    </PlanBar>
  );
}

/** The user has edited the plan. */
export function PlanSaveBar({ onSave, ...bar }: PlanBarProps & { onSave?(): void }) {
  const { t } = useTranslation();
  return <PlanBar {...bar} action={t('layout.save')} onAction={onSave} />;
}

/**
 * What the two exported bars fill in: the label is already translated, and the children stand
 * between the edit button and the main button.
 */
interface BarProps extends PlanBarProps {
  action: string;
  onAction?(): void;
  children?: ReactNode;
}

function PlanBar({ onEdit, loading, action, onAction, children }: BarProps) {
  const { t } = useTranslation();
  return (
    <div className="flex items-center gap-2 px-1.5 py-1">
      <IconButton label={t('layout.edit')} className="me-auto" onClick={onEdit}>
        <Pencil aria-hidden />
      </IconButton>
      {children}
      <Button tone="success" size="xs" isBusy={loading} onClick={onAction}>
        {action}
      </Button>
    </div>
  );
}

/**
 * The state starts from the deadline itself, so the right number is there before the first tick.
 */
function Countdown({ deadline }: { deadline: number }) {
  const { t } = useTranslation();
  const [seconds, setSeconds] = useState(() => secondsUntil(deadline));
  useEffect(() => {
    const timer = setInterval(() => setSeconds(secondsUntil(deadline)), COUNTDOWN_STEP_MS);
    // Stops the timer on unmount; otherwise it would go on ticking for a bar that is gone.
    return () => clearInterval(timer);
  }, [deadline]);
  return (
    <span className="text-ds-text-meta text-ds-success-text tabular-nums">
      {t('chat.auto-start-in', { seconds })}
    </span>
  );
}

/**
 * A part of a second counts as a whole one, so 1 shows until the deadline is reached: 300 ms left
 * gives 1, and 0 ms or less gives 0.
 */
function secondsUntil(deadline: number): number {
  return Math.max(0, Math.ceil((deadline - Date.now()) / 1000));
}
