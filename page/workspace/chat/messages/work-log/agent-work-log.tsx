/*
 * Draws the collapsible log of a task's agents, under a title with the elapsed time. The outer
 * component follows the task and passes on a new object just when a part that matters to the log
 * has changed; the inner one turns it into blocks and draws a row for each. Whether the whole log
 * is expanded is kept here and follows the task's status, while the open state of single blocks
 * comes from a hook.
 */
import { memo, use, useDeferredValue, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useShallow } from 'zustand/react/shallow';
import { type ChatStore, type ChatTask, getTaskElapsedMs } from '#page/run-engine/chat/index.ts';
import {
  buildAgentWorkLog,
  getSingleAgentActiveLine,
  getTaskRunOutcome,
  isAnsweringOver,
  workLogParts,
} from '../../../run-reader/index.ts';
import { withoutQuestionInComposer } from '../../composer/bottom-box-state.ts';
import { useNow } from '../cards/use-now.ts';
import { useThrottledTask } from '../list/use-throttled.ts';
import { AgentBlockRow, AgentGroupRow } from './block-rows.tsx';
import { useWorkLogOpenState } from './open-state.ts';
import { AnswerWasDrafted } from './use-read-fold.ts';
import { ElapsedText, WorkLogFrame } from './work-log-frame.tsx';

interface Props {
  chatStore: ChatStore;
  taskId: string;
}

/** What the agents of a task are doing or have done. */
export const AgentWorkLog = memo(function AgentWorkLog({ chatStore, taskId }: Props) {
  // A long log makes way for the user's typing.
  const latest = useDeferredValue(useThrottledTask(chatStore, taskId));
  // useShallow returns the previous result while the parts are equal, so the memo below keeps the
  // old task object and WorkLog isn't rendered again. A task field that the log shows has to be
  // reflected in these parts, or it goes stale on screen.
  const parts = useShallow(workLogParts)(latest);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the parts tell when the task looks different.
  const task = useMemo(() => latest, [parts]);
  if (!task || task.status === 'pending') return null;
  return <WorkLog taskId={taskId} task={task} />;
});

const WorkLog = memo(function WorkLog({ taskId, task }: { taskId: string; task: ChatTask }) {
  const isRunning = task.status === 'running';
  const { i18n } = useTranslation();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is known has texts of the language.
  const known = useMemo(() => new WeakMap(), [i18n.language]);
  const blocks = useMemo(() => {
    // The shortened messages go into a copy, so the task in the store stays as it is.
    const messages = withoutQuestionInComposer(task);
    return buildAgentWorkLog({ ...task, messages }, known);
  }, [task, known]);
  const { isOpen, choose } = useWorkLogOpenState();

  const [isExpanded, setIsExpanded] = useState(isRunning);
  const [lastStatus, setLastStatus] = useState(task.status);
  // Adjusts the state during rendering, so that the old fold state isn't painted first; storing
  // the new status keeps this from looping. From running to finished the log closes, from pause to
  // running it opens, and when a pause begins it stays as the user left it.
  if (task.status !== lastStatus) {
    setLastStatus(task.status);
    if (task.status !== 'pause') setIsExpanded(isRunning);
  }
  // If it went now, the answer would move.
  const staysInPlace = use(AnswerWasDrafted);
  // An empty log still shows its frame and clock while the task runs or is paused.
  if (!isRunning && task.status !== 'pause' && blocks.length === 0 && !staysInPlace) return null;

  const isSingleAgent = task.sessionMode === 'single-agent';
  const shared = {
    taskId,
    taskRunning: isRunning,
    humanInputReadOnly: isAnsweringOver(task),
    onToggle: choose,
  };
  return (
    <WorkLogFrame
      title={<TaskClock task={task} />}
      isOpen={isExpanded}
      onToggle={() => setIsExpanded(!isExpanded)}
    >
      {blocks.map((block) => {
        const row = { ...shared, open: isOpen(block) };
        return block.kind === 'preparation' ? (
          <AgentBlockRow key={block.id} block={block} {...row} />
        ) : (
          <AgentGroupRow
            key={block.id}
            group={block}
            isSingleAgent={isSingleAgent}
            singleAgentActiveForm={isSingleAgent ? getSingleAgentActiveLine(task) : ''}
            {...row}
          />
        );
      })}
    </WorkLogFrame>
  );
});

/** A component of its own, so that each second only re-renders the text. */
function TaskClock({ task }: { task: ChatTask }) {
  const { elapsed, taskTime } = task;
  const isRunning = task.status === 'running';
  const now = useNow(isRunning);
  const outcome = isRunning ? 'running' : getTaskRunOutcome(task);
  // A pause takes precedence over the outcome. Unless the task is running, taskTime goes in as 0.
  return (
    <ElapsedText
      milliseconds={getTaskElapsedMs({ elapsed, taskTime: isRunning ? taskTime : 0 }, now)}
      state={task.status === 'pause' ? 'paused' : outcome}
    />
  );
}
