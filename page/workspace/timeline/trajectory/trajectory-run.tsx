/*
 * Lists the rows of one run as a log whose lines fold open, with an indicator of ongoing work
 * below it. TraceRowView decides what stands in each place: the open plan, a question, another
 * node or a tool invocation. Nodes and questions both end in NodeRow, but a question first fetches
 * the card in which it can be answered. Summaries are translated by plain functions, so the row
 * components subscribe to the language themselves.
 */
import { memo, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { LongList } from '#page/kit/long-list.tsx';
import type { InteractionNode, TimelineNode } from '#page/run-engine/events/index.ts';
import { PreparingTasksIndicator } from '../../chat/messages/cards/preparing-tasks-indicator.tsx';
import {
  hasProgress,
  invocationTitle,
  isActiveRunStatus,
  type TraceRow,
} from '../../run-reader/index.ts';
import { useAnswerCard } from '../open-question.tsx';
import type { RunViewProps } from '../run-view.ts';
import { RunWorkingIndicator } from '../run-working-indicator.tsx';
import { RunStatusPill } from './run-status-pill.tsx';
import { ToolInvocationDetails, TraceRowDetails } from './trace-details.tsx';
import { TraceRowItem } from './trace-row-item.tsx';
import { getTraceRowRole, summarizeTraceRow } from './trace-texts.ts';

/**
 * Passed to LongList as the height of a row, so it belongs together with the padding and text size
 * of the closed line in TraceRowItem.
 */
const ROW_HEIGHT = 33;

/** Everything that happened in a run, line by line. */
export const TrajectoryRun = memo(function TrajectoryRun(props: RunViewProps) {
  const { run, isPaused, openPlan } = props;
  // Separates the two indicators below, which are never shown together: an active run without
  // progress gets the preparing one, and a run with progress gets the working one while it is
  // 'running' and not paused.
  const isBegun = hasProgress(run);
  const isActive = isActiveRunStatus(run.status);
  return (
    <>
      <div className="@container overflow-hidden rounded-card border border-ds-hairline-subtle-default">
        <LongList
          items={run.traceRows}
          textOf={(row) =>
            row.kind === 'tool' ? invocationTitle(row.invocation) : summarizeTraceRow(row.node)
          }
          rowHeight={ROW_HEIGHT}
          skippedCount={(run.whole ?? run).traceRows.length - run.traceRows.length}
        >
          {(part) => (
            <ol className="divide-y divide-ds-hairline-subtle-default">
              {part.map((row) => (
                // Steps that a finished run has left open must not look as if they were at work.
                <TraceRowView
                  // The question stays the same row, to which the chat may scroll, when the journal repeats it.
                  key={row.kind === 'node' && row.node === run.userQuery ? 'query' : row.id}
                  row={row}
                  openPlan={openPlan}
                  isPaused={isPaused || !isActive}
                />
              ))}
            </ol>
          )}
        </LongList>
      </div>
      {isActive && !isBegun && <PreparingTasksIndicator />}
      {run.status === 'running' && !isPaused && isBegun && <RunWorkingIndicator />}
    </>
  );
});

function TraceRowView({ row, isPaused, openPlan }: Omit<RunViewProps, 'run'> & { row: TraceRow }) {
  // Draws the titles anew when the language changes.
  useTranslation();
  if (row.kind === 'node') {
    const { node } = row;
    // Checked before the kinds, so that the planner replaces the whole row of its event and there
    // is no line to fold. Without an open plan the right side is undefined, which matches no event
    // id.
    if (node.eventId === openPlan?.eventId) return <li>{openPlan.content}</li>;
    // Questions have a component of their own because their card comes from a hook, which must not
    // be called for some kinds of node only.
    if (node.kind === 'interaction') return <QuestionRow node={node} isPaused={isPaused} />;
    return <NodeRow node={node} isPaused={isPaused} />;
  }
  const { invocation } = row;
  return (
    <TraceRowItem
      category="tool"
      summary={invocationTitle(invocation)}
      status={<RunStatusPill status={invocation.status} isPaused={isPaused} />}
      renderDetails={() => <ToolInvocationDetails invocation={invocation} />}
    />
  );
}

/**
 * Generic so that QuestionRow can insist on an InteractionNode while the others take any node.
 */
interface NodeRowProps<Node = TimelineNode> {
  node: Node;
  isPaused: boolean;
  /** Where the user can answer the question. */
  answerCard?: ReactNode;
}

/**
 * The memo spares rows whose props are unchanged when the run gets another row. It would also hold
 * back a change of language, so the useTranslation inside is needed for the summary as well as for
 * the label.
 */
const NodeRow = memo(function NodeRow({ node, isPaused, answerCard }: NodeRowProps) {
  const { t } = useTranslation();
  return (
    <TraceRowItem
      category={getTraceRowRole(node)}
      summary={summarizeTraceRow(node)}
      status={<NodeStatus node={node} isPaused={isPaused} />}
      ariaLabel={node.kind === 'interaction' ? t('chat.control-region-label') : undefined}
      autoExpanded={Boolean(answerCard)}
      renderDetails={() => answerCard ?? <TraceRowDetails node={node} />}
    />
  );
});

function QuestionRow({ node, isPaused }: NodeRowProps<InteractionNode>) {
  // The hook is called in either case, as React requires, but gets an id only while the question
  // is still 'requested'. When a card comes back, NodeRow starts opened and shows it in place of
  // the usual details.
  const card = useAnswerCard(node.status === 'requested' ? node.interactionId : undefined);
  return <NodeRow node={node} isPaused={isPaused} answerCard={card} />;
}

const OPERATIONS = {
  created: 'chat.timeline-created',
  updated: 'chat.timeline-updated',
  deleted: 'chat.timeline-deleted',
  unknown: 'chat.status-unknown',
} as const;

/**
 * An artifact shows what was done to the file instead of a status pill. Kinds that fall to the
 * default, such as messages and plans, show nothing at the end of their line.
 */
function NodeStatus({ node, isPaused }: NodeRowProps) {
  const { t } = useTranslation();
  switch (node.kind) {
    case 'interaction':
    case 'activity':
    case 'run_status':
      return <RunStatusPill status={node.status} isPaused={isPaused} />;
    case 'artifact':
      return (
        <span className="shrink-0 text-ds-success-text text-ds-text-meta">
          {t(OPERATIONS[node.operation])}
        </span>
      );
    default:
      return null;
  }
}
