/*
 * Shows how the runs of one automation went: figures at the top, a row for each fetched run, and
 * the time of the last run below. The runs come from a query, while the total and the last run are
 * read from the automation itself. Whether the session waits for the user comes from the stores of
 * the run engine, and it overrides the look of unfinished runs. A click on such a row leads to the
 * session through onOpenSession.
 */
import { useQuery } from '@tanstack/react-query';
import { Activity, CircleCheck, CirclePause, CircleX, Clock, type LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { CloudTrigger, TriggerExecution } from '#api/automations.ts';
import { formatRelativeTime, formatUtcTime } from '#page/foundation/texts/timestamps.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import {
  needsUserAttention,
  useActiveChat,
  useProjectStore,
} from '#page/run-engine/projects/index.ts';
import { triggerKeys } from '../trigger-queries.ts';
import { fetchTriggerExecutions } from '../triggers-api.ts';
import {
  executionMessage,
  executionStatusTone,
  formatExecutionDuration,
  type StatusTone,
  successRate,
} from './execution-row.ts';
import { triggerTypeLabel } from './trigger-type.tsx';

interface TriggerExecutionLogProps {
  trigger: CloudTrigger;
  /**
   * Gets the project id of the automation, which is the same for all of its runs.
   */
  onOpenSession: (projectId: string) => void;
}

/** Whether the session goes on only once the user has answered. It must be the active one. */
function useIsWaiting(projectId: string): boolean {
  // The selector returns a boolean, so other changes to the leads don't render the log again.
  const isShownAsWaiting = useProjectStore(
    ({ navLeadByProjectId: leads }) => leads[projectId]?.kind === 'hitl',
  );
  // Its icon may rather show that a part of the task has failed.
  const isAsking = useActiveChat((chat) => {
    // The active chat is read without comparing it to projectId, hence the condition above. A
    // missing chat or task counts as not asking.
    const task = chat?.tasks[chat.activeTaskId ?? ''];
    return task !== undefined && needsUserAttention(task);
  });
  // Either source is enough, since each can miss a session that the other one notices.
  return isShownAsWaiting || isAsking;
}

/** How the automation's runs went. */
export function TriggerExecutionLog({ trigger, onOpenSession }: TriggerExecutionLogProps) {
  const { t } = useTranslation();
  const { name, trigger_type: type, project_id, execution_count, last_executed_at } = trigger;
  const isSessionWaiting = useIsWaiting(project_id);
  // With a stale time of 0, runs from the cache are shown at once and still fetched again whenever
  // the log is mounted. The key contains the automation's id, so the runs of different automations
  // don't mix.
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: triggerKeys.executions(trigger.id),
    queryFn: () => fetchTriggerExecutions(trigger.id),
    staleTime: 0,
  });
  // Only a failure without any data replaces the log. If a later fetch fails, the runs that are
  // already there stay visible.
  if (!data && isError) {
    return (
      <div className="p-ds-16">
        <LoadFailure
          text={t('triggers.failed-to-load-executions')}
          isRetrying={isFetching}
          onRetry={() => void refetch()}
        />
      </div>
    );
  }
  // Neither data nor an error: the first answer is still on its way.
  if (!data) {
    return (
      <p role="status" className="p-ds-16 text-ds-ink-muted-default text-ds-text-base">
        {t('triggers.loading-executions')}
      </p>
    );
  }
  // Covers just the fetched runs, whereas the total shown beside it is the automation's own
  // counter. Null, when no fetched run has completed or failed, is shown as a dash.
  const rate = successRate(data);
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex shrink-0 flex-col gap-ds-12 p-ds-16">
        <div>
          <h3 dir="auto" title={name} className="truncate font-semibold text-ds-text-body-large">
            {name}
          </h3>
          <p className="text-ds-ink-muted-default text-ds-text-meta">{triggerTypeLabel(type)}</p>
        </div>
        <dl className="flex gap-6">
          <Figure label={t('triggers.total-runs')}>{execution_count ?? 0}</Figure>
          <Figure label={t('triggers.success-rate')} className={successRateClass(rate)}>
            {rate === null ? '-' : `${rate}%`}
          </Figure>
        </dl>
      </div>
      <ul className="min-h-0 flex-1 overflow-y-auto px-ds-16">
        {data.map((execution) => (
          <ExecutionRow
            key={execution.id}
            execution={execution}
            // A session has one run at a time, so those after it wait for the same answer.
            isWaiting={isSessionWaiting && ['running', 'pending'].includes(execution.status)}
            onOpenSession={() => onOpenSession(project_id)}
          />
        ))}
        {data.length === 0 && (
          <li className="py-ds-16 text-center text-ds-ink-muted-default text-ds-text-base">
            {t('triggers.no-executions-yet')}
          </li>
        )}
      </ul>
      <footer className="shrink-0 border-ds-hairline-subtle-default border-t px-ds-16 py-ds-8 text-ds-ink-muted-default text-ds-text-meta">
        {t('common.label-value', {
          label: t('triggers.last-run-label'),
          value: formatRelativeTime(last_executed_at),
        })}
      </footer>
    </div>
  );
}

