/*
 * Labels a connector with its kind, as a coloured badge with a translated text. Colour and text
 * are looked up separately from the same `ConnectorKind`, so a new kind needs an entry in both.
 * The text is also available without the badge, for callers that bring their own translate
 * function.
 */
import { useTranslation } from 'react-i18next';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';

/** Custom ones are told apart by where they run. */
export type ConnectorKind = 'open' | 'builtin' | 'local' | 'remote';

/**
 * The `Record` type makes a missing colour a compile error. The class names are written out in
 * full because Tailwind finds them by scanning the source text.
 */
const COLORS: Record<ConnectorKind, string> = {
  open: 'bg-ds-category-blue-background-default text-ds-category-blue-text-default',
  builtin: 'bg-ds-category-purple-background-default text-ds-category-purple-text-default',
  local: 'bg-ds-category-teal-background-default text-ds-category-teal-text-default',
  remote: 'bg-ds-category-indigo-background-default text-ds-category-indigo-text-default',
};

export function kindLabel(kind: ConnectorKind, t: Translate): string {
  switch (kind) {
    case 'open':
      return t('connectors.source-open');
    case 'builtin':
      return t('connectors.source-built-in');
    case 'local':
      return t('connectors.source-local');
    case 'remote':
      return t('connectors.source-remote');
  }
}

export function ConnectorSourceBadge({ kind }: { kind: ConnectorKind }) {
  const { t } = useTranslation();
  return (
    <Badge
      variant="secondary"
      size="sm"
      className={joinClassNames('whitespace-nowrap py-0.5', COLORS[kind])}
    >
      {kindLabel(kind, t)}
    </Badge>
  );
}
