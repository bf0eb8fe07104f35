import { Play, TriangleAlert, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import type { RunAction } from './use-interrupted-run.ts';

interface Props {
  attemptNumber?: number;
  action?: RunAction;
  onResume(): void;
  onCancel(): void;
  /** Leaves less space below. */
  compact?: boolean;
}

export function InterruptedRunBanner({
  attemptNumber,
  action,
  onResume,
  onCancel,
  compact = false,
}: Props) {
  const { t } = useTranslation();
  return (
    <div
      role="status"
      className={joinClassNames(
        'flex gap-2.5 rounded-card border border-ds-border-warning-default-default bg-ds-bg-warning-subtle-default p-3 text-ds-warning-text',
        compact ? 'mb-2' : 'mb-4',
      )}
    >
      <TriangleAlert aria-hidden className="mt-0.5 size-icon-md shrink-0" />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <div>
          <div className="flex items-baseline justify-between gap-2">
            <strong className="font-semibold">{t('chat.run-interrupted-title')}</strong>
            {attemptNumber !== undefined && (
              <span className="text-ds-ink-muted-default text-ds-text-meta">#{attemptNumber}</span>
            )}
          </div>
          <p className="text-ds-text-meta">{t('chat.run-interrupted-description')}</p>
        </div>
        <div className="flex flex-wrap gap-2">
          <Button tone="warning" size="sm" isBusy={action !== undefined} onClick={onResume}>
            <Play aria-hidden />
            {t(action === 'resuming' ? 'chat.run-resuming' : 'chat.run-resume')}
          </Button>
          <Button
            variant="ghost"
            tone="warning"
            size="sm"
            isBusy={action !== undefined}
            onClick={onCancel}
          >
            <X aria-hidden />
            {t(action === 'cancelling' ? 'chat.run-cancelling' : 'chat.run-cancel')}
          </Button>
        </div>
      </div>
    </div>
  );
}
