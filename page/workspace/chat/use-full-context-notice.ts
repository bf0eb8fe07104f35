import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { useActiveTask } from './use-active-task.ts';

/** Says why the user can't write in the session any more, for as long as they look at it. */
export function useFullContextNotice(): void {
  const { t } = useTranslation();
  const { current, max } = useActiveTask((task) => task?.contextLengths) ?? {};
  // The workspace stays mounted behind the home page.
  const isHidden = isHomeOrSettingsPath(useLocation().pathname);
  useEffect(() => {
    if (isHidden || current === undefined || max === undefined) return;
    toast.dismiss();
    const notice = toast.error(
      t('chat.context-limit-exceeded', {
        currentLength: formatNumber(current),
        maxLength: formatNumber(max),
      }),
      { duration: Number.POSITIVE_INFINITY, closeButton: true },
    );
    return () => void toast.dismiss(notice);
  }, [isHidden, current, max, t]);
}
