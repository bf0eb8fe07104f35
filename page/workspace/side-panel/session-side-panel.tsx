import { ExternalLink, File, Globe, type LucideIcon, Server, SquareTerminal } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { GatewayProvider } from '#api/cloud.ts';
import { useGatewayProviders } from '#page/connectors/index.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { Dialog, DialogContent } from '#page/kit/components/dialog.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { useActiveChat } from '#page/run-engine/projects/project-store.ts';
import { useSkillsStore } from '#page/skills/index.ts';
import { useSettledMark } from '../arriving.ts';
import { useProjectEvents } from '../timeline/project-events.tsx';
import { AgentDetails } from './agent-details.tsx';
import { AgentSection } from './agent-section.tsx';
import { AttachButton } from './attach-button.tsx';
import { ContextSection } from './context-section.tsx';
import { HistoryState } from './history-state.tsx';
import { findOpenableFiles } from './model/files.ts';
import {
  countCurrent,
  type SessionFileItem,
  type SessionProgressItem,
} from './model/session-items.ts';
import type { RunScope } from './model/session-runs.ts';
import { PanelList, PanelRow, PanelSection } from './panel-section.tsx';
import { ProgressMark } from './progress-mark.tsx';
import { ToolCalls } from './tool-calls.tsx';
import { useThrottledSessionPanelModel } from './use-panel-model.ts';
import { useSessionFiles } from './use-session-files.ts';

interface Props {
  scope: RunScope;
  agentHeaderAction?: ReactNode;
}

/** What the agents of a session have done, at a glance. */
export default function SessionSidePanel(props: Props) {
  const { projectId } = useProjectEvents();
  const { t } = useTranslation();
  if (!projectId) {
    return (
      <p className="flex h-full items-center justify-center px-8 text-center text-ds-ink-subtle-default text-ds-text-base">
        {t('layout.session-activity-empty')}
      </p>
    );
  }
  return <Panel key={projectId} {...props} projectId={projectId} />;
}

const NO_CONNECTORS: GatewayProvider[] = [];
const ENVIRONMENT_ICONS: Record<string, LucideIcon> = { Terminal: SquareTerminal, Browser: Globe };

function Panel({ projectId, scope, agentHeaderAction }: Props & { projectId: string }) {
  const { t } = useTranslation();
  const { snapshot, hydration } = useProjectEvents();
  const skills = useSkillsStore((state) => state.skills);
  const { data: connectors = NO_CONNECTORS } = useGatewayProviders();
  const { model, currentRunId, isLive } = useThrottledSessionPanelModel({
    ...{ projectId, snapshot, scope, skills, connectors },
  });
  const { agents, progress, contextItems, environments, resources, files } = model;
  const area = useSettledMark<HTMLDivElement>();
  const [selectedId, setSelectedId] = useState<string>();
  const agent = agents.find(({ id }) => id === selectedId);
  const contextItem = contextItems.find(({ id }) => id === selectedId);
  const showTurn = (taskId: string) =>
    getPageTabStore().setScrollToTurnRequest({ projectId, taskId });

  const agentGroups = [
    { title: t('layout.agents'), subagent: false, headerAction: agentHeaderAction },
    { title: t('agents.sub-agents'), subagent: true },
  ];
  return (
    <div
      ref={area}
      className="h-full overflow-y-scroll overflow-x-clip bg-ds-neutral-subtle-default [scrollbar-gutter:stable]"
    >
      <HistoryState hydration={hydration} />
      <div className="flex flex-col divide-y divide-ds-hairline-subtle-default px-1 pb-4">
        {agentGroups.map(({ title, subagent, headerAction }) => {
          const own = agents.filter((one) => one.subagent === subagent);
          return (
            own.length > 0 && (
              <AgentSection
                // With a new run, the section follows it again.
                key={`${currentRunId}:${subagent}`}
                {...{ title, headerAction, isLive }}
                agents={own}
                onSelect={({ id }) => setSelectedId(id)}
              />
            )
          );
        })}
        {progress.length > 0 && <ProgressSection projectId={projectId} items={progress} />}
        {contextItems.length > 0 && (
          <ContextSection items={contextItems} onSelect={({ id }) => setSelectedId(id)} />
        )}
        {environments.length > 0 && (
          <PanelSection
            title={t('layout.session-panel-environments')}
            count={countCurrent(environments)}
            isOpenByDefault={false}
          >
            <PanelList items={environments} textOf={({ label }) => label}>
              {({ label, taskId }) => (
                <PanelRow
                  leading={<IconGlyph icon={ENVIRONMENT_ICONS[label] ?? Server} />}
                  label={label}
                  onClick={() => showTurn(taskId)}
                />
              )}
            </PanelList>
          </PanelSection>
        )}
        {resources.length > 0 && (
          <PanelSection
            title={t('layout.session-panel-resources')}
            count={countCurrent(resources)}
            isOpenByDefault={false}
          >
            <PanelList items={resources} textOf={({ label }) => label}>
              {({ label, url }) => (
                <PanelRow
                  leading={<IconGlyph icon={Globe} />}
                  label={label}
                  trailing={
                    <IconGlyph icon={ExternalLink} className="text-ds-ink-subtle-default" />
                  }
                  onClick={() => getPageTabStore().openBrowserPreview(url)}
                />
              )}
            </PanelList>
          </PanelSection>
        )}
        <FilesSection {...{ projectId, currentRunId }} items={files} />
      </div>
      <Dialog
        open={agent !== undefined || contextItem !== undefined}
        onOpenChange={() => setSelectedId(undefined)}
      >
        <DialogContent size={agent ? 'sm' : 'lg'} overlayVariant="dimmed">
          {agent && <AgentDetails agent={agent} />}
          {contextItem && <ToolCalls item={contextItem} />}
        </DialogContent>
      </Dialog>
    </div>
  );
}

