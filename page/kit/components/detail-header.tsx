import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useFocusedHeading } from '#page/kit/use-focused-heading.ts';
import { Breadcrumb, type BreadcrumbProps } from './breadcrumb.tsx';
import { RowHeader } from './row-header.tsx';

interface DetailHeaderProps extends Pick<BreadcrumbProps, 'currentAsHeading'> {
  onHome: () => void;
  /** From the collection to what is shown. */
  segments: BreadcrumbProps['segments'];
  /** Another one gets the focus too, so that its name is read out. */
  itemId?: string;
  actions?: ReactNode;
}

/** The header of one entry of a collection, with the way back. */
export function DetailHeader({ onHome, segments, itemId, actions, ...look }: DetailHeaderProps) {
  const { t } = useTranslation();
  const heading = useFocusedHeading(itemId);
  return (
    <RowHeader
      titleAsChild
      title={
        <Breadcrumb
          {...look}
          ariaLabel={t('layout.breadcrumb')}
          headingRef={heading}
          className="ps-ds-8"
          segments={[{ label: t('layout.home'), onClick: onHome }, ...segments]}
        />
      }
      actions={actions}
    />
  );
}
