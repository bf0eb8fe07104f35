/*
 * Shows either the page that starts a session or the active session with its chat, preview and
 * side panel. The active project's id is read from the store once and handed down as a prop to
 * everything below. In an open session a single flag, whether the preview is open, sets the width
 * of the chat, makes room in the window and folds the side panel. A session that turns out to be
 * empty after loading is left by changing the workspace tab, not by rendering something else here.
 */
import { AnimatePresence } from 'motion/react';
import { useEffect, useLayoutEffect } from 'react';
import { useTranslation } from 'react-i18next';
import {
  getPageTabStore,
  selectSessionPreview,
  usePageTabStore,
} from '#page/foundation/tabs/page-tab-store.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { Contained } from '#page/kit/components/contained.tsx';
import { FILL_COLUMN_CLASS } from '#page/kit/components/shell-layout.ts';
import { useActiveChat, useProjectStore } from '#page/run-engine/projects/index.ts';
import { ChatBox } from '../chat/chat-box.tsx';
import { ChatHeader } from '../chat/chat-header.tsx';
import { useActiveTask } from '../chat/use-active-task.ts';
import { useSessionMode } from '../chat/use-session-mode.ts';
import { useStartMode } from '../drafts/start-draft.ts';
import { WorkspaceStartComposer } from '../start/workspace-start-composer.tsx';
import { ProjectEventProvider } from '../timeline/project-events.tsx';
import { useChatWidth } from './chat-width.ts';
import { isSessionOpening, isShownEmpty } from './open-session.ts';
import { PreviewColumn } from './preview-column.tsx';
import { hasTaskContent, sessionTitle } from './session-content.ts';
import { SessionLinks } from './session-links.tsx';
import { SidePanelColumn } from './side-panel-column.tsx';
import { useRoomForPreview } from './use-room-for-preview.ts';
import { useSidePanel } from './use-side-panel.ts';

/** An open session with its panels, or the page that starts a new one. */
export function ProjectSessionPage({ isNewProject = false }: { isNewProject?: boolean }) {
  const projectId = useProjectStore((state) => state.activeProjectId);
  // The preview of a session counts as open only while the tab store names the same project. A
  // layout effect updates that name before the browser paints.
  useLayoutEffect(() => getPageTabStore().setSessionPreviewProject(projectId), [projectId]);
  return (
    <ProjectEventProvider projectId={isNewProject ? null : projectId}>
      {isNewProject ? (
        <NewSession projectId={projectId} />
      ) : (
        <SessionLinks projectId={projectId}>
          <OpenSession projectId={projectId} />
        </SessionLinks>
      )}
    </ProjectEventProvider>
  );
}

function NewSession({ projectId }: { projectId: string | null }) {
  const [mode] = useStartMode(projectId);
  // With false the panel starts folded even in a wide window, and only the user's toggle opens it.
  const sidePanel = useSidePanel(projectId, false);
  return (
    <div className="flex size-full min-h-0">
      <div className={FILL_COLUMN_CLASS}>
        {/* As high as the header of a session. */}
        <div className="h-11 shrink-0" />
        <WorkspaceStartComposer variant="new-project" isBesidePanel={sidePanel.isVisible} />
      </div>
      <SidePanelColumn mode={mode} projectId={projectId} {...sidePanel} />
    </div>
  );
}

function OpenSession({ projectId }: { projectId: string | null }) {
  const { t } = useTranslation();
  const name = useProjectStore((state) => state.getProjectById(projectId)?.name);
  const tokens = useActiveTask((task) => task?.tokens);
  const mode = useRunningMode(projectId);
  const sidePanel = useSidePanel(projectId, true);
  // Just after a switch from project a to b the store still names a. Comparing the ids keeps a's
  // open preview from showing up in b.
  const isPreviewOpen = usePageTabStore(
    (state) => state.sessionPreviewProjectId === projectId && selectSessionPreview(state).open,
  );
  const { row, ...divider } = useChatWidth(isPreviewOpen);
  useRoomForPreview(isPreviewOpen);
  const { onHide } = sidePanel;
  // Folds the panel once per opening of the preview. This relies on onHide staying the same
  // function between renders: a new one each time would fold the panel again right after the user
  // reopened it beside the preview.
  useEffect(() => {
    if (isPreviewOpen) onHide();
  }, [isPreviewOpen, onHide]);
  useEmptySessionGuard(projectId);

  return (
    <div ref={row} className="flex size-full min-h-0">
      {/* Keeps embedded pages from capturing the pointer. */}
      {divider.isDragging && <div className="fixed inset-0 z-50 cursor-col-resize" />}
      <div
        className={joinClassNames(
          'flex min-h-0 min-w-0 flex-col',
          isPreviewOpen ? 'w-(--session-chat-width) shrink-0' : 'flex-1',
          !divider.isDragging && 'transition-[width] duration-200 ease-out',
        )}
      >
        <ChatHeader projectName={name && sessionTitle(name, t)} totalTokens={tokens} />
        <ChatBox />
      </div>
      <AnimatePresence initial={false}>
        {isPreviewOpen && <PreviewColumn key="preview" {...divider} />}
      </AnimatePresence>
      <Contained of={projectId}>
        <SidePanelColumn mode={mode} projectId={projectId} {...sidePanel} />
      </Contained>
    </div>
  );
}

/** An empty session is ready for a single agent. */
function useRunningMode(projectId: string | null) {
  const mode = useSessionMode(projectId);
  // A chat that isn't there yet counts as having no content, so the result is 'single-agent'. With
  // content but no known mode the result is null, and the side panel stays blank.
  const hasContent = useActiveChat((chat) => Object.values(chat?.tasks ?? {}).some(hasTaskContent));
  return mode ?? (hasContent ? null : 'single-agent');
}

/** Sends the user back to the start page if the session is empty. */
function useEmptySessionGuard(projectId: string | null): void {
  const isLoading = useProjectStore(
    ({ historyLoadingProjectIds }) => historyLoadingProjectIds[projectId ?? ''] === true,
  );
  // Here a null chat is not empty, or the user would be sent away before there is anything to
  // judge. A chat without tasks is.
  const isEmpty = useActiveChat(
    (chat) => chat !== null && !Object.values(chat.tasks).some(hasTaskContent),
  );
  useEffect(() => {
    if (!projectId || !isEmpty || isLoading) return;
    // Both are asked when the effect runs and don't trigger it. A change in them alone has no
    // effect until the project, the emptiness or the loading state changes.
    if (isShownEmpty(projectId) || isSessionOpening(projectId)) return;
    // Whoever has already gone to another tab stays there.
    if (getPageTabStore().activeWorkspaceTab === 'project') {
      getPageTabStore().setActiveWorkspaceTab('workforce');
    }
  }, [projectId, isEmpty, isLoading]);
}