interface ProgressProps {
  projectId: string;
  items: SessionProgressItem[];
}

function ProgressSection({ projectId, items }: ProgressProps) {
  const { t } = useTranslation();
  return (
    <PanelSection title={t('layout.workforce-progress')} count={countCurrent(items)}>
      <PanelList items={items} order="source" textOf={({ task }) => task.content}>
        {({ task, taskId }) => (
          <PanelRow
            leading={<ProgressMark status={task.status} />}
            label={task.content}
            isDone={task.status === 'completed' || task.status === 'failed'}
            onClick={() => {
              getPageTabStore().setScrollToTurnRequest({ projectId, taskId });
              getPageTabStore().requestTaskBoxFocus(projectId, taskId);
            }}
          />
        )}
      </PanelList>
    </PanelSection>
  );
}

interface FilesProps {
  projectId: string;
  currentRunId: string | undefined;
  items: SessionFileItem[];
}

function FilesSection({ projectId, currentRunId, items }: FilesProps) {
  const { t } = useTranslation();
  const activeTaskId = useActiveChat((chat) => chat?.activeTaskId);
  const isNext = currentRunId === undefined || currentRunId === activeTaskId;
  const paths = items.flatMap(({ file }) => file.relativePath ?? []);
  const listed = useSessionFiles(projectId, paths);
  const openable = useMemo(() => findOpenableFiles(items, listed), [items, listed]);
  return (
    <PanelSection
      title={t('layout.session-panel-files')}
      count={countCurrent(items)}
      headerAction={
        <AttachButton projectId={projectId} taskId={(isNext && activeTaskId) || undefined} />
      }
    >
      {items.length === 0 && (
        <p className="px-3 py-2 text-ds-ink-subtle-default text-ds-text-base">
          {t('layout.session-panel-files-empty')}
        </p>
      )}
      <PanelList items={items} textOf={({ file }) => file.name}>
        {({ id, file }) => {
          const found = openable.get(id);
          return (
            <PanelRow
              leading={<IconGlyph icon={File} />}
              label={file.name}
              onClick={found && (() => getPageTabStore().openFilePreview(found))}
              trailing={
                !found && (
                  <span className="shrink-0 text-ds-ink-subtle-default text-ds-text-meta">
                    {t('layout.session-panel-file-unavailable')}
                  </span>
                )
              }
            />
          );
        }}
      </PanelList>
    </PanelSection>
  );
}
