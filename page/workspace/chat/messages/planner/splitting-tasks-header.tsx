/*
 * Shows a running clock and a token count while a task is being split into subtasks. The clock has
 * two sources: the start time remembered here, and the task's own times as soon as it has them.
 * The remembered times live outside the component, shared by all its instances and keyed by task,
 * so that mounting the header again doesn't restart the clock.
 */
import { ListTodo } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { formatElapsed } from '#page/foundation/texts/formats.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { type ChatStore, getTaskElapsedMs } from '#page/run-engine/chat/index.ts';
import { AnimatedTokenCount } from '../cards/animated-token-count.tsx';
import { useNow } from '../cards/use-now.ts';
import { isWritingPlan } from './plan-state.ts';

/** When each task started being split. Needed until the task's own clock starts. */
const splittingStartTimes = new Map<string, number>();

function useSplittingElapsed(chatStore: ChatStore, taskId: string): number {
  const now = useNow(true);
  const isSplitting = useStore(chatStore, ({ tasks }) => isWritingPlan(tasks[taskId]));
  const taskTime = useStore(chatStore, ({ tasks }) => tasks[taskId]?.taskTime ?? 0);
  const elapsed = useStore(chatStore, ({ tasks }) => tasks[taskId]?.elapsed ?? 0);
  // The first start time is kept if the header mounts again during the same split. Once the split
  // is over the entry is dropped, so a later split of the same task counts from its own start.
  useEffect(() => {
    if (!isSplitting) splittingStartTimes.delete(taskId);
    else if (!splittingStartTimes.has(taskId)) splittingStartTimes.set(taskId, Date.now());
  }, [isSplitting, taskId]);
  if (taskTime > 0 || elapsed > 0) return getTaskElapsedMs({ taskTime, elapsed }, now);
  // The start time is set in an effect, after the first render, so that render falls back to `now`
  // and shows 0. The stored time can then be slightly later than a `now` taken before it, and the
  // lower bound keeps the clock from going negative.
  return Math.max(0, now - (splittingStartTimes.get(taskId) ?? now));
}

/** How long the agents have been splitting the task, and how many tokens it took. */
export function SplittingTasksHeader(props: { chatStore: ChatStore; taskId: string }) {
  const { chatStore, taskId } = props;
  const { t } = useTranslation();
  const elapsed = useSplittingElapsed(chatStore, taskId);
  const tokens = useStore(chatStore, ({ tasks }) => tasks[taskId]?.tokens ?? 0);
  return (
    <div className="flex flex-wrap items-center gap-x-2 text-ds-text-base text-ds-information-text">
      <IconGlyph icon={ListTodo} className="motion-safe:animate-pulse" />
      <strong className="font-medium">{t('chat.splitting-tasks')}</strong>
      <span className="tabular-nums">{formatElapsed(elapsed)}</span>
      <span aria-hidden>•</span>
      <span>
        <AnimatedTokenCount value={tokens} /> {t('chat.tokens')}
      </span>
    </div>
  );
}
