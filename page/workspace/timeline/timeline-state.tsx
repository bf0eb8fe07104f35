/*
 * Chooses what to draw beside or instead of the conversation, by the state of its loading. An
 * error comes first and is shown even with runs on the screen; after that, existing runs silence
 * everything else, and an empty timeline gets either a short text or a pulsing skeleton. The
 * skeleton can also be drawn on its own with another label.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import type { HydrationState } from '#page/run-engine/history/index.ts';

interface Props {
  hydration: HydrationState;
  /** Some of the conversation is shown already. */
  hasRuns: boolean;
}

/** Shows how loading the conversation is going, where the user would otherwise see nothing. */
export function TimelineState({ hydration, hasRuns }: Props) {
  const { t } = useTranslation();
  const { status, retry } = hydration;
  if (status === 'error') {
    return (
      <div
        role="alert"
        className="flex items-center gap-3 p-4 text-ds-error-text text-ds-text-base"
      >
        {t(hasRuns ? 'chat.timeline-history-partial-error' : 'chat.timeline-history-error')}
        <Button variant="secondary" size="xs" onClick={retry}>
          {t('chat.timeline-history-retry')}
        </Button>
      </div>
    );
  }
  // With runs shown, a status such as 'retrying' therefore draws nothing; only 'error' has already
  // returned above.
  if (hasRuns) return null;
  if (status === 'ready' || status === 'idle') {
    return (
      <p role="status" className="p-4 text-center text-ds-ink-subtle-default text-ds-text-base">
        {t('chat.timeline-empty')}
      </p>
    );
  }
  const label = t(
    status === 'retrying' ? 'chat.timeline-history-reconnecting' : 'chat.timeline-history-loading',
  );
  return <TimelineLoadingSkeleton label={label} />;
}

/**
 * Each string is also the React key of its block, so the entries have to differ from one another.
 */
const BLOCKS = ['h-16 w-2/5 self-end', 'h-24 w-full', 'h-16 w-1/3 self-end'];

export function TimelineLoadingSkeleton({ label }: { label: string }) {
  return (
    <div role="status" aria-busy aria-label={label} className="flex flex-col gap-4 p-4">
      {BLOCKS.map((size) => (
        <div
          key={size}
          className={`${size} rounded-card bg-ds-neutral-default-default motion-safe:animate-pulse`}
        />
      ))}
      <span className="sr-only">{label}</span>
    </div>
  );
}
