/*
 * Draws a status line with a translated text and an icon that spins unless the user has asked the
 * system for less motion.
 */
import { LoaderCircle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';

export function RunWorkingIndicator() {
  const { t } = useTranslation();
  return (
    <p
      role="status"
      className="flex items-center gap-2 text-ds-ink-muted-default text-ds-text-meta"
    >
      <IconGlyph icon={LoaderCircle} className="motion-safe:animate-spin" />
      {t('chat.run-working-indicator')}
    </p>
  );
}
