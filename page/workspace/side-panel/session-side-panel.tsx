/*
 * Shows what the agents of a project have done, as a scrolling column of sections, with a dialog
 * for details. Events reach the sections through useSessionPanelModel. Selecting an agent or a
 * context item goes to useReadItem, which holds what the dialog shows and keeps it up to date
 * during its run. Both kinds share the one dialog: it is open while either item is set, so closing
 * has to clear both.
 */
import { type ReactNode, useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Dialog, DialogContent } from '#page/kit/components/dialog.tsx';
import { useSettledMark } from '../arriving.ts';
import { DialogLinks } from '../dialog-links.tsx';
import type { RunScope, SessionItem } from '../run-reader/index.ts';
import { useAllRuns, useProjectEvents } from '../timeline/project-events.tsx';
import { AgentDetails } from './agent-details.tsx';
import { AgentSection } from './agent-section.tsx';
import { ContextSection } from './context-section.tsx';
import { FilesSection } from './files-section.tsx';
import { HistoryState } from './history-state.tsx';
import { EnvironmentsSection, ProgressSection, ResourcesSection } from './plain-sections.tsx';
import { ToolCalls } from './tool-calls.tsx';
import { useSessionPanelModel } from './use-panel-model.ts';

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
  // The key mounts a new panel for another project, so that an open dialog or a scroll position
  // doesn't carry over.
  return <Panel key={projectId} {...props} projectId={projectId} />;
}

/** Re-renders with every change, but each section only with its own. */
function Panel({ projectId, scope, agentHeaderAction }: Props & { projectId: string }) {
  const { t } = useTranslation();
  const { hydration } = useProjectEvents();
  useAllRuns(scope === 'all');
  const panel = useSessionPanelModel(projectId, scope);
  const { agents, progress, contextItems, environments, resources, files } = panel;
  const { currentRunId, isLive } = panel;
  const area = useSettledMark<HTMLDivElement>();
  const agent = useReadItem(agents, currentRunId);
  const contextItem = useReadItem(contextItems, currentRunId);
  // Serves as the dialog's onOpenChange without looking at the argument: the dialog has no trigger
  // here, so the change it reports is a close.
  function closeDetails(): void {
    agent.read(undefined);
    contextItem.read(undefined);
  }

  // Both groups are given the full list of agents, along with the flag that tells them apart. A
  // group without a matching agent isn't rendered, and the header action of the first group then
  // goes with it.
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
        {agentGroups.map(
          ({ title, subagent, headerAction }) =>
            agents.some((one) => one.subagent === subagent) && (
              <AgentSection
                // A new run resets the user's choice.
                key={`${currentRunId}:${subagent}`}
                title={title}
                agents={agents}
                subagent={subagent}
                headerAction={headerAction}
                isLive={isLive}
                onSelect={agent.read}
              />
            ),
        )}
        {progress.length > 0 && <ProgressSection projectId={projectId} items={progress} />}
        {contextItems.length > 0 && (
          <ContextSection items={contextItems} onSelect={contextItem.read} />
        )}
        {environments.length > 0 && (
          <EnvironmentsSection projectId={projectId} items={environments} />
        )}
        {resources.length > 0 && <ResourcesSection items={resources} />}
        <FilesSection
          projectId={projectId}
          currentRunId={currentRunId}
          items={files}
          isComplete={hydration.status === 'ready'}
        />
      </div>
      <Dialog
        open={agent.item !== undefined || contextItem.item !== undefined}
        onOpenChange={closeDetails}
      >
        <DialogContent size={agent.item ? 'sm' : 'lg'} overlayVariant="dimmed">
          {agent.item && <AgentDetails agent={agent.item} />}
          {contextItem.item && (
            <DialogLinks onClose={closeDetails}>
              <ToolCalls item={contextItem.item} />
            </DialogLinks>
          )}
        </DialogContent>
      </Dialog>
    </div>
  );
}

/** What the user reads about. It changes with its run, but not when the next one begins. */
function useReadItem<Item extends SessionItem>(items: readonly Item[], currentRunId?: string) {
  // Holds the item itself and not just its id, so that the dialog still has something to show when
  // the model has moved on to another run.
  const [opened, setOpened] = useState<{ item?: Item; runId?: string }>({});
  const { item, runId } = opened;
  // Looks for a newer version only while the run in which the item was opened is the current one.
  // An agent opened in run A follows the changes of A; once B begins, latest is undefined and the
  // agent stays as it was last seen. The same happens when the item leaves the list.
  const latest = runId === currentRunId ? items.find(({ id }) => id === item?.id) : undefined;
  // React allows a component to set its own state while rendering, and renders it again before its
  // children. The second pass finds the same object and stops. This depends on the model keeping
  // unchanged items as the same objects: with new ones in every pass, it would never settle.
  if (latest && latest !== item) setOpened({ item: latest, runId });
  // Remembers the run along with the item, and stays the same function until the run changes.
  // Undefined closes the item.
  const read = useCallback(
    (chosen: Item | undefined) => setOpened({ item: chosen, runId: currentRunId }),
    [currentRunId],
  );
  return { item, read };
}
