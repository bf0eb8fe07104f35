import { memo } from 'react';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import { QueryGroupTurn } from '../turn/query-group-turn.tsx';
import { viewTurn } from '../turn/turn-view.ts';
import { queryGroupsOf } from './query-groups.ts';
import { useThrottledTask } from './use-throttled.ts';

interface Props {
  chatId: string;
  chatStore: ChatStore;
  taskId: string;
}

/** All queries of one task. */
export const ProjectSection = memo(function ProjectSection({ chatId, chatStore, taskId }: Props) {
  const task = useThrottledTask(chatStore, taskId);
  if (!task) return null;
  const groups = queryGroupsOf(task.messages);
  return (
    <section data-task-id={taskId}>
      {groups.map((group) => (
        <QueryGroupTurn
          key={group.queryId}
          chatId={chatId}
          chatStore={chatStore}
          taskId={taskId}
          queryGroup={group}
          {...viewTurn(task, groups, group)}
        />
      ))}
    </section>
  );
});
