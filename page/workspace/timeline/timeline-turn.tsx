/*
 * Draws one run as a turn of the conversation: the query and the answer go to the frame, and the
 * run's details go inside it as a narrative or a detailed trajectory, depending on the level. The
 * section adds the task and its chat store; it may be missing, and the values taken from the task
 * then fall back to defaults. An open plan is looked up here and handed to whichever view is
 * drawn.
 */
import { memo, useMemo } from 'react';
import { shownAnswer, type TaskFileEntry } from '#page/run-engine/chat/index.ts';
import { resolveSessionMode } from '#page/run-engine/control/index.ts';
import type { Section } from '../chat/messages/list/use-sections.ts';
import { SubtaskPlanner } from '../chat/messages/planner/subtask-planner.tsx';
import { TurnFrame } from '../chat/messages/turn/turn-frame.tsx';
import { findOpenPlan, type TimelineRun } from '../run-reader/index.ts';
import { NarrativeRun } from './narrative/narrative-run.tsx';
import { RunSection } from './open-question.tsx';
import { TrajectoryRun } from './trajectory/trajectory-run.tsx';

interface Props {
  run: TimelineRun;
  /** What the chat knows of the run. */
  section: Section | undefined;
  /** It is the task that the composer belongs to. */
  isActive: boolean;
  level: 'narrative' | 'trajectory';
  artifacts: readonly TaskFileEntry[] | undefined;
}

export const TimelineTurn = memo(function TimelineTurn(props: Props) {
  const { run, section, isActive, level, artifacts } = props;
  const { runId, userQuery, finalAssistantResponse: answer } = run;
  const task = section?.task;
  const chatStore = section?.chatStore;
  const isPaused = task?.status === 'pause';
  const isWorkforce = resolveSessionMode(task, null) === 'workforce';
  // A plan is looked for only in the active workforce task; elsewhere the id stays undefined and
  // the views get no planner.
  const planId = isActive && isWorkforce ? findOpenPlan(run, task) : undefined;
  const userPrompt = userQuery?.content;
  // Memoized because a fresh object would make the memoized TrajectoryRun render again even when
  // its other props are the same.
  const openPlan = useMemo(() => {
    if (!planId || !chatStore) return undefined;
    const planner = { chatStore, taskId: runId, userPrompt };
    // The trajectory compares this eventId with the event of each node row, and puts the planner
    // in the place of the row that matches.
    return { eventId: planId, content: <SubtaskPlanner {...planner} /> };
  }, [planId, chatStore, runId, userPrompt]);
  return (
    <RunSection value={section}>
      <section data-task-id={runId}>
        <TurnFrame
          taskId={runId}
          queryId={runId}
          query={userPrompt}
          answers={answer ? [{ id: answer.id, content: shownAnswer(answer.content) }] : []}
        >
          {level === 'trajectory' ? (
            <TrajectoryRun run={run} isPaused={isPaused} openPlan={openPlan} />
          ) : (
            <NarrativeRun
              run={run}
              isPaused={isPaused}
              openPlan={openPlan}
              isWorkforce={isWorkforce}
              artifacts={artifacts}
              deletedCount={task?.artifactManifestDeletedCount}
              elapsed={task?.elapsed ?? 0}
              taskTime={task?.status === 'running' ? task.taskTime : 0}
            />
          )}
        </TurnFrame>
      </section>
    </RunSection>
  );
});
