import { ChevronRight } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import type { ReactNode } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { useReducedMotionPreference } from '#page/kit/motion.ts';

const EASE = [0.32, 0.72, 0, 1] as const;
const WORK_LOG_TRANSITION = {
  height: { duration: 0.22, ease: EASE },
  opacity: { duration: 0.16, ease: EASE },
};

interface Props {
  id?: string;
  open: boolean;
  children: ReactNode;
}

/** Expandable content, which isn't rendered while it is closed. */
export function Fold({ id, open, children }: Props) {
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
          className="overflow-clip [overflow-clip-margin:4px]"
        >
          {children}
        </motion.div>
      )}
    </AnimatePresence>
  );
}

/** Points sideways while the fold is closed, and down while it is open. */
export function FoldChevron({ open, className }: { open: boolean; className?: string }) {
  return (
    <IconGlyph
      icon={ChevronRight}
      recipe="main-compact"
      className={joinClassNames(
        'text-ds-ink-subtle-default transition-[rotate,opacity] duration-200 motion-reduce:transition-none rtl:-scale-x-100',
        open && 'rotate-90 rtl:-rotate-90',
        className,
      )}
    />
  );
}
