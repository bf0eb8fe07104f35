import { ChevronDown } from 'lucide-react';
import { memo, useCallback, useId, useMemo, useState } from 'react';
import { Trans, useTranslation } from 'react-i18next';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import type { ChatStore } from '#page/run-engine/chat/chat-state.ts';
import type { ChatTask } from '#page/run-engine/chat/task/task-types.ts';
import { recordAnswer } from '#page/run-engine/control/index.ts';
import { Fold } from '../cards/fold.tsx';
import { formatElapsed } from '../cards/format-numbers.ts';
import { useNow } from '../cards/use-now.ts';
import { useThrottledTask } from '../list/use-throttled.ts';
import { AgentBlockRow, AgentGroupRow } from './block-rows.tsx';
import { useWorkLogOpenState } from './open-state.ts';
import {
  getRunOutcomeKey,
  getSingleAgentActiveLine,
  getTaskElapsedMs,
  getTaskRunOutcome,
  workLogSignature,
} from './run-state.ts';
import { StepReader } from './step-reader.ts';
import { buildAgentWorkLog, settleWorkLog } from './work-log.ts';

const ELAPSED_CLASS = 'text-ds-ink-subtle-default tabular-nums';

interface Props {
  chatStore: ChatStore;
  taskId: string;
  className?: string;
}

/** What the agents of a task are doing or have done. */
export const AgentWorkLog = memo(function AgentWorkLog({ chatStore, taskId, className }: Props) {
  const latest = useThrottledTask(chatStore, taskId);
  const signature = useMemo(() => workLogSignature(latest), [latest]);
  // Streamed words change the task many times a second, but rarely the log.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature tells when the task looks different.
  const task = useMemo(() => latest, [chatStore, taskId, signature]);
  if (!task || task.status === 'pending') return null;
  return <WorkLog {...{ chatStore, taskId, task, className }} />;
});

function WorkLog({ taskId, task, className }: Omit<Props, 'chatStore'> & { task: ChatTask }) {
  const bodyId = useId();
  const isRunning = task.status === 'running';
  const [reader] = useState(() => new StepReader());
  const blocks = useMemo(() => {
    const log = buildAgentWorkLog(task, reader);
    return isRunning ? log : settleWorkLog(log);
  }, [task, isRunning, reader]);
  const { isOpen, choose } = useWorkLogOpenState();
  const resolve = useCallback(
    (item: { interaction?: { interaction_id: string } }, answer?: string) => {
      const id = item.interaction?.interaction_id;
      if (id) recordAnswer(taskId, id, answer);
    },
    [taskId],
  );

  const [isExpanded, setIsExpanded] = useState(isRunning);
  const [lastStatus, setLastStatus] = useState(task.status);
  if (task.status !== lastStatus) {
    setLastStatus(task.status);
    if (task.status !== 'pause') setIsExpanded(isRunning);
  }
  if (!isRunning && task.status !== 'pause' && blocks.length === 0) return null;

  const isSingleAgent = task.sessionMode === 'single-agent';
  const shared = {
    taskRunning: isRunning,
    humanInputReadOnly: task.type === 'share' || task.status === 'finished',
    onHumanInputResolved: resolve,
    onToggle: choose,
  };
  return (
    <section className={className}>
      <button
        type="button"
        aria-expanded={isExpanded}
        aria-controls={bodyId}
        onClick={() => setIsExpanded(!isExpanded)}
        className={joinClassNames(
          'flex w-full cursor-pointer items-center gap-1.5 border-ds-hairline-subtle-default border-b pb-2 text-start text-ds-ink-muted-default text-ds-text-base hover:text-ds-ink-default-default',
          FOCUS_RING_CLASS,
        )}
      >
        <ElapsedText task={task} />
        <IconGlyph
          icon={ChevronDown}
          recipe="main-compact"
          className={joinClassNames(
            'transition-[rotate] duration-200 motion-reduce:transition-none',
            !isExpanded && '-rotate-90 rtl:rotate-90',
          )}
        />
      </button>
      <Fold id={bodyId} open={isExpanded}>
        <div className="flex flex-col pt-2">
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
        </div>
      </Fold>
    </section>
  );
}

/** A component of its own, so that each second only re-renders the text. */
function ElapsedText({ task }: { task: ChatTask }) {
  const { t } = useTranslation();
  const isRunning = task.status === 'running';
  const now = useNow(isRunning);
  const time = formatElapsed(getTaskElapsedMs(task, now));
  if (task.status === 'pause') {
    return (
      <span>
        {t('chat.paused-after')} <span className={ELAPSED_CLASS}>{time}</span>
      </span>
    );
  }
  return (
    <span>
      <Trans
        i18nKey={
          isRunning ? 'chat.working-on-tasks-for' : getRunOutcomeKey(getTaskRunOutcome(task))
        }
        values={{ time }}
        components={{ elapsed: <span className={ELAPSED_CLASS} /> }}
      />
    </span>
  );
}
