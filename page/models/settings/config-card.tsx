/*
 * Wraps a panel in a card and lays a ring over it while the status is anything but idle. RINGS
 * gives the colour and MOVES the movement. The ring is keyed by status, so each change fades the
 * old one out while a new one fades in.
 */
import { AnimatePresence, motion, type TargetAndTransition } from 'motion/react';
import type { ReactNode, Ref } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { KIT_EASE_OUT, useReducedMotionPreference } from '#page/kit/motion.ts';
import type { ConfigCardStatus } from './model-settings.ts';

/**
 * Idle shows no ring. The two tables must cover all the other statuses, or they don't compile.
 */
type ShownStatus = Exclude<ConfigCardStatus, 'idle'>;

const RINGS: Record<ShownStatus, string> = {
  configuring: 'border-ds-hairline-strong-default',
  success: 'border-ds-border-success-default-default',
  error: 'border-ds-border-error-default-default',
};

/**
 * Configuring pulses in rounds of 1.2 seconds until the status changes, success comes to rest, and
 * error blinks once.
 */
const MOVES: Record<ShownStatus, TargetAndTransition> = {
  configuring: {
    scale: [1, 1.01, 1],
    opacity: [0.7, 1, 0.7],
    transition: { duration: 1.2, ease: 'linear', repeat: Number.POSITIVE_INFINITY },
  },
  success: { scale: 1, opacity: 1, transition: { duration: 0.24, ease: KIT_EASE_OUT } },
  error: {
    scale: [1, 1.01, 1],
    opacity: [1, 0.2, 1],
    transition: { duration: 0.28, ease: KIT_EASE_OUT },
  },
};

/**
 * Replaces all three movements for users who want less motion, which leaves the colour to tell
 * them apart.
 */
const STILL: TargetAndTransition = {
  scale: 1,
  opacity: 1,
  transition: { duration: 0.2, ease: KIT_EASE_OUT },
};

interface Props {
  ref?: Ref<HTMLDivElement>;
  status: ConfigCardStatus;
  children: ReactNode;
}

/** A panel with a ring around it that shows how saving goes. */
export function ConfigCard({ ref, status, children }: Props) {
  const isMotionReduced = useReducedMotionPreference();
  // The tabIndex lets code focus the card through ref without making it a tab stop. The ring
  // ignores the pointer, so the panel beneath stays usable.
  return (
    <div
      ref={ref}
      tabIndex={-1}
      className="relative rounded-card bg-ds-neutral-subtle-default outline-none"
    >
      <AnimatePresence>
        {status !== 'idle' && (
          <motion.div
            key={status}
            aria-hidden
            initial={{ opacity: 0 }}
            animate={isMotionReduced ? STILL : MOVES[status]}
            exit={{ opacity: 0, transition: { duration: 0.2 } }}
            className={joinClassNames(
              'pointer-events-none absolute -inset-px rounded-card border-2 border-solid',
              RINGS[status],
            )}
          />
        )}
      </AnimatePresence>
      {children}
    </div>
  );
}
