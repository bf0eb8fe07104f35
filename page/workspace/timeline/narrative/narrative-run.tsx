/*
 * Draws one run from the user's question down to its answer and files. The run is read into a
 * narrative, and whether that has entries decides between the work log and the indicator for a run
 * that is still preparing. Files appear only once the run has ended, inside the answer's footer or
 * by themselves if there is no answer. The clock is passed to the work log as its title, and ticks
 * without rendering the rest.
 */
import { memo, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { getTaskElapsedMs, shownAnswer } from '#page/run-engine/chat/index.ts';
import { AssistantMessageCard } from '../../chat/messages/cards/assistant-message-card.tsx';
import { PreparingTasksIndicator } from '../../chat/messages/cards/preparing-tasks-indicator.tsx';
import { useNow } from '../../chat/messages/cards/use-now.ts';
import { UserQueryBubble } from '../../chat/messages/cards/user-query-bubble.tsx';
import { RunFilesGroup } from '../../chat/messages/run-files/run-files-group.tsx';
import { ElapsedText } from '../../chat/messages/work-log/work-log-frame.tsx';
import { isActiveRunStatus, isTerminalRunStatus, readNarrative } from '../../run-reader/index.ts';
import type { NarrativeRunProps } from '../run-view.ts';
import { RunWorkingIndicator } from '../run-working-indicator.tsx';
import { RunWorkLog } from './run-work-log.tsx';

/** A run as a conversation: the question, what the agents did, the answer and its files. */
export const NarrativeRun = memo(function NarrativeRun(props: NarrativeRunProps) {
  const { run, isPaused, isWorkforce, openPlan, artifacts, deletedCount } = props;
  const { i18n } = useTranslation();
  const { runId, projectId, status, userQuery, finalAssistantResponse: answer } = run;
  // Only the id goes into the memo below, so a new openPlan object for the same event doesn't
  // cause the narrative to be read again.
  const openPlanId = openPlan?.eventId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the items have texts of the language.
  const narrative = useMemo(
    () => readNarrative(run, isWorkforce, openPlanId),
    [run, isWorkforce, openPlanId, i18n.language],
  );
  const hasProgress = narrative.entries.length > 0;
  // A missing file path becomes an empty string, and the memo keeps the same array until the query
  // changes.
  const attaches = useMemo(
    () => userQuery?.attachments?.map((file) => ({ ...file, filePath: file.filePath ?? '' })),
    [userQuery],
  );
  const isLive = isActiveRunStatus(status);
  // Files may be known from the run's own nodes or from the artifacts passed in, and deletions
  // count as well. A deleted count of zero or undefined adds nothing.
  const hasFiles = run.artifacts.length > 0 || Boolean(artifacts?.length || deletedCount);
  // Memoized as an element, so the answer card gets the same footer while the text around it
  // changes.
  const files = useMemo(
    () =>
      isTerminalRunStatus(status) && hasFiles ? (
        <RunFilesGroup
          runId={runId}
          projectId={projectId}
          artifactNodes={run.artifacts}
          projectedArtifacts={artifacts}
          deletedCount={deletedCount}
        />
      ) : null,
    [status, hasFiles, runId, projectId, run.artifacts, artifacts, deletedCount],
  );
  // Ends up as the reason's text or a falsy value. Any answer, even a partial one, takes the place
  // of the reason.
  const failure = status === 'failed' && !answer && run.runStatus?.reason;
  return (
    <>
      {userQuery && (
        <UserQueryBubble id={userQuery.id} content={userQuery.content} attaches={attaches} />
      )}
      {isLive && !hasProgress && <PreparingTasksIndicator />}
      {hasProgress && (
        <RunWorkLog
          narrative={narrative}
          isLive={isLive}
          isPaused={isPaused}
          title={<RunClock {...props} />}
          openPlan={openPlan?.content}
        />
      )}
      {answer ? (
        <AssistantMessageCard
          id={answer.id}
          content={shownAnswer(answer.content)}
          typewriter={isLive}
          isWhole={!isLive || answer.status !== 'streaming'}
          deferredFooter={files}
        />
      ) : (
        files
      )}
      {failure && (
        <p role="alert" dir="auto" className="wrap-anywhere text-ds-error-text text-ds-text-base">
          {failure}
        </p>
      )}
      {status === 'running' && !isPaused && hasProgress && <RunWorkingIndicator />}
    </>
  );
});

/** A component of its own, so that each second only re-renders the text. */
function RunClock({ run: { status }, isPaused, elapsed, taskTime }: NarrativeRunProps) {
  const isLive = isActiveRunStatus(status);
  const now = useNow(isLive && !isPaused);
  // A live or unknown run reads as running, and others keep their own status. A pause overrides
  // this only while the run is live, so a failed run with isPaused still set shows as failed.
  const outcome = isLive || status === 'unknown' ? 'running' : status;
  return (
    <ElapsedText
      milliseconds={getTaskElapsedMs({ elapsed, taskTime }, now)}
      state={isLive && isPaused ? 'paused' : outcome}
    />
  );
}
