/*
 * Describes the columns of the Spaces and leaves rows, name, menu and windowing to HomeHubTable.
 * Type, triggers and the workspace button with text appear only in wide windows, and narrow ones
 * get an icon button in place of the latter. Figures that aren't known yet show a dash.
 */
import { ArrowRight, LayoutGrid } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { spaceTagLabel } from '#page/foundation/spaces/space-kinds.ts';
import { Button } from '#page/kit/components/button.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { useHomeNavigation } from '../address/use-home-navigation.ts';
import { useHomeHub } from '../home-hub.tsx';
import { type HomeHubColumn, HomeHubTable } from '../hub-table.tsx';
import { formatCompactCount, formatHubRelativeTime } from '../list-formats.ts';
import { listSpaceActions } from '../space-actions.tsx';
import { useWorkspaceNavigation } from '../use-workspace-navigation.ts';
import type { ListedSpace, SpacesViewProps } from './listed-space.ts';

export function SpacesTable({ spaces, onShow }: SpacesViewProps) {
  const { t } = useTranslation();
  const { dialogs } = useHomeHub();
  const { openSpace } = useHomeNavigation();
  const { openWorkspace } = useWorkspaceNavigation();
  // Headers serve as keys in the table, so they must differ from each other, even the hidden ones.
  // The widths leave room for the name: wide columns add up to 604 of at least 780 pixels, narrow
  // ones to 296 of at least 480, unless a longer header widens them.
  const columns: HomeHubColumn<ListedSpace>[] = [
    {
      header: t('layout.home-list-type'),
      width: 112,
      onlyIn: 'wide',
      show: ({ space }) => spaceTagLabel(space, t),
    },
    {
      header: t('layout.projects'),
      width: 72,
      isAtEnd: true,
      // Only a missing value becomes a dash; 0 sessions show as 0.
      show: ({ figures }) => figures?.sessions ?? '—',
    },
    {
      header: t('layout.tasks-heading'),
      width: 72,
      isAtEnd: true,
      show: ({ figures }) => (figures ? formatCompactCount(figures.tasks) : '—'),
    },
    {
      header: t('layout.triggers'),
      width: 72,
      isAtEnd: true,
      onlyIn: 'wide',
      // Automations can be unknown while the other figures are there, so they are checked on their
      // own.
      show: ({ figures }) =>
        figures?.automations === undefined ? '—' : formatCompactCount(figures.automations),
    },
    {
      header: t('layout.home-list-created'),
      width: 104,
      isAtEnd: true,
      // An empty text from the formatter becomes a dash, which ?? would let through.
      show: ({ space }) => formatHubRelativeTime(space.createdAt) || '—',
    },
    {
      header: t('layout.workspace-action'),
      width: 172,
      isAtEnd: true,
      isHeaderHidden: true,
      onlyIn: 'wide',
      // Shown from 780 pixels on, exactly where the icon button of the next column disappears, so
      // a row has one of the two.
      show: ({ space }) => (
        <Button variant="ghost" size="sm" onClick={() => openWorkspace(space.id)}>
          {t('layout.open-workspace')}
        </Button>
      ),
    },
    {
      header: t('layout.open-workspace'),
      width: 48,
      isAtEnd: true,
      isHeaderHidden: true,
      onlyIn: 'narrow',
      show: ({ space }) => (
        <TooltipButton label={t('layout.open-workspace')} onClick={() => openWorkspace(space.id)}>
          <ArrowRight aria-hidden className="rtl:-scale-x-100" />
        </TooltipButton>
      ),
    },
  ];
  return (
    <HomeHubTable
      label={t('layout.spaces')}
      columns={columns}
      items={spaces}
      idOf={({ space }) => space.id}
      nameOf={({ name }) => name}
      icon={LayoutGrid}
      onOpen={({ space }) => openSpace(space.id)}
      opensAnywhere
      listActions={({ space }) => listSpaceActions(space, dialogs, t)}
      onShow={onShow}
    />
  );
}
