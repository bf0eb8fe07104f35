/*
 * Lays out the bar at the top of the page: the sidebar toggle, the home button, a control for the
 * active Space, and the update and profile controls. On '/' the Space control is a menu, and on
 * other paths it is a button that leads back to '/'. The bar itself holds the save point and
 * whether the history is open, because the menu asks for the history while the dialogs that show
 * it are rendered beside the menu.
 */
import { House, PanelLeft } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { SpaceVersionDialogs, useWorkspaceSavePoint } from '#page/files/index.ts';
import { useAppCommand } from '#page/foundation/app-command.ts';
import { fromState, isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { runAfterPendingSave } from '#page/foundation/pending-save.ts';
import { spaceDetailPath } from '#page/foundation/spaces/space-detail-path.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { loadHomePage, NewSpaceDialog, useNewSpaceCreation } from '#page/home/index.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  SIDEBAR_GUTTER,
  SIDEBAR_WIDTH,
  TOPBAR_ACTIVE_CLASS,
  TOPBAR_BUTTON_STATE_CLASSES,
  TOPBAR_PILL_CLASS,
  TOPBAR_SIDEBAR_CONTROLS_PADDING,
} from '#page/kit/components/shell-layout.ts';
import { ShortcutTooltipContent } from '#page/kit/components/shortcut-tooltip-content.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { ProfileMenu } from './profile-menu.tsx';
import { SpaceSelector, type SpaceSelectorProps } from './space-selector.tsx';
import { UpdateStatusControl } from './update-status.tsx';

/**
 * The version dialogs are keyed by the save point's Space id, so another Space mounts them anew
 * and drops their inner state. Whether the history is open is held here and outlives that. Without
 * a save point no dialogs are rendered, whatever that flag says.
 */
export function TopBar() {
  const { pathname } = useLocation();
  const savePoint = useWorkspaceSavePoint();
  const [isHistoryOpen, setIsHistoryOpen] = useState(false);
  return (
    <header className="flex h-row-header w-full items-center bg-ds-neutral-default-default pe-[10px]">
      {/* Aligns the button's icon with those of the sidebar below. */}
      <div
        className="flex shrink-0 items-center ps-[10px]"
        style={{ width: SIDEBAR_WIDTH, paddingInlineEnd: TOPBAR_SIDEBAR_CONTROLS_PADDING }}
      >
        <SidebarToggle />
      </div>
      <div
        className="flex min-w-0 flex-1 items-center"
        style={{ marginInlineStart: SIDEBAR_GUTTER }}
      >
        <HomePill />
        {pathname === '/' ? (
          <SpaceMenu savePoint={savePoint} onOpenHistory={() => setIsHistoryOpen(true)} />
        ) : (
          <WorkspacePill />
        )}
      </div>
      <div className="flex shrink-0 items-center gap-2 ps-2">
        <UpdateStatusControl />
        <ProfileMenu />
      </div>
      {savePoint && (
        <SpaceVersionDialogs
          key={savePoint.getState().spaceId}
          savePoint={savePoint}
          isHistoryOpen={isHistoryOpen}
          onHistoryOpenChange={setIsHistoryOpen}
        />
      )}
    </header>
  );
}

function SidebarToggle() {
  const { t } = useTranslation();
  // Subscribes to this one flag, so other changes in the tab store don't render the button again.
  const isHidden = usePageTabStore((state) => state.workspaceSidebarHidden);
  // Names what a click will do, not the present state. It serves as tooltip and as accessible
  // name, which the button needs because it shows only an icon.
  const label = t(isHidden ? 'layout.show-sidebar' : 'layout.hide-sidebar');
  return (
    <TooltipSimple
      content={<ShortcutTooltipContent label={label} shortcutId="toggle-workspace-sidebar" />}
    >
      <Button
        variant="ghost"
        size="sm"
        buttonContent="icon-only"
        buttonRadius="full"
        aria-label={label}
        className={TOPBAR_BUTTON_STATE_CLASSES}
        onClick={() => getPageTabStore().toggleWorkspaceSidebar()}
      >
        <PanelLeft aria-hidden className="rtl:-scale-x-100" />
      </Button>
    </TooltipSimple>
  );
}

/**
 * A pointer entering the button calls loadHomePage ahead of the click. A failure there is
 * swallowed because it is only a head start, and the click dispatches its command either way.
 */
function HomePill() {
  const { t } = useTranslation();
  const dispatch = useAppCommand();
  // Marks the button as current on settings paths as well as on the home page.
  const isOnHub = isHomeOrSettingsPath(useLocation().pathname);
  return (
    <TooltipSimple
      content={<ShortcutTooltipContent label={t('layout.home')} shortcutId="navigate-home" />}
    >
      <button
        type="button"
        aria-current={isOnHub ? 'page' : undefined}
        className={joinClassNames(
          TOPBAR_PILL_CLASS,
          'shrink-0 cursor-pointer',
          isOnHub && TOPBAR_ACTIVE_CLASS,
        )}
        onPointerEnter={() => void loadHomePage().catch(() => {})}
        onClick={() => dispatch('navigate-home')}
      >
        <House aria-hidden className="size-icon-md" />
        {t('layout.home')}
      </button>
    </TooltipSimple>
  );
}

/** Leads back from the other pages. */
function WorkspacePill() {
  const { t } = useTranslation();
  // The move is passed to runAfterPendingSave as a callback. Calling navigate directly would leave
  // the page without waiting for a pending save.
  const navigate = useNavigate();
  // When no record is found, the button shows the text for selecting a Space and still leads to
  // '/'.
  const space = useSpaceStore(({ spaces, activeSpaceId }) => spaces[activeSpaceId ?? '']);
  return (
    <TooltipSimple content={t('layout.back-to-workspace-tooltip')}>
      <button
        type="button"
        className={joinClassNames(TOPBAR_PILL_CLASS, 'max-w-80 cursor-pointer')}
        onClick={() => void runAfterPendingSave(() => navigate('/'))}
      >
        <span dir="auto" className="truncate">
          {space ? spaceDisplayName(space.name, t) : t('layout.spaces-select-space')}
        </span>
      </button>
    </TooltipSimple>
  );
}

/**
 * Takes just the two version props that it passes through to the selector, and supplies creation
 * and navigation itself.
 */
function SpaceMenu(versions: Pick<SpaceSelectorProps, 'savePoint' | 'onOpenHistory'>) {
  const navigate = useNavigate();
  // Path and query together tell the detail page where the user came from: '/' with '?a=1' is
  // passed on as '/?a=1'. The hash is not included.
  const { pathname, search } = useLocation();
  const { createBlankSpace, createSpaceFromFolder } = useNewSpaceCreation('top_bar');
  // Kept outside the selector, with the dialog as its sibling, so the dialog doesn't depend on the
  // selector's own content staying open.
  const [isCreating, setIsCreating] = useState(false);
  return (
    <>
      <SpaceSelector
        {...versions}
        onNewSpace={() => setIsCreating(true)}
        onOpenDetail={(spaceId, tab) =>
          void runAfterPendingSave(() =>
            navigate(spaceDetailPath(spaceId, tab), { state: fromState(pathname + search) }),
          )
        }
      />
      <NewSpaceDialog
        open={isCreating}
        onOpenChange={setIsCreating}
        onStartFromScratch={createBlankSpace}
        onUseLocalFolder={createSpaceFromFolder}
      />
    </>
  );
}
