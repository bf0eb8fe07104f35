import { Info } from 'lucide-react';
import { memo, type ReactNode, use, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import { findPlanMessage } from '#page/run-engine/chat/task/plan-confirmation.ts';
import { PreparingTasksIndicator } from '../cards/preparing-tasks-indicator.tsx';
import { UserQueryBubble } from '../cards/user-query-bubble.tsx';
import { ArrivingHistory } from '../list/arriving-history.ts';
import { isSameGroup, type QueryGroup } from '../list/query-groups.ts';
import { useThrottledTask } from '../list/use-throttled.ts';
import { planEdits } from '../planner/plan-edits.ts';
import { SubtaskPlanner } from '../planner/subtask-planner.tsx';
import { TaskListCard } from '../task-list/task-list-card.tsx';
import { AgentWorkLog } from '../work-log/agent-work-log.tsx';
import { canDrawAhead, drawAhead } from './draw-ahead.ts';
import { TurnMessage } from './turn-message.tsx';
import type { TurnView } from './turn-view.ts';
import '../messages.css';

interface Props extends TurnView {
  chatStore: ChatStore;
  chatId: string;
  taskId: string;
  queryGroup: QueryGroup;
}

/** One query and everything the agents did about it. */
export const QueryGroupTurn = memo(
  function QueryGroupTurn({ chatStore, chatId, taskId, queryGroup, ...view }: Props) {
    const { t } = useTranslation();
    const { queryId, userMessage, otherMessages } = queryGroup;
    const planner = (
      <SubtaskPlanner chatStore={chatStore} taskId={taskId} userPrompt={userMessage?.content} />
    );
    return (
      <TurnFrame taskId={taskId} queryGroup={queryGroup} hasTaskCard={view.hasTaskCard}>
        {userMessage && (
          <UserQueryBubble
            id={queryId}
            content={userMessage.content}
            attaches={userMessage.attaches}
          />
        )}
        {view.area === 'tasks' && <ConfirmedPlan {...{ chatStore, chatId, taskId }} />}
        {view.area === 'planner' && planner}
        {view.isPreparing && view.hasWorkLog && <PreparingTasksIndicator />}
        {view.hasWorkLog && <AgentWorkLog chatStore={chatStore} taskId={taskId} />}
        {otherMessages.map((message) => (
          <TurnMessage
            key={message.id}
            chatStore={chatStore}
            taskId={taskId}
            message={message}
            isTyped={message.id === view.typedMessageId}
            hasThinkingNotes={view.hasThinkingNotes}
            scanStatus={view.scanStatus}
            isFileListTruncated={view.isFileListTruncated}
          />
        ))}
        {view.isAnswerMissing && (
          <p className="flex items-center gap-2 rounded-card bg-ds-neutral-default-default px-4 py-3 text-ds-ink-muted-default text-ds-text-base">
            <IconGlyph icon={Info} />
            {t('chat.run-no-final-response')}
          </p>
        )}
        {view.hasPlannerAtEnd && planner}
      </TurnFrame>
    );
  },
  ({ queryGroup, ...last }, { queryGroup: nextGroup, ...next }) =>
    isSameGroup(queryGroup, nextGroup) &&
    Object.entries(next).every(([name, value]) =>
      Object.is(value, last[name as keyof typeof last]),
    ),
);

type FrameProps = Pick<Props, 'taskId' | 'queryGroup' | 'hasTaskCard'> & {
  children: ReactNode;
};

/**
 * Far from the visible area, a turn is plain text that the browser doesn't lay out: it can be
 * searched and read aloud, and costs next to nothing.
 */
function TurnFrame({ taskId, queryGroup, hasTaskCard, children }: FrameProps) {
  const frame = useRef<HTMLElement>(null);
  const history = use(ArrivingHistory).current;
  const [isNear, setIsNear] = useState(() => !history || history.has(taskId) || !canDrawAhead());
  const [isEntering] = useState(!history);
  const [height] = useState(() => estimateHeight(queryGroup));
  useEffect(() => {
    if (!isNear && frame.current) return drawAhead(frame.current, () => setIsNear(true));
  }, [isNear]);
  return (
    <article
      ref={frame}
      data-query-id={queryGroup.queryId}
      data-task-card={hasTaskCard ? '' : undefined}
      className={`flex flex-col gap-3 px-4 py-3 [content-visibility:auto] ${isEntering ? 'chat-enter' : ''}`}
      style={{ containIntrinsicBlockSize: `auto ${height}px` }}
    >
      {isNear ? children : <Outline queryGroup={queryGroup} />}
    </article>
  );
}

function Outline({ queryGroup: { userMessage, otherMessages } }: { queryGroup: QueryGroup }) {
  return (
    <>
      {userMessage && <p data-user-query-anchor="">{userMessage.content}</p>}
      {otherMessages.map(({ id, step, content }) => step !== 'ask' && <p key={id}>{content}</p>)}
    </>
  );
}

/** Accurate enough for the scroll bar until the turn has been visible. */
function estimateHeight({ otherMessages }: QueryGroup): number {
  const lines = otherMessages.reduce(
    (sum, { content }) => sum + content.length / 75 + content.split('\n').length / 2,
    0,
  );
  return Math.round(160 + lines * 22);
}

interface PlanProps {
  chatStore: ChatStore;
  chatId: string;
  taskId: string;
}

function ConfirmedPlan({ chatStore, chatId, taskId }: PlanProps) {
  const task = useThrottledTask(chatStore, taskId);
  if (!task) return null;
  const { taskInfo, taskRunning, progressValue, summaryTask, status } = task;
  const edits = planEdits(chatStore, taskId);
  return (
    <TaskListCard
      {...{ chatStore, chatId, taskId }}
      {...{ taskInfo, taskRunning, progressValue, summaryTask }}
      taskType={findPlanMessage(task)?.taskType ?? 1}
      isRunning={status === 'running'}
      onAddTask={edits.add}
      onUpdateTask={edits.update}
      onSaveTask={() => void chatStore.getState().savePlan(taskId)}
      onDeleteTask={edits.remove}
    />
  );
}
