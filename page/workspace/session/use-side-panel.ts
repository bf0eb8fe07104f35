import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { SIDEBAR_GUTTER, SIDEBAR_WIDTH } from '#page/kit/components/shell-layout.ts';
import { useMediaQuery } from '#page/kit/media-query.ts';
import { SESSION_CHAT_MIN_WIDTH } from './chat-width.ts';

/** The panel is 360 px wide, but takes at most 40 % of the window. */
const MIN_WINDOW_WIDTH = SESSION_CHAT_MIN_WIDTH / 0.6;
const MIN_WINDOW_WIDTH_WITH_SIDEBAR = SIDEBAR_WIDTH + SIDEBAR_GUTTER + SESSION_CHAT_MIN_WIDTH + 360;

/** Module state, because whoever opens the panel in a narrow window wants it there in all sessions. */
let isOpenedByUser = false;

/** The panel is folded where it would squeeze the chat, unless the user opens it. */
export function useSidePanel(projectId: string | null, isVisibleAtFirst: boolean) {
  const isSidebarHidden = usePageTabStore((state) => state.workspaceSidebarHidden);
  const minWidth = isSidebarHidden ? MIN_WINDOW_WIDTH : MIN_WINDOW_WIDTH_WITH_SIDEBAR;
  const hasRoom = useMediaQuery(`(min-width: ${minWidth}px)`);
  /** Null until the panel was opened or folded in this session. */
  const [choice, setChoice] = useState<boolean | null>(null);
  const [shownProjectId, setShownProjectId] = useState(projectId);
  if (shownProjectId !== projectId) {
    setShownProjectId(projectId);
    setChoice(null);
  }
  const isVisible = choice ?? (isVisibleAtFirst && (hasRoom || isOpenedByUser));

  function toggle(): void {
    isOpenedByUser = !isVisible;
    setChoice(!isVisible);
  }
  const requestId = usePageTabStore((state) => state.sessionSidePanelToggleRequestId);
  const seen = useRef(requestId);
  const answerRequest = useEffectEvent(() => {
    if (seen.current === requestId) return;
    seen.current = requestId;
    if (getPageTabStore().activeWorkspaceTab === 'project') toggle();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request counts.
  useEffect(() => answerRequest(), [requestId]);

  const hide = useRef(() => setChoice(false)).current;
  return { isVisible, isUsersChoice: choice !== null, onToggle: toggle, onHide: hide };
}
