/*
 * Opens a new replay project and its tab when the address carries a `share_token`, unless the
 * project tab already shows an active chat.
 */
import { useEffect } from 'react';
import { useLocation } from 'react-router';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';

/** Makes sure that a chat is open in which a shared task can be played. */
export function useChatForSharedTask(): void {
  const { search } = useLocation();
  // Only its presence counts, so replacing one token by another doesn't run the effect again.
  const hasLink = new URLSearchParams(search).has('share_token');
  useEffect(() => {
    if (!hasLink) return;
    const { getActiveChatStore, createProject } = getProjectStore();
    if (getPageTabStore().activeWorkspaceTab === 'project' && getActiveChatStore()) return;
    createProject({ name: translate('layout.new-project'), type: 'replay' });
    getPageTabStore().setActiveWorkspaceTab('project');
  }, [hasLink]);
}
