import { type RefObject, useMemo, useRef } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { useProjectStore } from '#page/run-engine/projects/project-store.ts';
import { ArrivingHistory, useArrivingHistory } from './arriving-history.ts';
import { ProjectSection } from './project-section.tsx';
import { queryGroupsOf } from './query-groups.ts';
import { useListScrolling } from './use-list-scrolling.ts';
import { useThrottledTasks } from './use-throttled.ts';

interface Props {
  className?: string;
  scrollContainerRef: RefObject<HTMLElement | null>;
  /** The height that the composer covers at the bottom of the scroll area. */
  scrollBottomInsetPx: number;
}

/** The whole history of the active session. */
export function ChatMessageList({ className, scrollContainerRef, scrollBottomInsetPx }: Props) {
  const projectId = useProjectStore((state) => state.activeProjectId);
  const column = useRef<HTMLDivElement>(null);
  const sections = useSections(projectId);

  const queries = sections.flatMap(({ task }) =>
    queryGroupsOf(task.messages).filter(({ userMessage }) => userMessage),
  );
  useListScrolling({
    container: scrollContainerRef,
    column,
    projectId,
    queryCount: queries.length,
    lastQueryId: queries.at(-1)?.queryId,
  });

  const history = useArrivingHistory(sections.map(({ taskId }) => taskId));

  return (
    <div
      ref={column}
      className={joinClassNames('mx-auto w-full max-w-[600px]', className)}
      style={{ paddingBottom: scrollBottomInsetPx }}
    >
      <ArrivingHistory value={history}>
        {sections.map(({ chatId, chatStore, taskId }) => (
          <ProjectSection key={`${chatId}/${taskId}`} {...{ chatId, chatStore, taskId }} />
        ))}
      </ArrivingHistory>
    </div>
  );
}

interface Section {
  chatId: string;
  chatStore: ChatStore;
  taskId: string;
  task: ChatTask;
}

/** The tasks in which the user asked for something, oldest first. */
function useSections(projectId: string | null): Section[] {
  const project = useProjectStore(({ projects }) => projects[projectId ?? '']?.chatStores);
  const getAllChatStores = useProjectStore((state) => state.getAllChatStores);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list of chats is made of the project's.
  const chats = useMemo(
    () => (projectId ? getAllChatStores(projectId) : []),
    [projectId, project, getAllChatStores],
  );
  const tasksOfChats = useThrottledTasks(
    useMemo(() => chats.map(({ chatStore }) => chatStore), [chats]),
  );
  return useMemo(() => {
    const sections = new Map<string, Section>();
    chats.forEach(({ chatId, chatStore }, index) => {
      for (const [taskId, task] of Object.entries(tasksOfChats[index] ?? {})) {
        const isAsked = task.messages.some(({ role, content }) => role === 'user' && content);
        if (isAsked && !sections.has(taskId)) {
          sections.set(taskId, { chatId, chatStore, taskId, task });
        }
      }
    });
    return [...sections.values()];
  }, [chats, tasksOfChats]);
}
