/*
 * Draws a sidebar entry as a single button or, in the split layout, as a button with a suffix and
 * an action beside it, and wraps it in a tooltip if there is one. Props for the inside of the
 * button are gathered in `content` and passed on whole. `folded` shrinks the text and the side
 * parts to nothing without unmounting them, so the leading element is what remains visible.
 */
import { motion } from 'motion/react';
import type { ReactNode } from 'react';
import { useReducedMotionPreference } from '../motion.ts';
import { joinClassNames } from './class-names.ts';
import { NO_DRAG_CLASS, SIDEBAR_SPRING, WRAPPING_TOOLTIP_CLASS } from './shell-layout.ts';
import { TooltipSimple, type TooltipVariant } from './tooltip.tsx';

const BASE_CLASS = [
  NO_DRAG_CLASS,
  'flex h-[32px] min-h-[32px] w-full shrink-0 cursor-pointer items-center justify-start gap-3 overflow-hidden rounded-[12px] px-3 text-start outline-none transition-colors duration-200 ease-in-out [&_svg]:text-inherit!',
  'hover:bg-ds-neutral-subtle-default focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset',
].join(' ');

/**
 * In the split layout this goes on the outer box instead of the button, so that the active and
 * hover backgrounds also cover the suffix and the action.
 */
export function sidebarNavItemClass(active: boolean): string {
  return joinClassNames(
    BASE_CLASS,
    active
      ? 'bg-ds-neutral-subtle-default text-ds-ink-muted-default'
      : 'text-ds-ink-subtle-default',
  );
}

interface SidebarNavItemContentProps {
  active?: boolean;
  leading?: ReactNode;
  label: ReactNode;
  trailing?: ReactNode;
  showNotificationDot?: boolean;
  /** Sets the size of the dot. */
  notificationDotClassName?: string;
  notificationDotTone?: 'default' | 'attention';
  /** Shows only the leading element. */
  folded?: boolean;
}

function SidebarNavItemContent({
  active = false,
  leading,
  label,
  trailing,
  showNotificationDot = false,
  notificationDotClassName,
  notificationDotTone = 'default',
  folded = false,
}: SidebarNavItemContentProps) {
  // The leading element stands outside `Foldable` and so survives folding. The 1600 px are a cap
  // far above the sidebar's width; the real width comes from `flex-1`. The dot is inside and
  // disappears with the label.
  return (
    <>
      {leading}
      <Foldable folded={folded} width={1600} className="flex min-w-0 flex-1 items-center gap-3">
        <span
          dir="auto"
          className={joinClassNames(
            'min-w-0 flex-1 truncate font-medium text-ds-text-base!',
            active ? 'text-ds-ink-muted-default' : 'text-ds-ink-subtle-default',
          )}
        >
          {label}
        </span>
        {trailing}
        {showNotificationDot && (
          <span
            aria-hidden
            className={joinClassNames(
              'shrink-0 rounded-full transition-colors duration-160 ease-kit-out',
              notificationDotTone === 'attention'
                ? 'bg-ds-status-error-text'
                : 'bg-ds-accent-default-default',
              notificationDotClassName,
            )}
          />
        )}
      </Foldable>
    </>
  );
}

interface FoldableProps {
  folded: boolean;
  /** While it is unfolded, in pixels. */
  width: number;
  className: string;
  children: ReactNode;
}

/**
 * Animates `maxWidth` because the real width depends on the content and the space around it. The
 * children stay mounted when folded, so `inert` is needed to keep them out of the tab order.
 */
function Foldable({ folded, width, className, children }: FoldableProps) {
  const isMotionReduced = useReducedMotionPreference();
  return (
    <motion.div
      initial={false}
      animate={{ opacity: folded ? 0 : 1, maxWidth: folded ? 0 : width }}
      transition={isMotionReduced ? { duration: 0 } : SIDEBAR_SPRING}
      inert={folded}
      aria-hidden={folded}
      className={joinClassNames('overflow-hidden', folded && 'pointer-events-none', className)}
    >
      {children}
    </motion.div>
  );
}

export interface SidebarNavItemProps extends SidebarNavItemContentProps {
  onClick?: () => void;
  /** "split" puts the suffix and the end action beside the button, not into it. */
  layout?: 'simple' | 'split';
  suffix?: ReactNode;
  /** Appears while the pointer is over the item, the action has the focus or its menu is open. */
  endAction?: ReactNode;
  /** In place of its 40 pixels. */
  endActionMaxWidthClass?: string;
  tooltip?: ReactNode;
  tooltipCompact?: boolean;
  tooltipVariant?: TooltipVariant;
  /** Shows the tooltip only while the item is folded. */
  tooltipEnabledWhenCollapsed?: boolean;
  /**
   * While the item is folded its label is hidden from screen readers too, so this is what can
   * still name the button.
   */
  ariaLabel?: string;
  ariaDescribedBy?: string;
  ariaCurrentPage?: boolean;
  /**
   * Goes to the outermost element of the item: the button in the simple layout, the box around it
   * in the split one.
   */
  className?: string;
  /**
   * Has an effect in the split layout alone.
   */
  mainButtonClassName?: string;
  disabled?: boolean;
  onPointerEnter?: () => void;
  onFocus?: () => void;
}

