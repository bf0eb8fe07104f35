/*
 * Renders the preview column of a session: the tab strip and, below it, the content of the active
 * tab. Tabs and active id come from the page tab store, and `TabContent` picks the viewer by the
 * tab's type. The chooser writes the user's choice back to that store, which renders the panel
 * again with the new content. Viewers that measure themselves wait until the column has its final
 * width.
 */
import { Suspense } from 'react';
import {
  getPageTabStore,
  selectSessionPreview,
  usePageTabStore,
} from '#page/foundation/tabs/page-tab-store.ts';
import type { PreviewFile, PreviewTab } from '#page/foundation/tabs/preview-tabs.ts';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { TerminalArea } from '../terminals/terminal-area.tsx';
import { BrowserPreviewTab } from './browser-preview-tab.tsx';
import { PreviewChooser } from './preview-chooser.tsx';
import { focusTabSoon, PreviewTabStrip, previewTabElementId } from './preview-tab-strip.tsx';

/**
 * These four are imported through functions, so their modules aren't loaded together with the
 * panel.
 */
const FilePreviewTab = shownWhenLoaded(() => import('./file-preview-tab.tsx'));
const ReviewTab = shownWhenLoaded(() => import('../review/review-tab.tsx'));
const TerminalPreviewTab = shownWhenLoaded(() => import('../terminals/terminal-preview-tab.tsx'));
const CanvasPreviewTab = shownWhenLoaded(() => import('./canvas-preview-tab.tsx'));

interface Props {
  /** The column has reached its final width, so it is safe to measure. */
  displaySettled: boolean;
  onJumpToFiles: (file?: PreviewFile | null) => void;
}

/** Web pages, files and terminals beside the chat of a session. Only the active tab exists. */
export default function SessionPreviewPanel({ displaySettled, onJumpToFiles }: Props) {
  const { tabs, activeTabId } = usePageTabStore(selectSessionPreview);
  // An active id that matches no tab falls back to the first one. Without tabs there is nothing to
  // render.
  const active = tabs.find(({ id }) => id === activeTabId) ?? tabs[0];
  if (!active) return null;
  // The key makes React build the panel anew for each tab. Otherwise two tabs of the same type
  // would share one viewer and its state.
  return (
    <>
      <PreviewTabStrip tabs={tabs} activeId={active.id} />
      <div
        key={active.id}
        role="tabpanel"
        aria-labelledby={previewTabElementId(active.id)}
        className="flex min-h-0 flex-1 flex-col"
      >
        <Suspense>
          <TabContent tab={active} displaySettled={displaySettled} onJumpToFiles={onJumpToFiles} />
        </Suspense>
      </div>
    </>
  );
}

function TabContent({ tab, displaySettled, onJumpToFiles }: Props & { tab: PreviewTab }) {
  switch (tab.type) {
    case 'chooser': {
      const { choosePreviewTabType, openAgentTerminalPreview } = getPageTabStore();
      return (
        <PreviewChooser
          onChoose={(type) => {
            // The choice must be written before the focus moves, because `focusActiveTab` looks up
            // the active tab in the store.
            choosePreviewTabType(tab.id, type);
            // The others begin with their input.
            if (type === 'file' || type === 'review') focusActiveTab();
          }}
          onChooseAgentStream={({ id, agentName }) => {
            openAgentTerminalPreview(id, agentName, tab.id);
            focusActiveTab();
          }}
        />
      );
    }
    case 'browser':
      return <BrowserPreviewTab tab={tab} viewportSettled={displaySettled} />;
    case 'file':
      return <FilePreviewTab file={tab.file} onJumpToFiles={onJumpToFiles} />;
    case 'review':
      return <ReviewTab tab={tab} />;
    // Until the width is settled, a bare area holds the place and no terminal is mounted.
    case 'terminal':
      // Shells draw their prompt again for each width that they are told.
      return displaySettled ? <TerminalPreviewTab tab={tab} /> : <TerminalArea />;
    // `false` renders nothing in React, so the space stays empty until the width is final.
    case 'canvas':
      // It fits its drawing to the size that it finds.
      return displaySettled && <CanvasPreviewTab />;
  }
}

function focusActiveTab(): void {
  // Reads the store at the time of the call. The props of the last render would still describe the
  // state before the action that has just run.
  const { activeTabId } = selectSessionPreview(getPageTabStore());
  if (activeTabId) focusTabSoon(activeTabId);
}
