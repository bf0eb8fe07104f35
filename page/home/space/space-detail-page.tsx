/*
 * Shows one Space: a header with the way back, a summary of its figures, and the tabs with their
 * content. A Space found in the store is shown at once. Otherwise the page shows a skeleton until
 * the Spaces are known, and then says that this one is unavailable. The contents are read once, in
 * SpaceDetails, and passed to both the summary and the active tab, so the two agree.
 */
import { ArrowLeft, LayoutGrid } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { SpaceTabId } from '#page/foundation/spaces/space-detail-path.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { useWorkingFolder } from '#page/foundation/spaces/working-folder.ts';
import { Button } from '#page/kit/components/button.tsx';
import { DetailHeader } from '#page/kit/components/detail-header.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { COLLECTION_BOX_CLASS } from '../collection-box.ts';
import { ListSkeleton } from '../list-skeleton.tsx';
import { useAreSpacesKnown } from '../use-listed-spaces.ts';
import { useWorkspaceNavigation } from '../use-workspace-navigation.ts';
import { SpaceDetailTabs } from './space-detail-tabs.tsx';
import { SpaceSummary } from './space-summary.tsx';
import { spaceTabButtonId, spaceTabPanelId } from './space-tabs.ts';
import { TabContent } from './tab-content.tsx';
import { useSpaceContents } from './use-space-contents.ts';

interface SpaceDetailPageProps {
  spaceId: string;
  /**
   * The caller holds the active tab; the page only reports a wish to change it.
   */
  activeTab: SpaceTabId;
  onTabChange: (tab: SpaceTabId) => void;
  onBack: () => void;
}

/**
 * The rest, activeTab and onTabChange, goes on to SpaceDetails untouched.
 */
export function SpaceDetailPage({ spaceId, onBack, ...tabs }: SpaceDetailPageProps) {
  const { t } = useTranslation();
  const { openWorkspace } = useWorkspaceNavigation();
  const space = useSpaceStore(({ spaces }) => spaces[spaceId]);
  const areKnown = useAreSpacesKnown();

  // Gives the last segment of the header a text when there is no Space to name: unavailable once
  // the Spaces are known, loading before that.
  const missing = areKnown ? 'space-unavailable' : 'loading-content';
  const name = space ? spaceDisplayName(space.name, t) : t(`layout.${missing}`);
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
      {space && <SpaceDetails space={space} name={name} {...tabs} />}
      {!space && areKnown && <UnavailableSpace onBack={onBack} />}
      {!space && !areKnown && (
        <div className={COLLECTION_BOX_CLASS}>
          <ListSkeleton label={t('layout.sessions')} />
        </div>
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

/**
 * A component of its own because its hooks need a Space, and hooks can't be called conditionally.
 * It is mounted only once the Space is there.
 */
function SpaceDetails({ space, name, activeTab, onTabChange }: SpaceDetailsProps) {
  useWorkingFolder(space);
  const { sessions, history, automations } = useSpaceContents(space);
  // Takes the larger number for each session, as the tasks at hand and the recorded count can
  // differ: 2 tasks with a count of 5 add 5, and 3 tasks without a count add 3.
  const taskCount = sessions.reduce(
    (sum, { tasks, task_count }) => sum + Math.max(tasks.length, task_count || 0),
    0,
  );
  // In the summary, undefined stands for loading and a dash for failure. The sessions get no dash,
  // since some can be listed without the history. For tasks, failure is checked before loading.
  // Automations that are already there are counted even if a later load failed.
  return (
    <div
      data-space-detail-scroll-container=""
      className="min-h-0 flex-1 overflow-y-scroll [scrollbar-gutter:stable]"
    >
      <div className={COLLECTION_BOX_CLASS}>
        <SpaceSummary
          space={space}
          name={name}
          sessionCount={history.isLoading ? undefined : sessions.length}
          taskCount={history.hasFailed ? '—' : history.isLoading ? undefined : taskCount}
          automationCount={automations.list?.length ?? (automations.hasFailed ? '—' : undefined)}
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
            <TabContent
              activeTab={activeTab}
              sessions={sessions}
              history={history}
              automations={automations}
              spaceId={space.id}
            />
          </div>
        </div>
      </div>
    </div>
  );
}
