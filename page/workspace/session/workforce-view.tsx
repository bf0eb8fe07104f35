import { Maximize2 } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import type { ShownTask } from '#page/run-engine/control/index.ts';
import { useShownTask } from '../chat/use-shown-task.ts';
import { WorkforceExpandedOverlay } from '../screens.ts';

interface Props {
  /** Places the button that opens the view. It may go while the view is open. */
  children(button: ReactNode): ReactNode;
}

/** The view of the whole team, and what it is opened from. */
export function WorkforceView({ children }: Props) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  // The workspace stays mounted behind the home page, but its overlays must close.
  const { pathname } = useLocation();
  if (isOpen && isHomeOrSettingsPath(pathname)) setIsOpen(false);
  // Loaded when it is first opened; afterwards it fades out.
  const wasOpened = useRef(false);
  if (isOpen) wasOpened.current = true;

  const task = useShownTask();
  useAgentRequests(task, isOpen, () => setIsOpen(true));
  function toggle() {
    task?.chat.getState().updateTask(task.taskId, { activeAgent: '' });
    setIsOpen(!isOpen);
  }
  return (
    <>
      {children(
        <TooltipButton
          label={t(isOpen ? 'layout.close' : 'layout.expand-workforce')}
          tooltip={{ side: 'bottom' }}
          aria-pressed={isOpen}
          onClick={toggle}
        >
          <Maximize2 aria-hidden />
        </TooltipButton>,
      )}
      {wasOpened.current && (
        <WorkforceExpandedOverlay open={isOpen} onClose={() => setIsOpen(false)} />
      )}
    </>
  );
}

/** The plan in the chat opens the view at one of its agents. It may be the plan of an earlier task. */
function useAgentRequests(task: ShownTask | null, isOpen: boolean, open: () => void): void {
  const visit = useRef<{ taskId: string; cameFrom: string }>(null);
  // The composer must not stay with the earlier task, while another one may be asking something.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only closing ends the visit.
  useEffect(() => {
    if (isOpen || !visit.current) return;
    const { taskId, cameFrom } = visit.current;
    visit.current = null;
    if (task?.taskId === taskId) task.chat.getState().setActiveTaskId(cameFrom);
  }, [isOpen]);

  const request = usePageTabStore((state) => state.workforceViewRequest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request opens it once.
  useEffect(() => {
    if (!request || !task) return;
    const { taskId, agentId } = request;
    const { updateTask, setActiveTaskId } = task.chat.getState();
    getPageTabStore().setWorkforceViewRequest(null);
    updateTask(taskId, { activeAgent: agentId });
    setActiveTaskId(taskId);
    visit.current = { taskId, cameFrom: task.taskId };
    open();
  }, [request]);
}
