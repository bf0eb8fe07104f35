/*
 * Draws the collapsible frame around a work log and the line that tells how long the run took. The
 * frame hands its open state to the read fold and then follows what comes back, so the log can
 * stay open for a reader after the work is done. The elapsed text is a separate component that can
 * serve as the title.
 */
import { type ReactNode, useId } from 'react';
import { Trans, useTranslation } from 'react-i18next';
import { formatElapsed } from '#page/foundation/texts/formats.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import type { DurableRunStatus } from '#page/run-engine/chat/index.ts';
import { Fold, FoldChevron } from '../cards/fold.tsx';
import { useReadFold } from './use-read-fold.ts';

interface FrameProps {
  title: ReactNode;
  /**
   * What the owner wants. The frame may stay open longer while somebody reads in it.
   */
  isOpen: boolean;
  onToggle(): void;
  children: ReactNode;
}

/** What the agents did for one request, collapsible below a line that shows how long it took. */
export function WorkLogFrame({ title, isOpen, onToggle, children }: FrameProps) {
  // Ties the button to the body it controls, and differs between frames on the same page.
  const bodyId = useId();
  // Everything below goes by the fold's state and not by the prop. With the prop, the button and
  // chevron would say closed while the body is held open.
  const fold = useReadFold(isOpen, onToggle);
  return (
    <section>
      <button
        type="button"
        aria-expanded={fold.isOpen}
        aria-controls={bodyId}
        onClick={fold.toggle}
        className={joinClassNames(
          'flex w-full cursor-pointer items-center gap-1.5 border-ds-hairline-subtle-default border-b pb-2 text-start text-ds-ink-muted-default text-ds-text-base hover:text-ds-ink-default-default',
          FOCUS_RING_CLASS,
        )}
      >
        {title}
        <FoldChevron open={fold.isOpen} className="text-current" />
      </button>
      <Fold id={bodyId} open={fold.isOpen}>
        <div ref={fold.body} className="flex flex-col pt-2">
          {children}
        </div>
      </Fold>
    </section>
  );
}

/**
 * Digits of equal width keep the line from jittering as the time counts up.
 */
const ELAPSED_CLASS = 'text-ds-ink-subtle-default tabular-nums';

interface ElapsedProps {
  milliseconds: number;
  state: 'running' | 'paused' | DurableRunStatus | undefined;
}

/**
 * The paused text puts the time at the end, while the others let the translation place it through
 * the "elapsed" tag. An undefined state reads like a run that has ended normally.
 */
export function ElapsedText({ milliseconds, state }: ElapsedProps) {
  const { t } = useTranslation();
  const time = formatElapsed(milliseconds);
  if (state === 'paused') {
    return (
      <span>
        {t('chat.paused-after')} <span className={ELAPSED_CLASS}>{time}</span>
      </span>
    );
  }
  return (
    <span>
      <Trans
        i18nKey={state === 'running' ? 'chat.working-on-tasks-for' : getRunOutcomeKey(state)}
        values={{ time }}
        components={{ elapsed: <span className={ELAPSED_CLASS} /> }}
      />
    </span>
  );
}

/**
 * Cancelled and stopped runs share one text. Whatever isn't listed, undefined included, falls to
 * the neutral "worked for" text.
 */
function getRunOutcomeKey(outcome: DurableRunStatus | undefined) {
  switch (outcome) {
    case 'failed':
      return 'chat.failed-after';
    case 'interrupted':
      return 'chat.interrupted-after';
    case 'cancelled':
    case 'stopped':
      return 'chat.stopped-after';
    default:
      return 'chat.worked-for';
  }
}
