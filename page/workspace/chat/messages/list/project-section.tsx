/*
 * Draws one task of the chat as a section holding one turn for each of its query groups. The task
 * is read from the chat store through a throttle, its messages are cut into groups, and every turn
 * gets the whole list of groups to work out its view, with a fallback text of its own.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { Contained } from '#page/kit/components/contained.tsx';
import type { ChatStore } from '#page/run-engine/chat/index.ts';
import { QueryGroupTurn } from '../turn/query-group-turn.tsx';
import { viewTurn } from '../turn/turn-view.ts';
import { queryGroupsOf } from './query-groups.ts';
import { useThrottledTask } from './use-throttled.ts';

interface Props {
  chatStore: ChatStore;
  taskId: string;
}

/** All queries of one task. */
export const ProjectSection = memo(function ProjectSection({ chatStore, taskId }: Props) {
  const { t } = useTranslation();
  const task = useThrottledTask(chatStore, taskId);
  if (!task) return null;
  // The groups are cached by the message array, so a redraw with the same array gets the same
  // group objects.
  const groups = queryGroupsOf(task.messages);
  const unreadable = (
    <p className="my-4 text-ds-ink-muted-default">{t('chat.timeline-unsupported-event')}</p>
  );
  return (
    <section data-task-id={taskId}>
      {groups.map((group) => (
        <Contained key={group.queryId} fallback={unreadable} of={task}>
          <QueryGroupTurn
            chatStore={chatStore}
            taskId={taskId}
            queryGroup={group}
            {...viewTurn(task, groups, group)}
          />
        </Contained>
      ))}
    </section>
  );
});
