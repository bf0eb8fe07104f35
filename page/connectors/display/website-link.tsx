import { ExternalLink } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { isWebAddress } from '../open-web-page.ts';

interface WebsiteLinkProps {
  address?: string;
  /** By default the provider's website. */
  label?: string;
}

/** Nothing for an address that is none of a web page. */
export function WebsiteLink({ address, label }: WebsiteLinkProps) {
  const { t } = useTranslation();
  if (!isWebAddress(address)) return null;
  return (
    <a
      href={address}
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
