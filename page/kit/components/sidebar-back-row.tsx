import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { IconGlyph } from './icon-glyph.tsx';
import { RowHeader } from './row-header.tsx';
import { SidebarNavItem } from './sidebar-nav-item.tsx';

interface SidebarBackRowProps {
  onBack: () => void;
  /** At the end of the row. */
  action?: ReactNode;
}

/** Leads out of a sidebar that lists the entries of a detail page. */
export function SidebarBackRow({ onBack, action }: SidebarBackRowProps) {
  const { t } = useTranslation();
  return (
    // The button begins where the entries below do.
    <RowHeader border={false} actions={action} className="ps-0">
      <SidebarNavItem
        leading={<IconGlyph icon={ArrowLeft} className="rtl:-scale-x-100" />}
        label={t('layout.back')}
        ariaLabel={t('layout.back')}
        onClick={onBack}
        className="min-w-0 flex-1"
      />
    </RowHeader>
  );
}
