/*
 * Tells the user that the address leads nowhere and offers a way home, which replaces the history
 * entry of the wrong address.
 */
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Link } from 'react-router';
import { Button } from '#page/kit/components/button.tsx';

export default function NotFound() {
  const { t } = useTranslation();
  // The empty dependency list ties the warning to mounting, not to each render.
  useEffect(() => console.warn('There is no page at', location.href), []);
  return (
    <main className="flex min-h-dvh flex-col items-center justify-center gap-4">
      <h1 className="font-semibold text-ds-text-page tracking-tight">{t('layout.not-found')}</h1>
      <Button asChild variant="outline">
        <Link to="/" replace>
          {t('layout.back-to-workspace-tooltip')}
        </Link>
      </Button>
    </main>
  );
}
