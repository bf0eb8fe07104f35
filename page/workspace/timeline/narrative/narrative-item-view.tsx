/*
 * Draws the items of a run's narrative, choosing a view for each by its kind. Segments show
 * narration and then their calls, singly or in a fold; a subagent's row draws its children through
 * NarrativeItemView again, so stories nest to any depth. The same two shared values, whether the
 * run is at work and which call is the latest running one, go down unchanged through each level.
 * At the bottom CallRow compares that id with its own call's, so that one place decides which row
 * is marked as the latest.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import type { NoticeNode } from '#page/run-engine/events/index.ts';
import { AgentAvatar } from '../../agents/agent-avatar.tsx';
import { ARRIVING_CLASS } from '../../arriving.ts';
import { CompactMarkdown } from '../../chat/messages/cards/compact-markdown.tsx';
import { useDisclosure } from '../../chat/messages/cards/use-disclosure.ts';
import { FoldRow } from '../../chat/messages/work-log/fold-row.tsx';
import { RowTitle } from '../../chat/messages/work-log/tool-rows.tsx';
import {
  isFailureStatus,
  isInProgressStatus,
  type NarrativeItem,
  resolveSubagentIdentity,
  type SubagentItem,
  type TimelineCall,
  type TimelineSegment,
} from '../../run-reader/index.ts';
import { CallDetails } from '../call-details.tsx';
import { ACTION_KIND_ICONS, TimelineCallRow } from '../call-row.tsx';
import { useAnswerCard } from '../open-question.tsx';

interface Shared {
  /** The run is at work, and not paused. */
  runActive: boolean;
  /** Undefined while no call is at work. */
  latestRunningCallId: string | undefined;
}

/** One part of a run's story. Plans are left to the component that lets the user confirm them. */
export function NarrativeItemView({ item, ...shared }: Shared & { item: NarrativeItem }) {
  switch (item.kind) {
    case 'segment':
      return <NarrativeSegmentView segment={item} {...shared} />;
    case 'notice':
      return <NarrativeNotice node={item.node} />;
    case 'subagent':
      return <SubagentRow item={item} {...shared} />;
    case 'interrupt':
      return <QuestionRow call={item.call} {...shared} />;
    case 'plan':
      return null;
  }
}

interface CallRowProps extends Shared {
  call: TimelineCall;
  /**
   * Set for calls inside a segment's fold; a segment's single call and a question's row leave it
   * undefined.
   */
  opensAtWork?: boolean;
}

/**
 * Takes only the latest id out of the props, so `call` and the rest still reach the row. While no
 * call is at work the id is undefined and no row counts as the latest.
 */
function CallRow({ latestRunningCallId, ...props }: CallRowProps) {
  return <TimelineCallRow {...props} isLatest={props.call.id === latestRunningCallId} />;
}

function QuestionRow({ call, ...shared }: CallRowProps) {
  // The hook has to run at each render, so a call that is no longer pending passes undefined
  // instead of skipping it. The hook then gives null, and the question falls back to an ordinary
  // call row.
  const card = useAnswerCard(call.status === 'pending' ? call.interactionId : undefined);
  return card ?? <CallRow call={call} {...shared} />;
}

function NarrativeSegmentView({ segment, ...shared }: Shared & { segment: TimelineSegment }) {
  const { narration, label, calls, parentStepId } = segment;
  // Splits the calls to tell three cases apart: with none, only the texts are drawn; with one, its
  // row stands directly in the segment; with two or more, the whole list goes into a fold, the
  // first call included.
  const [firstCall, ...moreCalls] = calls;
  return (
    <div className={joinClassNames('flex flex-col', parentStepId && 'ms-4 ps-3')}>
      {narration && <Narration text={narration} />}
      {segment.stepId && label && (
        <p className="text-ds-ink-subtle-default text-ds-text-meta">{label}</p>
      )}
      {firstCall && moreCalls.length === 0 && <CallRow call={firstCall} {...shared} />}
      {moreCalls.length > 0 && <SegmentCallList label={label} calls={calls} {...shared} />}
    </div>
  );
}

/**
 * The only prop is a string, so memo skips the Markdown work when a segment renders again with the
 * same text, as happens when just its calls change.
 */
const Narration = memo(function Narration({ text }: { text: string }) {
  return <CompactMarkdown content={text} className="py-1" />;
});

interface CallListProps extends Shared {
  label: string;
  calls: TimelineCall[];
}

