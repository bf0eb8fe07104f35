/*
 * Renders what an opened timeline row tells about one call: a line of facts, and a box with its
 * description, input and output. Both work from the call itself, while the caller decides whether
 * more output is expected. Parts without text are left out, and the fallback texts depend on the
 * status and on whether the call was a question to the user.
 */
import { useTranslation } from 'react-i18next';
import { formatElapsed, formatTimeUnit } from '#page/foundation/texts/formats.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { isFailureStatus, type TimelineCall } from '../run-reader/index.ts';

/** The captions of input and output, by what the user was asked for. */
const IO_LABELS = {
  authorize: ['chat.timeline-requested', 'chat.timeline-decision'],
  choose: ['chat.timeline-options', 'chat.timeline-selected'],
  ask: ['chat.timeline-question', 'chat.timeline-answer'],
  tool: ['chat.timeline-request', 'chat.timeline-response'],
} as const;

interface Props {
  call: TimelineCall;
  /** More output is expected. */
  isWaiting: boolean;
}

export function CallDetails({ call, isWaiting }: Props) {
  const { t } = useTranslation();
  const { input, output, detail, notice, status, interactionFamily } = call;
  // A call without an interaction family counts as a tool call, with captions for request and
  // response.
  const [inputLabel, outputLabel] = IO_LABELS[interactionFamily ?? 'tool'];
  const emptyText = t(isFailureStatus(status) ? 'chat.no-failure-details' : 'chat.completed');
  // A question that is no longer pending and has no output is shown as unanswered.
  const unanswered = t(
    status === 'pending' ? 'chat.timeline-waiting-response' : 'chat.timeline-no-response',
  );
  // False once nothing more is expected, so the filter below drops the output of a finished tool
  // call that returned nothing.
  const unfinished = isWaiting && t('chat.timeline-in-progress');
  const sections = [
    { part: 'input', label: inputLabel, text: input },
    // Questions always show their outcome.
    {
      part: 'output',
      label: outputLabel,
      text: output || (interactionFamily ? unanswered : unfinished),
    },
  ].filter(({ text }) => text);
  // A notice of blanks trims to an empty string and gives way to the detail. The empty text
  // appears only when there is no section either; with a section present, the paragraph is
  // omitted.
  const description = notice?.content.trim() || detail || (sections.length === 0 && emptyText);
  return (
    <div className="flex max-h-[300px] flex-col gap-3 overflow-y-auto rounded-field border border-ds-hairline-subtle-default p-3">
      {description && (
        <p className="whitespace-pre-wrap text-ds-ink-muted-default text-ds-text-base">
          {description}
        </p>
      )}
      {sections.map(({ part, label, text }) => (
        <section key={part} data-tool-part={part}>
          <h5 className="mb-1 text-ds-ink-subtle-default text-ds-text-meta">{t(label)}</h5>
          <pre className="wrap-anywhere whitespace-pre-wrap font-mono text-ds-code-small">
            {text}
          </pre>
        </section>
      ))}
    </div>
  );
}

export function CallFacts({ call }: { call: TimelineCall }) {
  const { t } = useTranslation();
  const { notice, status, durationMs } = call;
  const duration = formatCallDuration(durationMs);
  // Only a completed call shows its time: one that failed after 2000 ms shows just its status.
  const isTimed = status === 'completed' && duration !== undefined;
  // Doubles are removed when rendering, because each fact is also its React key: a notice titled
  // like the status text appears once.
  const facts = [
    notice?.title?.trim(),
    isTimed ? t('chat.timeline-completed-in', { duration }) : t(CALL_STATUS_TEXTS[status]),
  ];
  return (
    <p
      className={joinClassNames(
        'flex gap-1.5 text-ds-ink-muted-default text-ds-text-meta',
        isFailureStatus(status) && 'text-ds-error-text',
        notice?.severity === 'warning' && 'text-ds-warning-text',
      )}
    >
      {[...new Set(facts.filter(Boolean))].map((fact, index) => (
        <span key={fact} className="min-w-0 truncate">
          {index > 0 && <span aria-hidden>· </span>}
          {fact}
        </span>
      ))}
    </p>
  );
}

/**
 * Pending and running share one text, as do the two unknown outcomes, so this line doesn't tell
 * them apart.
 */
const CALL_STATUS_TEXTS = {
  completed: 'chat.timeline-completed',
  failed: 'chat.timeline-failed',
  timed_out: 'chat.timeline-timed-out',
  cancelled: 'chat.timeline-cancelled',
  blocked: 'chat.timeline-blocked',
  interrupted: 'chat.timeline-interrupted',
  pending: 'chat.timeline-in-progress',
  running: 'chat.timeline-in-progress',
  outcome_unknown: 'chat.tool-status-unknown',
  unknown: 'chat.tool-status-unknown',
} as const;

/**
 * Returns undefined for a missing, negative or non-finite duration, and `CallFacts` then falls
 * back to the plain status text.
 */
function formatCallDuration(milliseconds: number | undefined): string | undefined {
  if (milliseconds === undefined || !Number.isFinite(milliseconds) || milliseconds < 0) {
    return undefined;
  }
  // For example, 850.4 is shown as 850 milliseconds, 12500 is passed on as 12.5 seconds, and 60000
  // is the first value that goes to `formatElapsed`.
  if (milliseconds < 1000) return formatTimeUnit(Math.round(milliseconds), 'millisecond');
  if (milliseconds < 60_000) return formatTimeUnit(milliseconds / 1000, 'second');
  return formatElapsed(milliseconds);
}
