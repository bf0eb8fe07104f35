/*
 * Sorts a loaded history into four tabs: project versions, task versions, the timeline of commits
 * and operations, and technical details. The branches are grouped once, and each group is turned
 * into rows by a describing function or handed on to a component. `VersionList` does the
 * shortening, so the rows are built just for the items it shows. Nothing is loaded here except
 * what `useSessionNames` provides; history and command come from the caller.
 */
import { useTranslation } from 'react-i18next';
import type { GitBranch, GitHistory } from '#api/git.ts';
import { buildVersionTimeline, formatCommitTime } from '#page/foundation/spaces/git-history.ts';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';
import { AdvancedGit } from './advanced-git.tsx';
import type { useGitCommand } from './git-command.ts';
import { TechnicalDetails } from './technical-details.tsx';
import { groupVersionBranches } from './version-groups.ts';
import { useSessionNames } from './version-history.ts';
import { ShortId, VersionList, VersionRows } from './version-list.tsx';
import { VersionTimeline } from './version-timeline.tsx';

/**
 * With 5 tasks or fewer the list is complete and has no toggle; with 12, the first 5 are shown and
 * the button offers all 12.
 */
const SHOWN_TASKS = 5;
const SHOWN_EVENTS = 10;

interface Props {
  spaceId: string;
  history: GitHistory;
  /**
   * Made by the caller, outside the dialog's content, so that what it holds doesn't depend on this
   * component staying mounted.
   */
  command: ReturnType<typeof useGitCommand>;
}

/** All versions of a Space's files, by what they are for. */
export function VersionTabs({ spaceId, history, command }: Props) {
  const { t } = useTranslation();
  // The split decides the tab: the first two groups become rows, while the technical branches go
  // to `TechnicalDetails` as they are.
  const { projectVersions, taskVersions, technicalBranches } = groupVersionBranches(
    history.branches,
  );
  // A history may come without operations; the timeline is then built from the commits alone.
  const events = buildVersionTimeline(history.commits, history.operations ?? []);
  // The lookup may yield nothing for a branch, so both describing functions below fall back to a
  // general title.
  const sessionNameOf = useSessionNames(spaceId, projectVersions);

  // Makes the row of a project version. The branch's `ref` is the key, and the first detail tells
  // a fresh workspace from one that has been updated.
  const describeSession = (branch: GitBranch) => ({
    key: branch.ref,
    title: sessionNameOf(branch) ?? t('layout.workspace-project-version'),
    details: [
      t(
        isFirst(branch)
          ? 'layout.workspace-project-initialized'
          : 'layout.workspace-project-updated',
      ),
      formatCommitTime(branch.committed_at),
    ],
    trailing: <ShortId oid={branch.oid} />,
  });
  // Makes the row of a task. A count of 0 adds no third detail, while 3 adds one with the number
  // in it. Archived tasks stay in the list and differ only in their badge.
  const describeTask = ({ id, branch, agentCount, archived }: (typeof taskVersions)[number]) => ({
    key: id,
    title: sessionNameOf(branch) ?? t('layout.workspace-task-version'),
    details: [
      t(
        isFirst(branch)
          ? 'layout.workspace-task-workspace-created'
          : 'layout.workspace-task-output-saved',
      ),
      formatCommitTime(branch.committed_at),
      ...(agentCount
        ? [t('layout.workspace-task-version-agent-count', { count: agentCount })]
        : []),
    ],
    trailing: (
      <Badge
        variant="secondary"
        size="sm"
        className="data-[tone=neutral]:bg-ds-neutral-default-default"
        tone={archived ? 'neutral' : 'success'}
      >
        {t(archived ? 'layout.workspace-version-retained' : 'layout.workspace-version-active')}
      </Badge>
    ),
  });

  // The counts in the tabs are those of the whole lists, not of the rows shown. The project list
  // has no limit, so it has no toggle state to lose and needs no `forceMount`.
  return (
    <Tabs defaultValue="projects" className="flex flex-col gap-3">
      <div className="max-w-full self-start">
        <TabsList aria-label={t('layout.workspace-version-history')} className="flex-wrap">
          <Tab value="projects" count={projectVersions.length}>
            {t('layout.workspace-project-versions')}
          </Tab>
          <Tab value="tasks" count={taskVersions.length}>
            {t('layout.workspace-task-versions')}
          </Tab>
          <Tab value="commits" count={events.length}>
            {t('layout.workspace-recent-commits')}
          </Tab>
          <Tab value="technical">{t('layout.workspace-technical-tab')}</Tab>
        </TabsList>
      </div>
      <TabsContent value="projects">
        <VersionList
          description={t('layout.workspace-project-versions-description')}
          emptyText={t('layout.workspace-no-project-versions')}
          items={projectVersions}
        >
          {(branches) => <VersionRows rows={branches.map(describeSession)} />}
        </VersionList>
      </TabsContent>
      {/* Stay as the user left them while another tab is shown. */}
      <TabsContent forceMount value="tasks" className="data-[state=inactive]:hidden">
        <VersionList
          description={t('layout.workspace-task-versions-description')}
          emptyText={t('layout.workspace-no-task-versions')}
          items={taskVersions}
          limit={SHOWN_TASKS}
          toggleText={(isShowingAll) =>
            isShowingAll
              ? t('layout.workspace-show-recent-task-versions')
              : t('layout.workspace-show-all-task-versions', { count: taskVersions.length })
          }
        >
          {(groups) => <VersionRows rows={groups.map(describeTask)} />}
        </VersionList>
      </TabsContent>
      <TabsContent forceMount value="commits" className="data-[state=inactive]:hidden">
        <VersionList
          description={t('layout.workspace-recent-commits-description')}
          emptyText={t('layout.workspace-no-save-point')}
          items={events}
          limit={SHOWN_EVENTS}
          toggleText={(isShowingAll) =>
            isShowingAll
              ? t('layout.workspace-show-recent-commits')
              : t('layout.workspace-show-all-commits', { count: events.length })
          }
        >
          {(shown) => <VersionTimeline events={shown} />}
        </VersionList>
      </TabsContent>
      <TabsContent value="technical">
        <TechnicalDetails branches={technicalBranches} />
        <AdvancedGit command={command} />
      </TabsContent>
    </Tabs>
  );
}

/** Nothing has been saved since the backend set it up. */
function isFirst({ subject }: GitBranch): boolean {
  // Only the start of the subject is compared, so whatever follows it may vary. The wording has to
  // match what the backend writes: if the two drift apart, untouched workspaces are described as
  // updated.
  return subject.startsWith('Initialize Quelix Project workspace');
}

interface TabProps {
  /**
   * Has to equal the `value` of one `TabsContent`, or the tab opens nothing.
   */
  value: string;
  /**
   * Left out for a tab that counts nothing. A count of 0 is still drawn, as only `undefined` hides
   * it.
   */
  count?: number;
  children: string;
}

function Tab({ value, count, children }: TabProps) {
  return (
    <TabsTrigger value={value} className="px-3">
      {children}
      {count !== undefined && (
        <span className="font-normal text-ds-ink-muted-default tabular-nums">
          {formatNumber(count)}
        </span>
      )}
    </TabsTrigger>
  );
}
