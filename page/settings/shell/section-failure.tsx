import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';

/** Stands in place of a section that failed, such as one whose code can't be loaded. */
export function SectionFailure({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation();
  return (
    <div
      role="alert"
      className="flex min-h-[320px] w-full flex-1 flex-col items-center justify-center gap-ds-12 text-ds-ink-muted-default text-ds-text-base"
    >
      {t('setting.load-failed')}
      <Button variant="outline" size="sm" onClick={onRetry}>
        {t('layout.retry')}
      </Button>
    </div>
  );
}
