/*
 * Shows a footer with one button per agent and, when `panActions` is given, two buttons that pan
 * the canvas. The pressed button follows `activeWorkspace` of the active task, and a click only
 * calls `showWorkspace`, so no choice is kept here. The agents from `listOthers` are joined with
 * those of the task into a new array on each rendering. The memoised list inside therefore
 * compares what its buttons look like, not the arrays themselves.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { useWorkerList } from '#page/foundation/account/worker-list.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { ToggleGroup, ToggleGroupItem } from '#page/kit/components/toggle-group.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { readingShift, useReducedMotionPreference } from '#page/kit/motion.ts';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { AgentAvatar } from '../agents/agent-avatar.tsx';
import { listOthers } from '../agents/workforce.ts';
import { useActiveTask, useTaskAgents } from '../chat/use-active-task.ts';
import { useShownTask } from '../chat/use-shown-task.ts';
import { agentName } from '../run-reader/index.ts';
import type { PanActions } from './canvas/workforce-canvas.tsx';
import { hasWorkspace, showWorkspace } from './workspaces.ts';

/** Switches between the agents' workspaces. */
export function AgentDock({ panActions }: { panActions: PanActions | null }) {
  const { t } = useTranslation();
  const task = useShownTask();
  const workers = useWorkerList();
  const taskAgents = useTaskAgents();
  // The fallback keeps `value` a string when there is no task or no active workspace, so the
  // toggle group stays controlled.
  const workspace = useActiveTask((shown) => shown?.activeWorkspace ?? '');

  // Without a shown task a click does nothing. The fixed `ltr` direction keeps the left button on
  // the left in right-to-left languages too, in line with the direction in which it moves.
  return (
    <footer className="flex shrink-0 items-center justify-center gap-3 pt-3">
      <ToggleGroup
        type="single"
        aria-label={t('layout.aiWorkforce')}
        value={workspace}
        // The id is empty when the user has clicked the chosen agent again.
        onValueChange={(agentId) => task && showWorkspace(task, agentId || undefined)}
        className="min-w-0 gap-2 overflow-x-auto p-1 [scrollbar-width:none]"
      >
        <DockedAgents agents={[...listOthers(taskAgents, workers), ...taskAgents]} />
      </ToggleGroup>
      {panActions && (
        <div dir="ltr" className="flex gap-1">
          <TooltipButton
            label={t('layout.workspace-agents-scroll-left')}
            onClick={panActions.moveLeft}
          >
            <ChevronLeft aria-hidden />
          </TooltipButton>
          <TooltipButton
            label={t('layout.workspace-agents-scroll-right')}
            onClick={panActions.moveRight}
          >
            <ChevronRight aria-hidden />
          </TooltipButton>
        </div>
      )}
    </footer>
  );
}

/** Each rendering measures all buttons, so only what they show is a reason for one. */
const DockedAgents = memo(
  function DockedAgents({ agents }: { agents: TaskAgent[] }) {
    // The names are those of the language.
    useTranslation();
    const isMotionReduced = useReducedMotionPreference();
    // Used for both entering and leaving. With reduced motion a button only fades: it neither
    // scales nor shifts, and `layout` is off as well.
    const away = isMotionReduced ? { opacity: 0 } : { opacity: 0, scale: 0.8, x: readingShift(20) };
    // Buttons present at the first rendering appear without animation. A leaving one is taken out
    // of the layout at once, so the others close up while it still fades.
    return (
      <AnimatePresence initial={false} mode="popLayout">
        {agents.map((agent) => (
          <motion.div
            key={agent.agent_id}
            layout={!isMotionReduced}
            initial={away}
            animate={{ opacity: 1, scale: 1, x: 0 }}
            exit={away}
            transition={{ duration: 0.3 }}
            className="shrink-0"
          >
            <TooltipSimple content={agentName(agent)}>
              {/* Agents without work can't be chosen, but still have a name. */}
              <span className="flex">
                <ToggleGroupItem
                  value={agent.agent_id}
                  aria-label={agentName(agent)}
                  disabled={!hasWorkspace(agent)}
                  className="size-10 overflow-hidden rounded-[12px] border border-ds-hairline-subtle-default p-0 disabled:opacity-30 data-[state=on]:border-ds-accent-default-default data-[state=on]:shadow-control [&_svg]:size-full!"
                >
                  <AgentAvatar agentType={agent.type} agentName={agent.name} fullBleed />
                </ToggleGroupItem>
              </span>
            </TooltipSimple>
          </motion.div>
        ))}
      </AnimatePresence>
    );
  },
  (last, next) => looksOf(last.agents) === looksOf(next.agents),
);

/**
 * Two lists with equal strings count as the same, and the buttons aren't rendered again. Whatever
 * else a button comes to show must be added here, or it would go stale. Order matters too: the
 * same agents in another order give another string.
 */
function looksOf(agents: TaskAgent[]): string {
  return JSON.stringify(
    agents.map((agent) => [agent.agent_id, agent.type, agent.name, hasWorkspace(agent)]),
  );
}