/**
 * `tooltipVariant` takes its default from `layout` and must stay behind it in the list, since a
 * default can read only names that are bound before it.
 */
export function SidebarNavItem({
  onClick,
  layout = 'simple',
  suffix,
  endAction,
  endActionMaxWidthClass,
  tooltip,
  tooltipCompact = false,
  tooltipVariant = layout === 'split' ? 'default' : 'instant',
  tooltipEnabledWhenCollapsed = false,
  ariaLabel,
  ariaDescribedBy,
  ariaCurrentPage = false,
  className,
  mainButtonClassName,
  disabled = false,
  onPointerEnter,
  onFocus,
  ...content
}: SidebarNavItemProps) {
  // Read from `content` without being taken out, because `SidebarNavItemContent` needs both values
  // as well.
  const { active = false, folded = false } = content;
  const isSplit = layout === 'split';

  // With `aria-disabled` the browser still delivers clicks, so the handler has to check `disabled`
  // itself; `onPointerEnter` and `onFocus` are called even then. Folding also removes the gap,
  // which would otherwise leave 12 px beside text that has no width.
  const button = (
    <button
      type="button"
      // Stays focusable, so that the tooltip can say why it is disabled.
      aria-disabled={disabled || undefined}
      aria-label={ariaLabel}
      aria-describedby={ariaDescribedBy}
      aria-current={ariaCurrentPage ? 'page' : undefined}
      onClick={() => !disabled && onClick?.()}
      onPointerEnter={onPointerEnter}
      onFocus={onFocus}
      className={joinClassNames(
        isSplit
          ? [
              NO_DRAG_CLASS,
              'flex min-h-[32px] min-w-0 flex-1 cursor-pointer items-center gap-3 rounded-[12px] ps-3 pe-1 py-0 text-start outline-none focus-visible:z-10 focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset',
            ]
          : sidebarNavItemClass(active),
        folded && 'gap-0',
        disabled && 'cursor-not-allowed opacity-50 hover:bg-transparent',
        isSplit ? mainButtonClassName : className,
      )}
    >
      <SidebarNavItemContent {...content} />
    </button>
  );

  // Suffix and action are siblings of the button because HTML allows no interactive content inside
  // one. The button brings its own padding, so the box gives up its padding and gap. The action's
  // grid column grows from `0fr` to `1fr`, which animates up to the content's width, capped at 40
  // px by default. While closed it is merely transparent and narrow, so Tab can still reach it and
  // thereby open it. The `data-[state=open]` rules hold it open when the pointer moves into its
  // menu.
  const item = isSplit ? (
    <div
      className={joinClassNames(
        sidebarNavItemClass(active),
        'group/nav-item items-stretch gap-0! overflow-visible p-0!',
        className,
      )}
    >
      {button}
      {(suffix || endAction) && (
        <Foldable folded={folded} width={160} className="flex min-h-[32px] items-stretch">
          {suffix}
          {endAction && (
            // `group-hover` would do nothing on devices that report no pointer.
            <div className="pointer-events-none grid grid-cols-[0fr] opacity-0 transition-[grid-template-columns,opacity] duration-150 ease-out focus-within:pointer-events-auto focus-within:grid-cols-[1fr] focus-within:opacity-100 group-[:hover]/nav-item:pointer-events-auto group-[:hover]/nav-item:grid-cols-[1fr] group-[:hover]/nav-item:opacity-100 has-data-[state=open]:pointer-events-auto has-data-[state=open]:grid-cols-[1fr] has-data-[state=open]:opacity-100">
              <div
                className={joinClassNames(
                  // Leaves room for the focus ring.
                  'flex min-w-0 max-w-[40px] items-center overflow-hidden *:mx-1',
                  endActionMaxWidthClass,
                )}
              >
                {endAction}
              </div>
            </div>
          )}
        </Foldable>
      )}
    </div>
  ) : (
    button
  );

  // The tooltip is off in one case: the item is unfolded and `tooltipEnabledWhenCollapsed` is set.
  // It is switched by `enabled` and not by leaving out the wrapper, as that would mount the button
  // anew at each fold and lose its focus.
  if (!tooltip) return item;
  return (
    <TooltipSimple
      content={tooltip}
      enabled={folded || !tooltipEnabledWhenCollapsed}
      variant={tooltipVariant}
      compact={tooltipCompact}
      side="right"
      align="center"
      className={WRAPPING_TOOLTIP_CLASS}
    >
      {item}
    </TooltipSimple>
  );
}
