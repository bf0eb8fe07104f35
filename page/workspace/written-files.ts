import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { onRunReport } from '#page/run-engine/reports.ts';

/** Marks the Files tab when agents write a file while another tab is open. */
export function markWrittenFiles(): () => void {
  return onRunReport('fileWritten', ({ projectId }) => {
    const { activeWorkspaceTab, markTabAsUnviewed } = getPageTabStore();
    if (activeWorkspaceTab !== 'files') markTabAsUnviewed('files', projectId);
  });
}
