/*
 * Renders the sidebar's links to the screens of a Space. Most of the work is layered: an item for
 * a tab reads from the page tab store whether it is active and switches the tab on a click, and a
 * shared base adds the icon, its mark and the tooltip with the shortcut. The items for files and
 * automations feed their own state into that, such as unviewed news or the connection's status.
 * The configuration item has no tab, so it dispatches an app command and reads from the URL
 * whether it is active.
 */
import {
  FolderOpen,
  LayoutGrid,
  type LucideIcon,
  Plus,
  RadioTower,
  RefreshCw,
  Settings2,
  ZapOff,
} from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import type { MenuCommandId } from '#bridge/menus-and-shortcuts.ts';
import { triggerReconnect, useConnectionStatus } from '#page/automations/index.ts';
import { useAppCommand } from '#page/foundation/app-command.ts';
import { filesTabLocationLabel, isUnboundBlankSpace } from '#page/foundation/spaces/space-kinds.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { WorkspaceTab } from '#page/foundation/tabs/workspace-tab.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { SidebarGroup } from '#page/kit/components/sidebar.tsx';
import {
  SidebarNavItem,
  type SidebarNavItemProps,
} from '#page/kit/components/sidebar-nav-item.tsx';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { openFilesTab } from '../session/open-files-tab.ts';

/** Links to the screens of the Space. */
export function SpaceNavigation({ space }: { space: Space | undefined }) {
  const { t } = useTranslation();
  return (
    <SidebarGroup>
      <TabItem
        tab="workforce"
        icon={LayoutGrid}
        label={t('layout.workspace-tab')}
        shortcutId="navigate-workspace"
        onClick={() => getPageTabStore().showWorkspaceStart()}
      />
      <FilesItem space={space} />
      <AutomationsItem />
      <TabItem
        tab="dispatch"
        icon={RadioTower}
        label={t('layout.dispatch-tab')}
        shortcutId="navigate-dispatch"
      />
      <ConfigurationItem space={space} />
    </SidebarGroup>
  );
}

/**
 * The label is narrowed to a string because the tooltip shows it too. The leading slot is left out
 * because it is built from the icon and the mark.
 */
interface ItemProps extends Omit<SidebarNavItemProps, 'label' | 'leading'> {
  icon: LucideIcon;
  label: string;
  shortcutId: MenuCommandId;
  description?: string;
  iconClassName?: string;
  /** A badge on the corner of the icon. */
  mark?: ReactNode;
}

/**
 * Takes out what the icon and the tooltip need and hands on the rest. The current page is set
 * after the spread, so it follows the active state whatever a caller passes.
 */
function NavigationItem({
  icon,
  iconClassName,
  label,
  shortcutId,
  description,
  mark,
  ...item
}: ItemProps) {
  return (
    <SidebarNavItem
      {...item}
      ariaCurrentPage={item.active}
      label={label}
      leading={
        <span className="relative flex">
          <IconGlyph icon={icon} className={iconClassName} />
          {mark}
        </span>
      }
      tooltip={
        <ShortcutTooltipContent label={label} description={description} shortcutId={shortcutId} />
      }
    />
  );
}

/**
 * The rest is spread last, so a caller's onClick replaces the switch to the tab instead of adding
 * to it. The workforce and files items rely on that. An onClick passed as undefined would replace
 * it as well, and leave the item without effect.
 */
function TabItem({ tab, ...item }: ItemProps & { tab: WorkspaceTab }) {
  // Selecting a boolean spares this item a render when the user moves between two other tabs.
  const isActive = usePageTabStore((state) => state.activeWorkspaceTab === tab);
  const showTab = usePageTabStore((state) => state.setActiveWorkspaceTab);
  return <NavigationItem active={isActive} onClick={() => showTab(tab)} {...item} />;
}

/** The item sets the icons' text colour itself. */
const CONNECTION_ICON_CLASSES = {
  connected: '',
  connecting: 'animate-pulse stroke-ds-warning-text motion-reduce:animate-none',
  unhealthy: 'stroke-ds-error-text',
  disconnected: 'stroke-ds-error-text',
};

/**
 * The end action depends on the connection: it adds a trigger while connected, and reconnects in
 * the other three states. The icon and the spoken label change along with it.
 */
