import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { HOME_PATH } from '#page/foundation/navigation-state.ts';
import { DetailHeader } from '#page/kit/components/detail-header.tsx';
import { SettingsScrollArea } from '#page/kit/components/settings-layout.tsx';

interface DetailFrameProps {
  title: string;
  /** Breadcrumbs between the list of all connectors and this view. */
  trail?: { label: string; onClick: () => void }[];
  /** The content begins with a heading, which takes the focus. */
  hasOwnHeading?: boolean;
  actions?: ReactNode;
  onOverview: () => void;
  children: ReactNode;
}

/** A view below the list of all connectors, with breadcrumbs that lead back to it. */
export function DetailFrame(props: DetailFrameProps) {
  const { title, trail = [], hasOwnHeading = false, actions, onOverview, children } = props;
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <div className="flex min-h-0 w-full flex-1 flex-col">
      <DetailHeader
        currentAsHeading={!hasOwnHeading}
        onHome={() => void navigate(HOME_PATH)}
        segments={[
          { label: t('connectors.connector'), onClick: onOverview },
          ...trail,
          { label: title },
        ]}
        actions={actions}
      />
      <SettingsScrollArea contentClassName="max-w-[760px]">{children}</SettingsScrollArea>
    </div>
  );
}
