/*
 * Shows the actions for a plan: an edit button, one main button and, for a new plan, the seconds
 * left until it starts. `state` picks the main button's label and handler together, so the two
 * can't disagree. The countdown is display only; reaching zero starts nothing here.
 */
import { Pencil } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';

/**
 * Shorter than a second, so that the number changes soon after each full second even when a timer
 * runs late.
 */
const COUNTDOWN_STEP_MS = 250;

export interface PlanBarProps {
  /** "confirm": a new plan is waiting; "save": the user has edited it. */
  state: 'confirm' | 'save';
  /** When a new plan starts by itself, in epoch milliseconds. */
  autoStartDeadline?: number | null;
  loading?: boolean;
  onStartTask?(): void;
  onSavePlan?(): void;
  onEdit?(): void;
}

export function PlanBar(props: PlanBarProps) {
  const { state, autoStartDeadline, loading, onStartTask, onSavePlan, onEdit } = props;
  const { t } = useTranslation();
  const isNew = state === 'confirm';
  // The countdown is keyed by its deadline. A new deadline mounts a fresh one, which is right from
  // its first render instead of after the next tick.
  return (
    <div className="flex items-center gap-2 px-1.5 py-1">
      <IconButton label={t('layout.edit')} className="me-auto" onClick={onEdit}>
        <Pencil aria-hidden />
      </IconButton>
      {isNew && autoStartDeadline && (
        <Countdown key={autoStartDeadline} deadline={autoStartDeadline} />
      )}
      <Button tone="success" size="xs" isBusy={loading} onClick={isNew ? onStartTask : onSavePlan}>
        {t(isNew ? 'chat.start-task' : 'layout.save')}
      </Button>
    </div>
  );
}

function Countdown({ deadline }: { deadline: number }) {
  const { t } = useTranslation();
  const [seconds, setSeconds] = useState(() => secondsUntil(deadline));
  useEffect(() => {
    // Each tick works from the clock instead of subtracting, so late or skipped ticks don't add up
    // to an error.
    const timer = setInterval(() => setSeconds(secondsUntil(deadline)), COUNTDOWN_STEP_MS);
    return () => clearInterval(timer);
  }, [deadline]);
  return (
    <span className="text-ds-text-meta text-ds-success-text tabular-nums">
      {t('chat.auto-start-in', { seconds })}
    </span>
  );
}

/**
 * Rounds up and stops at zero: 4200 ms left gives 5, 4000 ms gives 4, and a deadline in the past
 * gives 0.
 */
export function secondsUntil(deadline: number): number {
  return Math.max(0, Math.ceil((deadline - Date.now()) / 1000));
}
