import { Fragment, type RefObject, useRef } from 'react';
import { findPlan } from '#page/run-engine/chat/index.ts';
import { useProjectStore } from '#page/run-engine/projects/index.ts';
import { ArrivingHistory, useArrivingHistory } from './arriving-history.ts';
import { OlderTasks } from './older-tasks.tsx';
import { ProjectSection } from './project-section.tsx';
import { queryGroupsOf } from './query-groups.ts';
import { useKeptPlace } from './use-kept-place.ts';
import { useListScrolling } from './use-list-scrolling.ts';
import { useOlderTasks } from './use-older-tasks.ts';
import { useSections } from './use-sections.ts';

interface Props {
  scrollContainerRef: RefObject<HTMLElement | null>;
  /** The height that the composer covers at the bottom of the scroll area. */
  scrollBottomInsetPx: number;
}

/** The history of the active session, of which older tasks load as the user scrolls to them. */
export function ChatMessageList({ scrollContainerRef, scrollBottomInsetPx }: Props) {
  const projectId = useProjectStore((state) => state.activeProjectId);
  const column = useRef<HTMLDivElement>(null);
  const sections = useSections(projectId);
  const { olderTasks, gaps, loadGap } = useOlderTasks(projectId, sections);

  const queries = sections.flatMap(({ task }) =>
    queryGroupsOf(task.messages).filter(({ userMessage }) => userMessage),
  );
  const lastTask = sections.at(-1)?.task;
  useListScrolling({
    container: scrollContainerRef,
    column,
    projectId,
    queryCount: queries.length,
    lastQueryId: queries.at(-1)?.queryId,
    lastTaskId: sections.at(-1)?.taskId,
    inset: scrollBottomInsetPx,
    lastAskedAt: lastTask?.createdAt ?? 0,
    isPlanStarted: lastTask && findPlan(lastTask)?.isConfirm,
    olderTasks,
  });
  useKeptPlace({ container: scrollContainerRef, column, projectId, sections });

  const history = useArrivingHistory(sections.map(({ taskId }) => taskId));

  return (
    <div ref={column} className="mx-auto w-full max-w-[600px]">
      <ArrivingHistory value={history}>
        {sections.map(({ chatStore, taskId }, index) => (
          <Fragment key={taskId}>
            {gaps[index] && <OlderTasks tasks={gaps[index]} onNear={loadGap} />}
            <ProjectSection chatStore={chatStore} taskId={taskId} />
          </Fragment>
        ))}
      </ArrivingHistory>
      {/* As padding, the browser would lose the place whenever this changes together with the chat's width. */}
      <div style={{ height: scrollBottomInsetPx }} />
    </div>
  );
}
