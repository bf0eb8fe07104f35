/*
 * Draws a session as a column of runs built from its event snapshot. One TimelineReader turns the
 * snapshot's nodes and runs into the full list, a node window keeps the newest of them, and a
 * button widens that window. The chat's sections are matched to runs by task id and add what the
 * chat knows of them. The scrolling hooks share the scroll area, the column and the bottom inset.
 * Two orders matter: queries are counted before the window cuts older runs off, and the scroll
 * position is measured before the window grows.
 */
import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { usePageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { useActiveChat } from '#page/run-engine/projects/index.ts';
import { useSettledMark } from '../arriving.ts';
import { ArrivingHistory, useArrivingHistory } from '../chat/messages/list/arriving-history.ts';
import { scrollChat } from '../chat/messages/list/scroll-aim.ts';
import { useListScrolling } from '../chat/messages/list/use-list-scrolling.ts';
import { useSections } from '../chat/messages/list/use-sections.ts';
import { limitTimelineNodes, TIMELINE_NODE_WINDOW, TimelineReader } from '../run-reader/index.ts';
import { useAllRuns, useEventSnapshot, useProjectEvents } from './project-events.tsx';
import { TimelineState } from './timeline-state.tsx';
import { TimelineTurn } from './timeline-turn.tsx';
import { useStickToEnd } from './use-stick-to-end.ts';

interface Props {
  projectId: string;
  scrollContainerRef: RefObject<HTMLElement | null>;
  /** The height that the composer covers at the bottom of the scroll area. */
  scrollBottomInsetPx: number;
}

/** A session as recorded in its journals, in place of the chat's own messages. */
export default function ChatTimeline(props: Props) {
  const { projectId, scrollContainerRef: container, scrollBottomInsetPx: inset } = props;
  const { t } = useTranslation();
  const { hydration } = useProjectEvents();
  // Asks for the older runs too, in an effect that runs again whenever the hydration state is a
  // new object.
  useAllRuns();
  const level = usePageTabStore((state) => state.chatTimelineDetailLevel);
  const column = useSettledMark<HTMLDivElement>();
  const { chat, view } = useEventSnapshot(projectId);
  const sections = useSections(projectId);
  const activeTaskId = useActiveChat((state) => state?.activeTaskId);
  const active = sections.find(({ taskId }) => taskId === activeTaskId);
  // Held in state so that one reader serves each rebuild of the runs; the function form avoids
  // constructing another at every render.
  const [reader] = useState(() => new TimelineReader());
  const allRuns = useMemo(
    () => reader.buildTimelineRuns(chat.nodes, view.runs, active && { projectId, ...active }),
    [reader, projectId, active, chat.nodes, view.runs],
  );
  const { maxNodes, showOlder } = useNodeWindow(container);
  const { runs, hasHidden } = useMemo(
    () => limitTimelineNodes(allRuns, maxNodes),
    [allRuns, maxNodes],
  );

  // Taken from all runs, not only the shown ones. Otherwise a wider window would raise the count,
  // and old queries coming into view would look like new ones to the scrolling hook.
  const queries = allRuns.filter(({ userQuery }) => userQuery);
  const lastQueryId = queries.at(-1)?.runId;
  const onScroll = useStickToEnd({ container, column, inset });
  const queryCount = queries.length;
  const query = { queryCount, lastQueryId, lastTaskId: lastQueryId };
  useListScrolling({ container, column, projectId, inset, onScroll, ...query });
  const history = useArrivingHistory(runs.map(({ runId }) => runId));

  return (
    <div className={joinClassNames('mx-auto w-full', level === 'narrative' && 'max-w-[600px]')}>
      {hasHidden && (
        <div className="flex justify-center py-2 [overflow-anchor:none]">
          <Button variant="secondary" size="xs" onClick={showOlder}>
            {t('chat.timeline-show-older')}
          </Button>
        </div>
      )}
      {hydration.eventsTruncated && (
        <p role="status" className="px-4 text-center text-ds-ink-subtle-default text-ds-text-meta">
          {t('chat.timeline-history-window')}
        </p>
      )}
      <TimelineState hydration={hydration} hasRuns={runs.length > 0} />
      {/* Its first child means that the history has arrived. */}
      <div ref={column}>
        <ArrivingHistory value={history}>
          {runs.map((run) => (
            <TimelineTurn
              key={run.runId}
              run={run}
              level={level}
              section={sections.find(({ taskId }) => taskId === run.runId)}
              isActive={run.runId === activeTaskId}
              artifacts={view.artifactsByRun.get(run.runId)}
            />
          ))}
        </ArrivingHistory>
      </div>
      {/* Not padding: see `ChatMessageList`. */}
      <div style={{ height: inset }} />
    </div>
  );
}

/** Whatever the user sees stays in its place when older messages appear above it. */
function useNodeWindow(container: Props['scrollContainerRef']) {
  const [maxNodes, setMaxNodes] = useState(TIMELINE_NODE_WINDOW);
  // Set only between a click on the button and the layout effect that follows it; undefined means
  // that there is no position to restore.
  const distanceToEnd = useRef<number>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the window's growth moves everything.
  useLayoutEffect(() => {
    // Runs before the browser paints, so the older runs and the corrected position appear
    // together. With a height of 2000 and a scroll top of 300, the stored distance is 1700; if the
    // height grows to 2600, the new target is 900. Clearing the distance ends the restoration.
    const area = container.current;
    if (!area || distanceToEnd.current === undefined) return;
    scrollChat(area, area.scrollHeight - distanceToEnd.current);
    distanceToEnd.current = undefined;
  }, [maxNodes, container]);
  function showOlder() {
    // Measures from the end because older runs are added at the top, which leaves the distance to
    // the end as it was. It must be read before the state changes, while the old layout still
    // stands.
    const { scrollHeight = 0, scrollTop = 0 } = container.current ?? {};
    distanceToEnd.current = scrollHeight - scrollTop;
    setMaxNodes(maxNodes + TIMELINE_NODE_WINDOW);
  }
  return { maxNodes, showOlder };
}
