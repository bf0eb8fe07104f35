/*
 * Lays out one turn: the user's query, the task card or planner, the work log and then the agents'
 * messages. `view` decides which optional parts appear, and `queryGroup` supplies the messages.
 * All of it goes to TurnFrame as children, together with the query and answers as plain text,
 * which the frame shows instead while the turn is far from the visible area.
 */
import { Info } from 'lucide-react';
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { shallow } from 'zustand/shallow';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { ChatStore } from '#page/run-engine/chat/index.ts';
import { PreparingTasksIndicator } from '../cards/preparing-tasks-indicator.tsx';
import { UserQueryBubble } from '../cards/user-query-bubble.tsx';
import { isSameGroup, type QueryGroup } from '../list/query-groups.ts';
import { SubtaskPlanner } from '../planner/subtask-planner.tsx';
import { TaskListCard } from '../task-list/task-list-card.tsx';
import { AgentWorkLog } from '../work-log/agent-work-log.tsx';
import { AnswerWasDrafted } from '../work-log/use-read-fold.ts';
import { TurnFrame } from './turn-frame.tsx';
import { TurnMessage } from './turn-message.tsx';
import type { TurnView } from './turn-view.ts';

/**
 * The memo compares `queryGroup` with isSameGroup and the other props shallowly. A view field that
 * gets a new array or object on each render therefore defeats it.
 */
interface Props extends TurnView {
  chatStore: ChatStore;
  taskId: string;
  queryGroup: QueryGroup;
}

/** One query and everything the agents did about it. */
export const QueryGroupTurn = memo(
  function QueryGroupTurn({ chatStore, taskId, queryGroup, ...view }: Props) {
    const { t } = useTranslation();
    const { queryId, userMessage, otherMessages } = queryGroup;
    // Stays true once a draft has been seen, so the work log still knows of it after `view.draft`
    // is gone.
    const [wasDrafted, setWasDrafted] = useState(false);
    // Setting state while rendering makes React render again at once, before the children do. The
    // `wasDrafted` check prevents an endless loop.
    if (view.draft && !wasDrafted) setWasDrafted(true);
    // Built once for two possible places: above the work log if the area is 'planner', or below
    // the messages if `hasPlannerAtEnd` is set.
    const planner = (
      <SubtaskPlanner chatStore={chatStore} taskId={taskId} userPrompt={userMessage?.content} />
    );
    // Questions are left out of the plain-text answers because TurnMessage renders nothing for
    // them either. A draft goes after the other messages and is recognized by identity.
    return (
      <TurnFrame
        taskId={taskId}
        queryId={queryId}
        hasTaskCard={view.hasTaskCard}
        query={userMessage?.content}
        answers={otherMessages.filter(({ step }) => step !== 'ask')}
      >
        {userMessage && (
          <UserQueryBubble
            id={queryId}
            content={userMessage.content}
            attaches={userMessage.attaches}
          />
        )}
        {view.area === 'tasks' && <TaskListCard chatStore={chatStore} taskId={taskId} />}
        {view.area === 'planner' && planner}
        {view.isPreparing && view.hasWorkLog && <PreparingTasksIndicator />}
        {view.hasWorkLog && (
          <AnswerWasDrafted value={wasDrafted}>
            <AgentWorkLog chatStore={chatStore} taskId={taskId} />
          </AnswerWasDrafted>
        )}
        {(view.draft ? [...otherMessages, view.draft] : otherMessages).map((message) => (
          <TurnMessage
            key={message.id}
            chatStore={chatStore}
            taskId={taskId}
            message={message}
            isTyped={message.id === view.typedMessageId}
            isDraft={message === view.draft}
            thinkingNotes={view.thinkingNotes}
            deletedFileCount={view.deletedFileCount}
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
    isSameGroup(queryGroup, nextGroup) && shallow(last, next),
);
