/*
 * Draws the session mode as an icon with a label, either as plain status text or as a button that
 * flips between the two modes. The mode is owned by the caller: a click only reports the other
 * one, and the label changes once the new `value` comes back. The label and the pair of chevrons
 * are animated separately, the first by a change of value and the second by pressing.
 */
import { Bot, ChevronDown, ChevronUp, Users } from 'lucide-react';
import { AnimatePresence, MotionConfig, motion, type Transition } from 'motion/react';
import { useTranslation } from 'react-i18next';
import type { SessionMode } from '#api/backend.ts';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';

/**
 * With these numbers `out` overshoots a little, as its damping of 22 is below the critical
 * 2·√(520·0.35) ≈ 27. `back` has 28 against about 24, so the chevrons settle without bouncing.
 */
const SESSION_MODE_PULSE_SPRINGS = {
  out: { type: 'spring', stiffness: 520, damping: 22, mass: 0.35 },
  back: { type: 'spring', stiffness: 400, damping: 28, mass: 0.35 },
} satisfies Record<string, Transition>;
const SESSION_MODE_LABEL_TRANSITION: Transition = {
  type: 'spring',
  stiffness: 420,
  damping: 32,
  mass: 0.35,
};
/**
 * A short tween and not a spring, since the new label waits until the old one has left.
 */
const LEAVING = { duration: 0.16, ease: [0.4, 0, 1, 1] } satisfies Transition;

interface Props {
  value: SessionMode;
  /**
   * Without it, the mode can't be changed here and no button is rendered.
   */
  onValueChange?(mode: SessionMode): void;
  compact: boolean;
}

/** Switches between a single agent and a team. */
export function SessionModeToggle({ value, onValueChange, compact }: Props) {
  const { t } = useTranslation();
  // Any value other than `single-agent` is shown as a team, and a click then leads back to the
  // single agent.
  const isSingle = value === 'single-agent';
  const label = t(
    isSingle ? 'layout.workspace-session-single-agent' : 'layout.workspace-session-workforce',
  );
  const name = t('common.label-value', {
    label: t('layout.workspace-session-mode-label'),
    value: label,
  });
  const Icon = isSingle ? Bot : Users;
  const content = (
    <>
      <Icon aria-hidden className="size-icon-sm" />
      {!compact && label}
    </>
  );
  const shape =
    'flex h-6 items-center gap-1 rounded-compact-control px-2 font-medium text-ds-text-meta whitespace-nowrap';
  // The tooltip is needed only where the label itself is hidden.
  const title = compact ? label : undefined;

  if (!onValueChange) {
    return (
      <span role="status" aria-label={name} title={title} className={shape}>
        {content}
      </span>
    );
  }
  // For users who prefer reduced motion, the library leaves out the movement and keeps the fading.
  // The label is keyed by the mode, which is what makes a new mode replace the old label with an
  // animation; `initial={false}` keeps the first one still.
  return (
    <MotionConfig reducedMotion="user">
      <motion.button
        type="button"
        title={title}
        aria-label={`${name}. ${t('layout.workspace-session-mode-cycle-hint')}`}
        className={joinClassNames(
          shape,
          'cursor-pointer overflow-hidden hover:bg-ds-neutral-subtle-hover',
          FOCUS_RING_CLASS,
        )}
        initial="rest"
        animate="rest"
        whileTap="pressed"
        onClick={() => onValueChange(isSingle ? 'workforce' : 'single-agent')}
      >
        <AnimatePresence mode="wait" initial={false}>
          <motion.span
            key={value}
            className="flex items-center gap-1"
            initial={{ y: 14, opacity: 0 }}
            animate={{ y: 0, opacity: 1, transition: SESSION_MODE_LABEL_TRANSITION }}
            exit={{ y: -14, opacity: 0, transition: LEAVING }}
          >
            {content}
          </motion.span>
        </AnimatePresence>
        <motion.span
          aria-hidden
          className="flex flex-col opacity-60"
          variants={{
            rest: { scale: 1, transition: SESSION_MODE_PULSE_SPRINGS.back },
            pressed: { scale: 1.22, transition: SESSION_MODE_PULSE_SPRINGS.out },
          }}
        >
          <ChevronUp className="-mb-0.5 size-2.5" />
          <ChevronDown className="-mt-0.5 size-2.5" />
        </motion.span>
      </motion.button>
    </MotionConfig>
  );
}
