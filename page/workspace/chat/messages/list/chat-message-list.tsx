import { type RefObject, useRef } from 'react';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { ArrivingHistory, useArrivingHistory } from './arriving-history.ts';
import { ProjectSection } from './project-section.tsx';
import { queryGroupsOf } from './query-groups.ts';
import { useListScrolling } from './use-list-scrolling.ts';
import { useSections } from './use-sections.ts';

interface Props {
  scrollContainerRef: RefObject<HTMLElement | null>;
  /** The height that the composer covers at the bottom of the scroll area. */
  scrollBottomInsetPx: number;
}

/** The whole history of the active session. */
export function ChatMessageList({ scrollContainerRef, scrollBottomInsetPx }: Props) {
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
    lastTaskId: sections.at(-1)?.taskId,
    inset: scrollBottomInsetPx,
    lastAskedAt: sections.at(-1)?.task.createdAt ?? 0,
  });

  const history = useArrivingHistory(sections.map(({ taskId }) => taskId));

  return (
    <div
      ref={column}
      className="mx-auto w-full max-w-[600px]"
      style={{ paddingBottom: scrollBottomInsetPx }}
    >
      <ArrivingHistory value={history}>
        {sections.map(({ chatStore, taskId }) => (
          <ProjectSection key={taskId} {...{ chatStore, taskId }} />
        ))}
      </ArrivingHistory>
    </div>
  );
}