/**
 * The label comes first in the markup, as a description list needs it, and the reversed column
 * draws the value above it.
 */
function Figure(props: { label: string; className?: string; children: ReactNode }) {
  return (
    <div className="flex flex-col-reverse justify-end">
      <dt className="text-ds-ink-muted-default text-ds-text-meta">{props.label}</dt>
      <dd className={joinClassNames('font-semibold text-ds-text-title', props.className)}>
        {props.children}
      </dd>
    </div>
  );
}

/**
 * Works on the rounded percentage: 90 and more looks completed, 70 to 89 pending, and less looks
 * like an error. Two of three runs give 67 and so the error colour.
 */
function successRateClass(rate: number | null): string {
  if (rate === null) return 'text-ds-ink-muted-default';
  if (rate >= 90) return 'text-ds-status-completed-text';
  return rate >= 70 ? 'text-ds-status-pending-text' : 'text-ds-status-error-text';
}

/**
 * The key type demands an entry for each tone, so a new tone doesn't compile until it has a look.
 * Waiting is no tone of a status; it is added here because it depends on the session.
 */
const LOOKS: Record<StatusTone | 'waiting', { icon: LucideIcon; className: string }> = {
  success: { icon: CircleCheck, className: 'text-ds-status-completed-text' },
  error: { icon: CircleX, className: 'text-ds-status-error-text' },
  running: {
    icon: Activity,
    className: 'animate-pulse text-ds-status-running-text motion-reduce:animate-none',
  },
  pending: { icon: Clock, className: 'text-ds-status-pending-text' },
  waiting: { icon: CirclePause, className: 'text-ds-status-pending-text' },
  cancelled: { icon: CircleX, className: 'text-ds-ink-muted-default' },
};

interface ExecutionRowProps {
  execution: TriggerExecution;
  /** Whether it goes on only once the user has answered in its session. */
  isWaiting: boolean;
  onOpenSession: () => void;
}

/**
 * A row can be clicked only while it waits; otherwise it shows the message as plain text. The list
 * item is positioned so that the button's overlay ends at the edges of its own row.
 */
function ExecutionRow({ execution, isWaiting, onOpenSession }: ExecutionRowProps) {
  const { t } = useTranslation();
  // Waiting goes first: a running execution whose session needs an answer gets the pause icon, not
  // the pulsing one.
  const tone = isWaiting ? 'waiting' : executionStatusTone(execution.status);
  const { icon: Icon, className } = LOOKS[tone];
  // Empty for a run without a duration, and then only the time is shown.
  const duration = formatExecutionDuration(execution.duration_seconds);
  return (
    <li className="relative flex gap-ds-8 border-ds-hairline-subtle-default border-b py-ds-8 text-ds-text-meta last:border-0">
      <Icon aria-hidden className={joinClassNames('mt-0.5 size-icon-md shrink-0', className)} />
      <div className="min-w-0 flex-1">
        {isWaiting ? (
          <button
            type="button"
            onClick={onOpenSession}
            className={joinClassNames(
              // The button covers the whole row.
              'cursor-pointer text-start underline underline-offset-2 after:absolute after:inset-0',
              FOCUS_RING_CLASS,
            )}
          >
            {t('chat.status-waiting-for-user')}
          </button>
        ) : (
          <p className="wrap-anywhere">
            <bdi>{executionMessage(execution)}</bdi>
          </p>
        )}
        <p className="flex gap-ds-8 text-ds-ink-muted-default tabular-nums">
          <time dateTime={execution.started_at ?? execution.created_at}>
            {formatUtcTime(execution.started_at ?? execution.created_at)}
          </time>
          {duration}
        </p>
      </div>
    </li>
  );
}
