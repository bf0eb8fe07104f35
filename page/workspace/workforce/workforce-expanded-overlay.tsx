import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Dialog, DialogContent, DialogHeader } from '#page/kit/components/dialog.tsx';
import { StackingLevelProvider } from '#page/kit/components/surfaces.ts';
import { useActiveChat } from '#page/run-engine/projects/index.ts';
import { HeldTaskId, useActiveTask } from '../chat/use-active-task.ts';
import { useShownTask } from '../chat/use-shown-task.ts';
import { DialogLinks } from '../dialog-links.tsx';
import { AgentDock } from './agent-dock.tsx';
import type { PanActions } from './canvas/workforce-canvas.tsx';
import { CloseWorkforce } from './close-workforce.ts';
import { WorkspaceSwitcher } from './workspace-switcher.tsx';
import { showWorkspace } from './workspaces.ts';
import './workforce.css';

/** Right below the agents' browsers, which the host draws. */
const LEVEL = 200;

interface Props {
  open: boolean;
  onClose(): void;
}

/** The team at work, over the whole window. */
export default function WorkforceExpandedOverlay({ open, onClose }: Props) {
  const { t } = useTranslation();
  const task = useShownTask();
  const taskId = useReadTaskId(open, task?.taskId);
  const [panActions, setPanActions] = useState<PanActions | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only each opening begins with the whole team.
  useEffect(() => {
    if (open && task) showWorkspace(task);
  }, [open]);

  return (
    <Dialog open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <StackingLevelProvider value={LEVEL}>
        <DialogContent
          aria-describedby={undefined}
          overlayVariant="dimmed"
          // No blur: it would be recomputed for every frame of the animations above it.
          overlayClassName="backdrop-blur-none"
          // Focusing its first button would scroll the canvas.
          onOpenAutoFocus={(event) => {
            event.preventDefault();
            (event.currentTarget as HTMLElement).focus();
          }}
          className="workforce-panel inset-8 m-0 h-auto max-h-none w-auto max-w-none"
        >
          <DialogHeader title={t('layout.aiWorkforce')} />
          <HeldTaskId value={taskId}>
            <div key={taskId} className="workforce-body flex min-h-0 flex-1 flex-col px-4 pb-4">
              <DialogLinks onClose={onClose}>
                <CloseWorkforce value={onClose}>
                  <WorkspaceSwitcher isOpen={open} onPanActions={setPanActions} />
                </CloseWorkforce>
              </DialogLinks>
              <AgentDock panActions={panActions} />
            </div>
          </HeldTaskId>
        </DialogContent>
      </StackingLevelProvider>
    </Dialog>
  );
}

/** The user goes on reading about a team until the session's next task has one too. */
function useReadTaskId(isOpen: boolean, activeId: string | undefined): string | undefined {
  const hasTeam = useActiveTask((task) => !!task?.taskAssigning.length);
  const [read, setRead] = useState({ isOpen, taskId: activeId });
  const isThere = useActiveChat((chat) => !!chat?.tasks[read.taskId ?? '']);
  const isOpening = isOpen && !read.isOpen;
  const movesOn = isOpening || hasTeam || !isThere;
  const taskId = movesOn ? activeId : read.taskId;
  if (taskId !== read.taskId || isOpen !== read.isOpen) setRead({ isOpen, taskId });
  return taskId;
}
