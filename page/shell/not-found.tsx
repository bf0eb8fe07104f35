import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';

export default function NotFound() {
  const { t } = useTranslation();
  useEffect(() => console.warn('There is no page at', location.href), []);
  return (
    <main className="grid min-h-dvh place-items-center text-ds-ink-muted-default text-ds-text-title">
      {t('layout.not-found')}
    </main>
  );
}
