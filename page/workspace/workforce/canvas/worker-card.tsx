/*
 * Draws an agent's card with its filtered subtasks on the left and, when expanded, the details of
 * the selected one beside them. `useFollowedSubtask` owns selection and expansion, so the card may
 * open by itself when a subtask begins. A click on a subtask goes through `open`, which fixes the
 * choice and marks the agent as active in the task's store; the header button goes through
 * `toggle`, which leaves following on. `isIn` serves both the list and the count of failures, so
 * the two agree.
 */
import { ChevronsLeft, ChevronsRight } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import { memo, useCallback, useId, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { findAgentType } from '#page/kit/components/agent-catalogue.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import { readingShift, useReducedMotionPreference } from '#page/kit/motion.ts';
import type { Subtask, TaskAgent } from '#page/run-engine/chat/index.ts';
import { getAgentCapabilityTags } from '../../agents/workforce-agents.ts';
import {
  countSubtaskStates,
  subtaskState,
  type TaskFilterState,
} from '../../chat/messages/task-list/subtask-states.ts';
import { TaskStateFilter } from '../../chat/messages/task-list/task-state-filter.tsx';
import { useActiveTask } from '../../chat/use-active-task.ts';
import { useShownTask } from '../../chat/use-shown-task.ts';
import { agentName } from '../../run-reader/index.ts';
import { AgentTitle } from '../workspace-header.tsx';
import { showWorkspace } from '../workspaces.ts';
import { SubtaskDetail } from './subtask-detail.tsx';
import { SubtaskItem } from './subtask-item.tsx';
import { useFollowedSubtask } from './use-followed-subtask.ts';
import { WorkerMenu } from './worker-menu.tsx';
import { WorkerPreview } from './worker-preview.tsx';

const ROW_HEIGHT = 64;

/** One agent with its subtasks, and beside them what it did for the selected one. */
export const WorkerCard = memo(function WorkerCard({ agent }: { agent: TaskAgent }) {
  const { t } = useTranslation();
  const detailId = useId();
  const { agent_id: agentId, type, tasks } = agent;
  const task = useShownTask();
  const isActive = useActiveTask((shown) => shown?.activeAgent === agentId);
  const isRunning = useActiveTask((shown) => shown?.status === 'running');
  const { selected, select, choose, isExpanded, setIsExpanded } = useFollowedSubtask(tasks);
  const isMotionReduced = useReducedMotionPreference();
  // With reduced motion the details only fade in and out, without a shift.
  const away = { opacity: 0, x: isMotionReduced ? 0 : readingShift(24) };

  function toggle(): void {
    if (!isExpanded) {
      // Opens on the running subtask, or on the first if none runs. An agent without subtasks gets
      // null and an empty detail area.
      const first = tasks.find(({ status }) => status === 'running') ?? tasks[0];
      // Calls `select`, not `choose`: the user asked for the card, not for this subtask, so one
      // that begins later may still replace it.
      select(first?.id ?? null);
    }
    // Closing keeps the selection, but the hook then forgets that the user had chosen it, and
    // following starts again.
    setIsExpanded(!isExpanded);
  }
  // `choose` never changes, so this function is renewed only with the task or the agent. The
  // memoised rows depend on that.
  const open = useCallback(
    ({ id }: Subtask) => {
      // Comes before the check for a task, so the card expands even without one.
      choose(id);
      if (!task) return;
      // The canvas then moves to this agent.
      task.chat.getState().updateTask(task.taskId, { activeAgent: agentId });
      // Called without an agent id, as the dock does when its chosen agent is clicked again.
      showWorkspace(task);
    },
    [choose, task, agentId],
  );

  // The widths belong together: 340 for the list and 2 for the borders make 342, and another 342
  // for the details make 684. The collapsed width equals `COLUMN_WIDTH` of the strip. The key on
  // the details mounts them anew for each subtask, so each starts at its newest entry and not at
  // the scroll position of the last.
  return (
    <article
      aria-label={agentName(agent)}
      className={joinClassNames(
        'flex max-h-[calc(100cqh-32px)] overflow-hidden rounded-dialog border bg-ds-neutral-default-default transition-[width] duration-200 motion-reduce:transition-none',
        isExpanded ? 'w-[684px]' : 'w-[342px]',
        tasks.length === 0 && 'opacity-30',
        (isActive && findAgentType(type)?.borderColor) || 'border-ds-hairline-subtle-default',
      )}
    >
      <div className="flex w-[340px] shrink-0 flex-col gap-2 py-3">
        <header className="flex items-center gap-1 px-3">
          <AgentTitle agent={agent} className="min-w-0 flex-1 truncate" />
          <IconButton
            label={t(isExpanded ? 'chat.agent-outcome-collapse' : 'chat.agent-outcome-expand')}
            aria-expanded={isExpanded}
            aria-controls={detailId}
            onClick={toggle}
          >
            {isExpanded ? (
              <ChevronsLeft className="rtl:-scale-x-100" />
            ) : (
              <ChevronsRight className="rtl:-scale-x-100" />
            )}
          </IconButton>
          <WorkerMenu agent={agent} />
        </header>
        <p className="flex flex-wrap gap-x-2 px-3 text-ds-ink-muted-default text-ds-text-meta">
          {getAgentCapabilityTags(agent).map((tag) => (
            <span key={tag}>{tag}</span>
          ))}
        </p>
        {task && <WorkerPreview task={task} agent={agent} />}
        {tasks.length > 0 && (
          <SubtaskList
            subtasks={tasks}
            isRunning={isRunning}
            selectedId={isExpanded ? selected?.id : undefined}
            onOpen={open}
          />
        )}
      </div>
      <AnimatePresence initial={false}>
        {isExpanded && (
          <motion.div
            id={detailId}
            initial={away}
            animate={{ opacity: 1, x: 0 }}
            exit={away}
            transition={{ duration: isMotionReduced ? 0.16 : 0.2 }}
            className="w-[342px] shrink-0 border-ds-hairline-subtle-default border-s"
          >
            {task && selected && (
              <SubtaskDetail
                key={selected.id}
                task={task}
                subtask={selected}
                isTaskRunning={isRunning}
              />
            )}
          </motion.div>
        )}
      </AnimatePresence>
    </article>
  );
});

interface ListProps {
  subtasks: Subtask[];
  isRunning: boolean;
  /**
   * Missing while the card is collapsed, so no row is marked although the selection is kept.
   */
  selectedId?: string;
  onOpen(subtask: Subtask): void;
}

function SubtaskList({ subtasks, isRunning, selectedId, onOpen }: ListProps) {
  const [filter, setFilter] = useState<TaskFilterState>('all');
  const counts = useMemo(() => {
    const failed = subtasks.filter((one) => isIn('failed', one)).length;
    // The recount must come after the spread to replace the count of failures in it. A reassigned
    // failure may be counted twice, so the counts can add up to more than the number of subtasks.
    return { ...countSubtaskStates(subtasks), failed };
  }, [subtasks]);
  const shown = useMemo(() => subtasks.filter((one) => isIn(filter, one)), [subtasks, filter]);
  // The counts cover all subtasks, whatever the filter. The filter is told of running work only if
  // the task runs and one of this agent's own subtasks does.
  return (
    <>
      <div className="px-3">
        <TaskStateFilter
          counts={counts}
          isRunning={isRunning && subtasks.some(({ status }) => status === 'running')}
          selectedState={filter}
          onStateChange={setFilter}
        />
      </div>
      <div className="nowheel min-h-0 overflow-y-auto overscroll-contain px-3">
        <LongList items={shown} textOf={({ content }) => content} rowHeight={ROW_HEIGHT}>
          {(part) =>
            part.map((subtask) => (
              <SubtaskItem
                // Remounted for each attempt.
                key={`${subtask.id} ${subtask.failure_count ?? 0}`}
                subtask={subtask}
                isTaskRunning={isRunning}
                isSelected={subtask.id === selectedId}
                onOpen={onOpen}
              />
            ))
          }
        </LongList>
      </div>
    </>
  );
}

/** A subtask that failed and was reassigned is in both lists. */
function isIn(filter: TaskFilterState, subtask: Subtask): boolean {
  if (filter === 'all' || subtaskState(subtask) === filter) return true;
  // Catches a subtask whose status is `failed` but which `subtaskState` puts under another state.
  // It then passes both that filter and this one.
  return filter === 'failed' && subtask.status === 'failed';
}