function SegmentCallList({ label, calls, ...shared }: CallListProps) {
  // A failed call asks for the fold to be open, so that the failure isn't hidden behind the label.
  const [isOpen, toggle] = useDisclosure(calls.some(({ status }) => isFailureStatus(status)));
  // One icon for each kind, in the order of first use: calls of kinds A, B, A give the icons A, B.
  const kinds = [...new Set(calls.map(({ actionKind }) => actionKind))];
  // The folded title stands in for the running call that can't be seen. Once the fold is open, the
  // call's own row carries the mark instead.
  const isHighlighted = !isOpen && calls.some(({ id }) => id === shared.latestRunningCallId);
  return (
    <FoldRow
      open={isOpen}
      onToggle={toggle}
      isQuiet
      title={
        <>
          {kinds.map((kind) => (
            <IconGlyph
              key={kind}
              icon={ACTION_KIND_ICONS[kind]}
              className="text-ds-ink-subtle-default"
            />
          ))}
          <RowTitle text={label} isLive={isHighlighted} />
        </>
      }
    >
      <div className="ms-[7px] border-ds-hairline-subtle-default border-s ps-4">
        <LongList items={calls} textOf={({ title }) => title}>
          {(part) =>
            part.map((call) => (
              <div key={call.id} className={ARRIVING_CLASS}>
                <CallRow call={call} {...shared} opensAtWork />
              </div>
            ))
          }
        </LongList>
      </div>
    </FoldRow>
  );
}

/**
 * Each status gives a translation key and a text colour, in that order. SubagentRow destructures
 * the entry without a fallback, so a status that calls can have must not be absent here. `as
 * const` keeps the pairs as fixed tuples with literal keys.
 */
const SUBAGENT_STATUSES = {
  pending: ['chat.timeline-created', 'text-ds-ink-subtle-default'],
  running: ['chat.timeline-subagent-working', 'text-ds-information-text'],
  completed: ['chat.timeline-subagent-finished', 'text-ds-success-text'],
  failed: ['chat.timeline-failed', 'text-ds-error-text'],
  cancelled: ['chat.timeline-cancelled', 'text-ds-ink-subtle-default'],
  timed_out: ['chat.timeline-timed-out', 'text-ds-error-text'],
  blocked: ['chat.timeline-blocked', 'text-ds-warning-text'],
  interrupted: ['chat.timeline-interrupted', 'text-ds-ink-subtle-default'],
  outcome_unknown: ['chat.tool-status-unknown', 'text-ds-ink-subtle-default'],
  unknown: ['chat.tool-status-unknown', 'text-ds-ink-subtle-default'],
} as const;

/** An agent that was called by another one, with its own story. */
function SubagentRow({ item, ...shared }: Shared & { item: SubagentItem }) {
  const { t } = useTranslation();
  const { call, reasoning, children = [] } = item;
  const { status, agentModel, agentProvider } = call;
  const isInProgress = isInProgressStatus(status);
  const hasFailed = isFailureStatus(status);
  // Asks to be open for a subagent at work or a failed one; one that completed is folded to its
  // name and status.
  const [isOpen, toggle] = useDisclosure(isInProgress || hasFailed);
  const { name, avatarSeed } = resolveSubagentIdentity(call);
  const [statusKey, tone] = SUBAGENT_STATUSES[status];
  return (
    <FoldRow
      open={isOpen}
      onToggle={toggle}
      title={
        <>
          <AgentAvatar
            agentType="subagent"
            agentName={name}
            avatarSeed={avatarSeed}
            model={agentModel}
            provider={agentProvider}
            size="md"
          />
          <span dir="auto" className="min-w-0 truncate">
            {name}
          </span>
          <span aria-live="polite" className={joinClassNames('shrink-0 text-ds-text-meta', tone)}>
            {t(statusKey)}
          </span>
        </>
      }
    >
      <div className="flex flex-col gap-1.5 ps-7 pb-2">
        {reasoning && reasoning !== name && (
          <p dir="auto" className="text-ds-ink-muted-default text-ds-text-base">
            {reasoning}
          </p>
        )}
        <CallDetails call={call} isWaiting={shared.runActive && isInProgress} />
        {children.map((child) => (
          <div key={child.id} className={ARRIVING_CLASS}>
            <NarrativeItemView item={child} {...shared} />
          </div>
        ))}
      </div>
    </FoldRow>
  );
}

/**
 * Severities that aren't listed give undefined and keep the muted colour of the paragraph.
 */
const NOTICE_TONES: Partial<Record<NoticeNode['severity'], string>> = {
  error: 'text-ds-error-text',
  warning: 'text-ds-warning-text',
  success: 'text-ds-success-text',
};

function NarrativeNotice({ node: { title, content, severity } }: { node: NoticeNode }) {
  return (
    <p
      dir="auto"
      className={joinClassNames(
        'wrap-anywhere py-1 text-ds-ink-muted-default text-ds-text-base',
        NOTICE_TONES[severity],
      )}
    >
      {title ? `${title} · ${content}` : content}
    </p>
  );
}
