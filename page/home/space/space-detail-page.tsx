import { ArrowLeft, LayoutGrid } from 'lucide-react';
import { type ReactNode, useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { loadFolderBrowser } from '#page/files/index.ts';
import type { SpaceTabId } from '#page/foundation/spaces/space-detail-path.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { useWorkingFolder } from '#page/foundation/spaces/working-folder.ts';
import { Button } from '#page/kit/components/button.tsx';
import { DetailHeader } from '#page/kit/components/detail-header.tsx';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { SettingsSectionLoading } from '#page/kit/components/settings-layout.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import { loadSpaceMemory } from '#page/memory/index.ts';
import { loadSpaceProfile } from '#page/profiles/index.ts';
import { COLLECTION_BOX_CLASS } from '../collection-box.ts';
import { listSpaceSessions } from '../space-sessions.ts';
import { useSpaceHistory } from '../use-history.ts';
import { useWorkspaceNavigation } from '../use-workspace-navigation.ts';
import { automationsOfSpace, useAutomations } from './automations.ts';
import { SpaceAutomationsList } from './automations-list.tsx';
import { ListSkeleton } from './list-skeleton.tsx';
import { SpaceSessionsList } from './sessions-list.tsx';
import { SpaceDetailTabs } from './space-detail-tabs.tsx';
import { SpaceSummary } from './space-summary.tsx';
import { spaceTabButtonId, spaceTabPanelId } from './space-tabs.ts';
import { SpaceTasksList } from './tasks-list.tsx';

interface SpaceDetailPageProps {
  spaceId: string;
  activeTab: SpaceTabId;
  onTabChange: (tab: SpaceTabId) => void;
  onBack: () => void;
}

export function SpaceDetailPage({ spaceId, onBack, ...tabs }: SpaceDetailPageProps) {
  const { t } = useTranslation();
  const { openWorkspace } = useWorkspaceNavigation();
  const space = useSpaceStore(({ spaces }) => spaces[spaceId]);

  const name = space ? spaceDisplayName(space.name, t) : t('layout.space-unavailable');
  return (
    <>
      <DetailHeader
        onHome={onBack}
        segments={[{ label: t('layout.spaces'), onClick: onBack }, { label: name }]}
        actions={
          space && (
            <Button size="sm" buttonRadius="full" onClick={() => openWorkspace(spaceId)}>
              {t('layout.open-workspace')}
            </Button>
          )
        }
      />
      {space ? (
        <SpaceDetails {...{ space, name }} {...tabs} />
      ) : (
        <UnavailableSpace onBack={onBack} />
      )}
    </>
  );
}

function UnavailableSpace({ onBack }: { onBack: () => void }) {
  const { t } = useTranslation();
  return (
    <div className="flex flex-1 flex-col items-center justify-center gap-4 p-8">
      <IconGlyph icon={LayoutGrid} recipe="detailed" className="text-ds-ink-muted-default" />
      <p className="text-center">{t('layout.space-unavailable')}</p>
      <Button variant="secondary" onClick={onBack}>
        <ArrowLeft aria-hidden className="rtl:-scale-x-100" />
        {t('layout.back')}
      </Button>
    </div>
  );
}

interface SpaceDetailsProps extends Pick<SpaceDetailPageProps, 'activeTab' | 'onTabChange'> {
  space: Space;
  name: string;
}

function SpaceDetails({ space, name, activeTab, onTabChange }: SpaceDetailsProps) {
  useWorkingFolder(space);
  const { sessions, history, automations } = useSpaceContents(space);
  const taskCount = sessions.reduce(
    (sum, { tasks, task_count }) => sum + Math.max(tasks.length, task_count || 0),
    0,
  );
  return (
    <div
      data-space-detail-scroll-container=""
      className="min-h-0 flex-1 overflow-y-scroll [scrollbar-gutter:stable]"
    >
      <div className={COLLECTION_BOX_CLASS}>
        <SpaceSummary
          {...{ space, name }}
          sessionCount={history.isLoading ? undefined : sessions.length}
          taskCount={history.hasFailed ? '—' : history.isLoading ? undefined : taskCount}
          automationCount={automations.hasFailed ? '—' : automations.list?.length}
        />
        <div>
          <div className="sticky top-0 z-10 border-ds-hairline-default-default border-b bg-ds-neutral-subtle-default">
            <SpaceDetailTabs activeTab={activeTab} onChange={onTabChange} />
          </div>
          <div
            id={spaceTabPanelId(activeTab)}
            role="tabpanel"
            aria-labelledby={spaceTabButtonId(activeTab)}
            className="min-h-128 pt-4"
          >
            <TabContent {...{ activeTab, sessions, history, automations }} spaceId={space.id} />
          </div>
        </div>
      </div>
    </div>
  );
}

function useSpaceContents(space: Space) {
  const spaceId = space.id;
  const history = useSpaceHistory(space);
  const projectsBySpaceId = useSpaceStore((state) => state.projectsBySpaceId);
  const projectIdIndex = useSpaceStore((state) => state.projectIdIndex);
  const { automations: all, ...loading } = useAutomations();

  useEffect(() => {
    const { shouldSyncProjects, syncProjectsFromServer } = getSpaceStore();
    if (shouldSyncProjects(spaceId)) void syncProjectsFromServer(spaceId);
  }, [spaceId]);

  const sessions = useMemo(
    () => listSpaceSessions(spaceId, { projectsBySpaceId, projectIdIndex }, history.sessions),
    [spaceId, projectsBySpaceId, projectIdIndex, history.sessions],
  );
  const list = useMemo(
    () => all && automationsOfSpace(all, spaceId, sessions),
    [all, spaceId, sessions],
  );
  return { sessions, history, automations: { list, ...loading } };
}

interface TabContentProps extends ReturnType<typeof useSpaceContents> {
  activeTab: SpaceTabId;
  spaceId: string;
}

const Folder = shownWhenLoaded(loadFolderBrowser, <Loading content="layout.context" />);
const SpaceMemory = shownWhenLoaded(loadSpaceMemory, <Loading content="setting.memory" />);
const SpaceProfile = shownWhenLoaded(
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

function TabContent({
  activeTab,
  spaceId,
  sessions,
  history,
  automations,
}: TabContentProps): ReactNode {
  const { t } = useTranslation();
  switch (activeTab) {
    case 'projects':
      if (history.isLoading && sessions.length === 0) {
        return <ListSkeleton label={t('layout.sessions')} />;
      }
      return <SpaceSessionsList sessions={sessions} />;
    case 'tasks':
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
      if (automations.hasFailed) {
        return (
          <LoadFailure
            text={t('triggers.failed-to-load')}
            isRetrying={automations.isLoading}
            onRetry={automations.retry}
          />
        );
      }
      if (!automations.list) return <ListSkeleton label={t('layout.automations')} />;
      return <SpaceAutomationsList automations={automations.list} />;
    case 'context':
      return (
        <div className="flex h-[calc(100dvh-11rem)] min-h-128 flex-col overflow-hidden rounded-card border border-ds-hairline-default-default">
          <Folder spaceId={spaceId} />
        </div>
      );
    case 'memory':
      return <SpaceMemory spaceId={spaceId} />;
    case 'workspace-profile':
      return <SpaceProfile spaceId={spaceId} />;
  }
}
