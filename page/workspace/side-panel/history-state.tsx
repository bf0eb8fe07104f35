/*
 * Renders one of three things from the hydration state it is given: an alert with a retry button
 * after an error, a quiet line while the history is loading or reconnecting, and nothing
 * otherwise. It keeps no state, so the notice goes as soon as the status changes.
 */
import { TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { HydrationState } from '#page/run-engine/history/index.ts';

/** Says so while the session's history isn't complete. */
export function HistoryState({ hydration }: { hydration: HydrationState }) {
  const { t } = useTranslation();
  const { status, errorCode, retry } = hydration;
  if (status === 'error') {
    // The code changes only the text; the retry button is there in both cases.
    const isUnsupported = errorCode === 'unsupported';
    return (
      <div
        role="alert"
        className="m-2 flex flex-col items-start gap-2 rounded-card bg-ds-bg-warning-subtle-default p-3 text-ds-text-base text-ds-warning-text"
      >
        <p className="flex gap-2">
          <IconGlyph icon={TriangleAlert} className="mt-0.5" />
          {t(
            isUnsupported
              ? 'layout.session-panel-history-unsupported'
              : 'layout.session-panel-history-unavailable',
          )}
        </p>
        <Button variant="secondary" size="xs" className="ms-6" onClick={retry}>
          {t('chat.timeline-history-retry')}
        </Button>
      </div>
    );
  }
  // Once this is passed, a status other than loading can only be retrying, on which the choice of
  // text below relies.
  if (status !== 'loading' && status !== 'retrying') return null;
  return (
    <p role="status" className="px-4 py-2 text-ds-ink-subtle-default text-ds-text-meta">
      {t(
        status === 'loading'
          ? 'chat.timeline-history-loading'
          : 'chat.timeline-history-reconnecting',
      )}
    </p>
  );
}
