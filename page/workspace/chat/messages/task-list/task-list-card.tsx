import { Plus } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getHost } from '#page/foundation/host.tsx';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Progress } from '#page/kit/components/progress.tsx';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import { splitSummary } from '#page/run-engine/chat/task/task.ts';
import type { Subtask, TaskAgent } from '#page/run-engine/chat/task/task-types.ts';
import { getProjectStore } from '#page/run-engine/projects/project-store.ts';
import { ExpandButton } from '../cards/expand-button.tsx';
import { Fold } from '../cards/fold.tsx';
import {
  getTaskCardExpandedKey,
  readTaskCardExpanded,
  writeTaskCardExpanded,
} from './card-expanded.ts';
import { SubtaskRow } from './subtask-row.tsx';
import { countSubtaskStates, subtaskState, type TaskFilterState } from './subtask-states.ts';
import { TaskItemEditor } from './task-item-editor.tsx';
import { TaskStateFilter } from './task-state-filter.tsx';

interface Props {
  chatId?: string;
  chatStore: ChatStore;
  taskId: string;
  taskInfo: Subtask[];
  /** 1: a plan that can be edited; 2: subtasks in progress. */
  taskType: number;
  taskRunning: Subtask[];
  /** 0 to 100. */
  progressValue: number;
  summaryTask: string;
  isRunning?: boolean;
  clickable?: boolean;
  onAddTask(): void;
  onUpdateTask(index: number, content: string): void;
  onSaveTask(): void;
  onDeleteTask(index: number): void;
}

/** The subtasks of a confirmed plan and their progress. */
export function TaskListCard({
  chatId,
  chatStore,
  taskId,
  taskInfo,
  taskType,
  taskRunning,
  progressValue,
  summaryTask,
  isRunning = false,
  clickable = true,
  onAddTask,
  onUpdateTask,
  onSaveTask,
  onDeleteTask,
}: Props) {
  const { t } = useTranslation();
  const listId = useId();
  const [isExpanded, setIsExpanded] = useTaskCardExpanded(chatId, taskId);
  const [filter, setFilter] = useState<TaskFilterState>('all');
  const isPlan = taskType === 1;
  const name = splitSummary(summaryTask).name.replaceAll('"', '');
  const counts = countSubtaskStates(
    isPlan
      ? taskInfo.filter(({ content }) => content).map((one) => ({ ...one, reAssignTo: undefined }))
      : taskRunning,
  );
  const ended = taskRunning.filter(({ status }) => status === 'completed' || status === 'failed');

  function showAgent(agent: TaskAgent) {
    const { activeProjectId, setActiveChatStore } = getProjectStore();
    if (chatId && activeProjectId) setActiveChatStore(activeProjectId, chatId);
    const { setActiveTaskId, updateTask } = chatStore.getState();
    updateTask(taskId, { activeWorkspace: 'workflow', activeAgent: agent.agent_id });
    setActiveTaskId(taskId);
    // Web views cover the page.
    void getHost().desktopApi?.hideAllWebview();
  }

  return (
    <section className="overflow-hidden rounded-card border border-ds-hairline-subtle-default bg-ds-neutral-subtle-default">
      <Progress value={progressValue} aria-label={name || t('chat.plan')} className="h-0.5" />
      {summaryTask && (
        <header className="flex flex-col gap-1.5 px-4 py-3">
          <h4 className="wrap-anywhere font-semibold text-ds-text-base">{name}</h4>
          <div className="flex items-center gap-2">
            <div className="min-w-0 flex-1">
              <TaskStateFilter
                counts={counts}
                forceVisible
                isRunning={isRunning}
                clickable={clickable}
                selectedState={filter}
                onStateChange={isPlan ? undefined : setFilter}
              />
            </div>
            {isPlan ? (
              <IconButton label={t('layout.add-new-task')} onClick={onAddTask}>
                <Plus />
              </IconButton>
            ) : (
              <>
                {isExpanded && (
                  <span className="text-ds-ink-subtle-default text-ds-text-meta tabular-nums">
                    {ended.length}/{taskRunning.length}
                  </span>
                )}
                <ExpandButton
                  isExpanded={isExpanded}
                  onToggle={() => setIsExpanded(!isExpanded)}
                  controls={listId}
                />
              </>
            )}
          </div>
        </header>
      )}
      {isPlan ? (
        <ol className="px-2 pb-2">
          {taskInfo.map((item, index) => (
            <TaskItemEditor
              key={item.id || `item-${index}`}
              taskInfo={item}
              taskIndex={index}
              onUpdate={(content) => onUpdateTask(index, content)}
              onSave={onSaveTask}
              onDelete={() => onDeleteTask(index)}
            />
          ))}
        </ol>
      ) : (
        <Fold id={listId} open={isExpanded}>
          <ol className="flex flex-col gap-1 px-2 pb-2">
            {taskRunning
              .filter((subtask) => filter === 'all' || subtaskState(subtask) === filter)
              .map((subtask) => {
                const { id, content, agent } = subtask;
                return (
                  <li key={id || content}>
                    <SubtaskRow
                      subtask={subtask}
                      isTaskRunning={isRunning}
                      onOpen={agent && (() => showAgent(agent))}
                    />
                  </li>
                );
              })}
          </ol>
        </Fold>
      )}
    </section>
  );
}

/** Remembered while the window is open. A request to show the card also expands it. */
function useTaskCardExpanded(chatId: string | undefined, taskId: string) {
  const key = getTaskCardExpandedKey(chatId, taskId);
  const [isExpanded, setIsExpanded] = useState(() => readTaskCardExpanded(key));
  useEffect(() => writeTaskCardExpanded(key, isExpanded), [key, isExpanded]);

  const requestId = usePageTabStore((state) => state.taskBoxFocusRequestId);
  const wantedTaskId = usePageTabStore((state) => state.taskBoxFocusTaskId);
  const seenRequestId = useRef(requestId);
  useEffect(() => {
    if (requestId === seenRequestId.current || (wantedTaskId && wantedTaskId !== taskId)) return;
    seenRequestId.current = requestId;
    setIsExpanded(true);
  }, [requestId, wantedTaskId, taskId]);
  return [isExpanded, setIsExpanded] as const;
}