function AutomationsItem() {
  const { t } = useTranslation();
  const hasNews = usePageTabStore((state) => state.unviewedTabs.has('triggers'));
  const status = useConnectionStatus();
  const isConnected = status === 'connected';
  const label = t('layout.scheduled-tab');
  // Unhealthy and disconnected share a text. Connected ends up with it too, but then the text
  // isn't used.
  const trouble = t(
    status === 'connecting' ? 'layout.triggers-connecting' : 'layout.triggers-disconnected',
  );
  return (
    <TabItem
      tab="triggers"
      layout="split"
      icon={isConnected ? AutomationIcon : ZapOff}
      iconClassName={CONNECTION_ICON_CLASSES[status]}
      label={label}
      ariaLabel={isConnected ? undefined : `${label}, ${trouble}`}
      endAction={
        isConnected ? (
          <TooltipButton
            label={t('triggers.add-trigger')}
            size="xs"
            onClick={() => getPageTabStore().requestOpenTriggerAddDialog()}
          >
            <Plus aria-hidden />
          </TooltipButton>
        ) : (
          <TooltipButton
            label={t('layout.triggers-reconnect-hint')}
            size="xs"
            onClick={triggerReconnect}
          >
            <RefreshCw
              aria-hidden
              className={status === 'connecting' ? 'animate-spin motion-reduce:animate-none' : ''}
            />
          </TooltipButton>
        )
      }
      shortcutId="navigate-scheduled"
      showNotificationDot={hasNews}
      notificationDotTone="attention"
      notificationDotClassName="size-2"
    />
  );
}

/**
 * Tells where the files are in two ways: a short badge, and a longer tooltip that is repeated as
 * hidden text for screen readers. Either may be missing, because the place can be undefined or
 * have no tooltip.
 */
function FilesItem({ space }: { space: Space | undefined }) {
  const { t } = useTranslation();
  // Links the item to the hidden text. Both depend on the same tooltip, so the reference never
  // points to an element that isn't there.
  const descriptionId = useId();
  const projectId = useProjectStore((state) => state.activeProjectId);
  // News is kept for each project, so the dot is about the active one alone, and without an active
  // project there is none.
  const hasNews = usePageTabStore(
    ({ filesUnviewedForProjects }) => !!projectId && filesUnviewedForProjects.has(projectId),
  );
  // Also suppresses the dot, which would otherwise call for a click that a disabled item can't
  // take.
  const isDisabled = isUnboundBlankSpace(space, t);
  const place = filesTabLocationLabel(space, t);
  return (
    <>
      <TabItem
        tab="files"
        icon={FolderOpen}
        label={t('layout.files-tab')}
        shortcutId="navigate-files"
        disabled={isDisabled}
        onClick={openFilesTab}
        description={place?.tooltip}
        ariaDescribedBy={place?.tooltip && descriptionId}
        mark={
          hasNews &&
          !isDisabled && (
            <span className="absolute -end-0.5 -top-0.5 size-1.5 rounded-full bg-ds-icon-error-default-default" />
          )
        }
        trailing={
          place && (
            <Badge variant="secondary" size="xs">
              {place.label}
            </Badge>
          )
        }
      />
      {place?.tooltip && (
        <span id={descriptionId} hidden>
          {place.tooltip}
        </span>
      )}
    </>
  );
}

function ConfigurationItem({ space }: { space: Space | undefined }) {
  const { t } = useTranslation();
  const dispatch = useAppCommand();
  const { pathname, search } = useLocation();
  const query = new URLSearchParams(search);
  // The section, the tab and the Space must all match, so
  // '/home?section=spaces&spaceTab=workspace-profile&spaceId=b' doesn't mark the item while Space
  // 'a' is active. Without a Space the last comparison is against undefined, which get() never
  // returns, so the item stays inactive.
  const isActive =
    (pathname === '/home' || pathname === '/settings') &&
    query.get('section') === 'spaces' &&
    query.get('spaceTab') === 'workspace-profile' &&
    query.get('spaceId') === space?.id;
  return (
    <NavigationItem
      icon={Settings2}
      label={t('layout.configuration-tab')}
      shortcutId="navigate-configuration"
      active={isActive}
      disabled={!space}
      onClick={() => dispatch('navigate-configuration')}
    />
  );
}
