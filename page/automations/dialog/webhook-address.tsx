/*
 * Shows the public address of a webhook in a bordered row, with a button that copies it. The
 * caller passes only the path: webhookPublicUrl builds the full address from it, and that one
 * string is both shown and copied. A toast then tells whether the copying worked. An address whose
 * calling service is unverified gets a warning border and an icon with an explanation, but can
 * still be copied.
 */
import { Copy, TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { copyText } from '#page/kit/copying.ts';
import { webhookPublicUrl } from './trigger-form.ts';

interface WebhookAddressProps {
  path: string;
  /** The calling service has yet to be verified. */
  isUnverified?: boolean;
}

export function WebhookAddress({ path, isUnverified = false }: WebhookAddressProps) {
  const { t } = useTranslation();
  // The path must bring its own leading slash, since it is put directly after "/api": "/hooks/7"
  // ends up as "…/api/hooks/7".
  const address = webhookPublicUrl(path);

  async function copy(): Promise<void> {
    if (await copyText(address)) toast.success(t('triggers.webhook-url-copied'));
    else toast.error(t('triggers.failed-to-copy'));
  }
  return (
    <div
      className={joinClassNames(
        'flex items-center gap-ds-8 rounded-field border border-ds-hairline-default-default px-ds-12 py-ds-8',
        isUnverified && 'border-ds-border-warning-default-default',
      )}
    >
      {isUnverified && (
        <TooltipSimple content={t('triggers.verification-required')}>
          <TriangleAlert
            aria-label={t('triggers.verification-required')}
            className="size-icon-md shrink-0 text-ds-warning-text"
          />
        </TooltipSimple>
      )}
      <code dir="ltr" className="min-w-0 flex-1 break-all text-start text-ds-text-meta">
        {address}
      </code>
      <Button type="button" variant="outline" size="xs" onClick={() => void copy()}>
        <Copy aria-hidden />
        {t('triggers.copy')}
      </Button>
    </div>
  );
}
