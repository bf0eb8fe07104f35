/*
 * Draws commits and operations as one vertical line of events, each with a dot, labels, a title
 * and a line of details. An event is either a commit or an operation, and the helpers at the end
 * level that difference: `useDetails` gives both the same fields, `kindOf` picks the label and
 * `isFromUser` decides who is named as its origin. The markup above them thus hardly needs to know
 * which type it has. The order is that of the given events; nothing is sorted here.
 */
import { Bot, UserRound } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import {
  commitKind,
  formatCommitTime,
  initiatorKind,
  type VersionTimelineEntry,
} from '#page/foundation/spaces/git-history.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { Details, ShortId } from './version-list.tsx';

/**
 * Label and colour for each kind that has its own; `kindOf` maps the rest to `commit`. `as const`
 * keeps the tones literal, which `Label` requires.
 */
const KINDS = {
  push: { label: 'layout.workspace-operation-push', tone: 'information' },
  merge: { label: 'layout.workspace-commit-merge', tone: 'information' },
  save_point: { label: 'layout.workspace-commit-save-point', tone: 'success' },
  checkpoint: { label: 'layout.workspace-commit-checkpoint', tone: 'neutral' },
  commit: { label: 'layout.workspace-commit-commit', tone: 'neutral' },
} as const;

/** Every version of the Space's files and every push, from the top down. */
export function VersionTimeline({ events }: { events: VersionTimelineEntry[] }) {
  // The `group/event` class on each item is what the marker's first and last rules refer to;
  // without it the line would stick out at both ends.
  return (
    <ol className="flex flex-col">
      {events.map((event) => (
        <li key={event.id} className="group/event flex gap-3">
          <Marker isFromUser={isFromUser(event)} />
          <EventText event={event} />
        </li>
      ))}
    </ol>
  );
}

/**
 * A dot between two pieces of line. The lower piece grows with the height of the text, so it meets
 * the next event's upper piece. At the ends the spare piece is invisible but keeps its space, so
 * the first dot sits as low in its row as the others.
 */
function Marker({ isFromUser }: { isFromUser: boolean }) {
  return (
    <div
      aria-hidden
      className="flex w-2 shrink-0 flex-col items-center before:h-2 before:w-px before:bg-ds-hairline-default-default after:w-px after:flex-1 after:bg-ds-hairline-default-default group-first/event:before:invisible group-last/event:after:invisible"
    >
      <span
        className={joinClassNames(
          'size-2 shrink-0 rounded-full',
          isFromUser ? 'bg-ds-bg-success-default-default' : 'bg-ds-bg-information-default-default',
        )}
      />
    </div>
  );
}

function EventText({ event }: { event: VersionTimelineEntry }) {
  const { t } = useTranslation();
  // `parents` is above 1 only for commits that join several lines of work, and only then is the
  // number shown.
  const { title, author, oid, parents } = useDetails(event);
  const kind = KINDS[kindOf(event)];
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-1 pt-1 pb-4">
      <div className="flex flex-wrap items-center gap-1.5">
        <Label tone={kind.tone}>{t(kind.label)}</Label>
        {isFromUser(event) ? (
          <Label tone="success">
            <UserRound aria-hidden className="size-icon-xs" />
            {t('layout.workspace-user-initiated')}
          </Label>
        ) : (
          <Label tone="neutral">
            <Bot aria-hidden className="size-icon-xs" />
            {t('layout.workspace-agent-generated')}
          </Label>
        )}
        {parents > 1 && (
          <span className="text-ds-ink-muted-default text-ds-text-meta">
            {t('layout.workspace-commit-parent-count', { count: parents })}
          </span>
        )}
        <ShortId oid={oid} />
      </div>
      <p className="break-words font-medium text-ds-text-base">
        <bdi>{title}</bdi>
      </p>
      <p className="text-ds-ink-muted-default text-ds-text-meta">
        <Details parts={[author, formatCommitTime(event.occurredAt)]} />
      </p>
    </div>
  );
}

interface LabelProps {
  tone: 'information' | 'success' | 'neutral';
  children: ReactNode;
}

function Label({ tone, children }: LabelProps) {
  return (
    <Badge
      variant="secondary"
      size="xs"
      tone={tone}
      className="px-1.5 data-[tone=neutral]:bg-ds-neutral-default-default"
    >
      {children}
    </Badge>
  );
}

/**
 * Brings both event types to one shape. It is a hook because it translates, so it has to be called
 * on every render of `EventText`.
 */
function useDetails(event: VersionTimelineEntry) {
  const { t } = useTranslation();
  if (event.type === 'commit') {
    const { subject, author, oid, parent_oids } = event.commit;
    const by = t('common.label-value', { label: t('layout.workspace-git-author'), value: author });
    return { title: subject, author: by, oid, parents: parent_oids.length };
  }
  // An operation shows the commit it ended on as its id. Without a remote name the title is the
  // general one, and 0 parents keeps the parent count hidden.
  const { remote_name: remote, head_oid: oid } = event.operation;
  const title = remote
    ? t('layout.workspace-pushed-to-remote', { remote })
    : t('layout.workspace-pushed-commits');
  return { title, author: t('layout.workspace-user-action'), oid, parents: 0 };
}

/**
 * An operation that isn't a push is labelled as a plain commit, and so is a commit whose kind has
 * no entry in `KINDS`. The check makes the cast sound and keeps `EventText` from reading a label
 * of `undefined`.
 */
function kindOf(event: VersionTimelineEntry): keyof typeof KINDS {
  if (event.type === 'operation') return event.operation.kind === 'push' ? 'push' : 'commit';
  const kind = commitKind(event.commit);
  return kind in KINDS ? (kind as keyof typeof KINDS) : 'commit';
}

/**
 * Operations count as the user's own without a look at who started them. A commit does so only
 * when its initiator is of the kind `user`; any other is shown as made by an agent.
 */
function isFromUser(event: VersionTimelineEntry): boolean {
  return event.type === 'operation' || initiatorKind(event.commit.initiated_by) === 'user';
}
