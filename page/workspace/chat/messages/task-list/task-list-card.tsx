/*
 * Shows a task's subtasks in a foldable list with a progress bar, a filter by state and a count of
 * ended ones. The task is read from the chat store, and its subtasks feed both the filter's counts
 * and the list. The chosen filter is lost on unmount, whereas the expanded state is written to
 * session storage and can also be switched on by a request in the page tab store. Opening a
 * subtask that has an agent sends a request to that same store.
 */
import { useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getPageTabStore, usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { Progress } from '#page/kit/components/progress.tsx';
import { type ChatStore, splitSummary } from '#page/run-engine/chat/index.ts';
import { ExpandButton } from '../cards/expand-button.tsx';
import { Fold } from '../cards/fold.tsx';
import { useThrottledTask } from '../list/use-throttled.ts';
import { readTaskCardExpanded, writeTaskCardExpanded } from './card-expanded.ts';
import { SubtaskRow } from './subtask-row.tsx';
import { countSubtaskStates, subtaskState, type TaskFilterState } from './subtask-states.ts';
import { TaskStateFilter } from './task-state-filter.tsx';

interface Props {
  chatStore: ChatStore;
  taskId: string;
}

/** The subtasks of a confirmed plan and their progress. */
export function TaskListCard({ chatStore, taskId }: Props) {
  const { t } = useTranslation();
  const listId = useId();
  const task = useThrottledTask(chatStore, taskId);
  const [isExpanded, setIsExpanded] = useTaskCardExpanded(taskId);
  const [filter, setFilter] = useState<TaskFilterState>('all');
  // This return has to stay below the hooks, which React needs to be called in the same order on
  // each render.
  if (!task) return null;
  const { taskRunning: subtasks, progressValue, summaryTask } = task;
  const isRunning = task.status === 'running';
  // Double quotes are stripped from the name. If nothing remains, the progress bar falls back to
  // the generic plan label.
  const name = splitSummary(summaryTask).name.replaceAll('"', '');
  // Failed subtasks count as ended too: of five with two completed and one failed, the header
  // shows 3/5. Reassignment is ignored here, unlike in the filter's counts.
  const ended = subtasks.filter(({ status }) => status === 'completed' || status === 'failed');

  return (
    <section className="overflow-hidden rounded-card border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default">
      <Progress value={progressValue} aria-label={name || t('chat.plan')} className="h-0.5" />
      {summaryTask && (
        <header className="flex flex-col gap-1.5 px-4 py-3">
          <h4 className="wrap-anywhere font-semibold text-ds-text-base">{name}</h4>
          <div className="flex items-center gap-2">
            <div className="min-w-0 flex-1">
              <TaskStateFilter
                counts={countSubtaskStates(subtasks)}
                isRunning={isRunning && subtasks.some(({ status }) => status === 'running')}
                selectedState={filter}
                onStateChange={setFilter}
              />
            </div>
            {isExpanded && (
              <span className="text-ds-ink-subtle-default text-ds-text-meta tabular-nums">
                {ended.length}/{subtasks.length}
              </span>
            )}
            <ExpandButton
              isExpanded={isExpanded}
              onToggle={() => setIsExpanded(!isExpanded)}
              controls={listId}
            />
          </div>
        </header>
      )}
      <Fold id={listId} open={isExpanded}>
        <ol className="flex flex-col gap-1 px-2 pb-2">
          {subtasks
            .filter((subtask) => filter === 'all' || subtaskState(subtask) === filter)
            .map((subtask) => {
              // A subtask with no id is keyed by its content, so two such subtasks need different
              // texts to have distinct keys.
              const { id, content, agent } = subtask;
              return (
                <li key={id || content}>
                  <SubtaskRow
                    subtask={subtask}
                    isTaskRunning={isRunning}
                    onOpen={
                      agent &&
                      (() =>
                        getPageTabStore().setWorkforceViewRequest({
                          taskId,
                          agentId: agent.agent_id,
                        }))
                    }
                  />
                </li>
              );
            })}
        </ol>
      </Fold>
    </section>
  );
}

/** Remembered while the window is open. A request to show the card also expands it. */
function useTaskCardExpanded(taskId: string) {
  const [isExpanded, setIsExpanded] = useState(() => readTaskCardExpanded(taskId));
  useEffect(() => writeTaskCardExpanded(taskId, isExpanded), [taskId, isExpanded]);

  const requestId = usePageTabStore((state) => state.taskBoxFocusRequestId);
  const wantedTaskId = usePageTabStore((state) => state.taskBoxFocusTaskId);
  // Starts at the current id, so a request made before this card mounted doesn't expand it.
  const seenRequestId = useRef(requestId);
  useEffect(() => {
    // A request that names no task applies to whichever cards are mounted. One for another task
    // isn't marked as seen.
    if (requestId === seenRequestId.current || (wantedTaskId && wantedTaskId !== taskId)) return;
    // Once marked, the same request can't expand the card again if the effect reruns after the
    // user has collapsed it.
    seenRequestId.current = requestId;
    setIsExpanded(true);
  }, [requestId, wantedTaskId, taskId]);
  return [isExpanded, setIsExpanded] as const;
}
