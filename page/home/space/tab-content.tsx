/*
 * Chooses what to show under the active tab of a Space. Sessions, tasks and automations are drawn
 * from the contents passed in, each with its own answer to loading and failure. Files, memory and
 * settings get only the id of the Space, and are wrapped so that a loading text can take their
 * place.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { loadFolderBrowser } from '#page/files/index.ts';
import type { SpaceTabId } from '#page/foundation/spaces/space-detail-path.ts';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { SettingsSectionLoading } from '#page/kit/components/settings-layout.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { loadSpaceMemory } from '#page/memory/index.ts';
import { loadSpaceProfile } from '#page/profiles/index.ts';
import { ListSkeleton } from '../list-skeleton.tsx';
import { SpaceAutomationsList } from './automations-list.tsx';
import { SpaceSessionsList } from './sessions-list.tsx';
import { SpaceTasksList } from './tasks-list.tsx';
import type { useSpaceContents } from './use-space-contents.ts';

/**
 * Follows the return type of the hook, so a change there is checked here as well.
 */
interface TabContentProps extends ReturnType<typeof useSpaceContents> {
  activeTab: SpaceTabId;
  spaceId: string;
}

/**
 * These are made once for the module. Made during a render, they would be new component types each
 * time, and React would mount their content afresh.
 */
const Folder = shownWhenLoaded(loadFolderBrowser, <Loading content="layout.context" />);
const SpaceMemory = shownWhenLoaded(loadSpaceMemory, <Loading content="setting.memory" />);
const WorkspaceConfigurationEditor = shownWhenLoaded(
  loadSpaceProfile,
  <Loading content="layout.workspace-settings" />,
);

interface LoadingProps {
  content: 'layout.context' | 'layout.workspace-settings' | 'setting.memory';
}

function Loading({ content }: LoadingProps) {
  const { t } = useTranslation();
  return <SettingsSectionLoading label={t('layout.loading-content-for', { value: t(content) })} />;
}

export function TabContent({
  activeTab,
  spaceId,
  sessions,
  history,
  automations,
}: TabContentProps): ReactNode {
  const { t } = useTranslation();
  switch (activeTab) {
    case 'projects':
      // Sessions from the Space's own list can be there before the history, so the skeleton is
      // only for when there is nothing to show yet.
      if (history.isLoading && sessions.length === 0) {
        return <ListSkeleton label={t('layout.sessions')} />;
      }
      // The list may still be undefined, in which case the rows show a dash for their automations.
      return <SpaceSessionsList sessions={sessions} automations={automations.list} />;
    case 'tasks':
      // Loading comes before failure, so the skeleton is shown if both are set.
      if (history.isLoadingTasks) return <ListSkeleton label={t('layout.tasks')} />;
      if (history.hasFailed) {
        return (
          <EmptyState
            title={t('layout.session-panel-history-unavailable')}
            actionLabel={t('layout.retry')}
            onAction={history.reload}
          />
        );
      }
      return <SpaceTasksList sessions={sessions} />;
    case 'triggers':
      // Waits only while there is neither a list nor a failure.
      if (!automations.list && !automations.hasFailed) {
        return <ListSkeleton label={t('layout.automations')} />;
      }
      // Both parts can appear together: a list that is already there stays below the message when
      // loading has failed.
      return (
        <div className="flex flex-col gap-ds-12">
          {automations.hasFailed && (
            <LoadFailure
              text={t('triggers.failed-to-load')}
              isRetrying={automations.isLoading}
              onRetry={automations.retry}
            />
          )}
          {automations.list && <SpaceAutomationsList automations={automations.list} />}
        </div>
      );
    case 'context':
      return (
        <div className="flex h-[calc(100dvh-11rem)] min-h-128 flex-col overflow-hidden rounded-card border border-ds-hairline-default-default">
          <Folder spaceId={spaceId} />
        </div>
      );
    case 'memory':
      return <SpaceMemory spaceId={spaceId} />;
    case 'workspace-profile':
      return <WorkspaceConfigurationEditor spaceId={spaceId} />;
  }
}
