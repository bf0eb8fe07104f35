import { AnimatePresence, motion } from 'motion/react';
import type { ReactNode } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { useReducedMotionPreference } from '#page/kit/motion.ts';

const EASE = [0.32, 0.72, 0, 1] as const;
const WORK_LOG_TRANSITION = {
  height: { duration: 0.22, ease: EASE },
  opacity: { duration: 0.16, ease: EASE },
};

interface Props {
  id?: string;
  open: boolean;
  className?: string;
  children: ReactNode;
}

/** Expandable content, which isn't rendered while it is closed. */
export function Fold({ id, open, className, children }: Props) {
  const isMotionReduced = useReducedMotionPreference();
  return (
    // Otherwise, rendering the content would also re-render every fold inside it.
    <AnimatePresence initial={false} presenceAffectsLayout={false}>
      {open && (
        <motion.div
          id={id}
          initial={{ height: 0, opacity: 0 }}
          animate={{ height: 'auto', opacity: 1 }}
          exit={{ height: 0, opacity: 0 }}
          transition={isMotionReduced ? { duration: 0 } : WORK_LOG_TRANSITION}
          className={joinClassNames('overflow-clip [overflow-clip-margin:4px]', className)}
        >
          {children}
        </motion.div>
      )}
    </AnimatePresence>
  );
}
