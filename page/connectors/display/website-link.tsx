/*
 * Links to a web page outside the app, but only if the address passes `toSafeHttpUrl`. The link
 * uses the checked result and not the text it was given.
 */
import { ExternalLink } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { toSafeHttpUrl } from '#page/foundation/tabs/browser-address.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';

interface WebsiteLinkProps {
  address?: string;
  /** By default the provider's website. */
  label?: string;
}

/** Renders nothing unless the address, which others wrote, is that of a web page. */
export function WebsiteLink({ address = '', label }: WebsiteLinkProps) {
  // Called before the early return, since React needs the same hooks in every render, even if the
  // address becomes invalid.
  const { t } = useTranslation();
  const safeAddress = toSafeHttpUrl(address);
  // Also covers a missing address, which defaults to an empty string.
  if (!safeAddress) return null;
  return (
    <a
      href={safeAddress}
      target="_blank"
      rel="noopener noreferrer"
      className={joinClassNames(
        'inline-flex items-center gap-1 self-start rounded-4 text-ds-ink-muted-default text-ds-text-base hover:text-ds-ink-default-default hover:underline',
        FOCUS_RING_CLASS,
      )}
    >
      {label ?? t('connectors.provider-website')}
      <ExternalLink aria-hidden className="size-icon-sm" />
    </a>
  );
}
