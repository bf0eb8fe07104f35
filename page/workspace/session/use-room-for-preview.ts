import { useEffect } from 'react';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import {
  SIDE_PANEL_RAIL_WIDTH,
  SIDEBAR_GUTTER,
  SIDEBAR_WIDTH,
} from '#page/kit/components/shell-layout.ts';
import { useMediaQuery } from '#page/kit/media-query.ts';
import { PREVIEW_MIN_WIDTH, SESSION_CHAT_MIN_WIDTH } from './chat-width.ts';

const MIN_WINDOW_WIDTH =
  SIDEBAR_WIDTH +
  SIDEBAR_GUTTER +
  SESSION_CHAT_MIN_WIDTH +
  PREVIEW_MIN_WIDTH +
  SIDE_PANEL_RAIL_WIDTH;

/** In a narrow window the sidebar gives way to the preview, and comes back when that is closed. */
export function useRoomForPreview(isPreviewOpen: boolean): void {
  const hasRoom = useMediaQuery(`(min-width: ${MIN_WINDOW_WIDTH}px)`);
  useEffect(() => {
    const { workspaceSidebarHidden, toggleWorkspaceSidebar } = getPageTabStore();
    if (!isPreviewOpen || hasRoom || workspaceSidebarHidden) return;
    toggleWorkspaceSidebar();
    const bringBack = () => {
      if (getPageTabStore().workspaceSidebarHidden) toggleWorkspaceSidebar();
    };
    // The next page would take it for the user's choice.
    window.addEventListener('pagehide', bringBack);
    return () => {
      window.removeEventListener('pagehide', bringBack);
      bringBack();
    };
  }, [isPreviewOpen, hasRoom]);
}
