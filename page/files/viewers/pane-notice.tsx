/*
 * Centres an icon, an optional title and any further content in the space that a pane leaves free.
 */
import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface Props {
  icon: LucideIcon;
  /**
   * A spinning icon is drawn smaller, and stands still for users who ask for reduced motion.
   */
  isSpinning?: boolean;
  title?: string;
  /**
   * Screen readers announce a "status" when they are idle and an "alert" at once; without a role
   * it is plain content.
   */
  role?: 'status' | 'alert';
  children?: ReactNode;
}

/** Fills a pane that has nothing else to show. */
export function PaneNotice({ icon: Icon, isSpinning = false, title, role, children }: Props) {
  return (
    <div
      role={role}
      className="flex min-h-0 flex-1 flex-col items-center justify-center gap-ds-8 overflow-y-auto p-6 text-center text-ds-ink-muted-default text-ds-text-base"
    >
      <Icon
        aria-hidden
        className={
          isSpinning
            ? 'size-6 shrink-0 animate-spin motion-reduce:animate-none'
            : 'size-10 shrink-0 stroke-1'
        }
      />
      {title && (
        <p className="wrap-anywhere max-w-full font-semibold text-ds-ink-default-default text-ds-text-body-large">
          {title}
        </p>
      )}
      {children}
    </div>
  );
}
