import { Check, type LucideIcon } from 'lucide-react';
import type { ComponentProps } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { Keycap } from '#page/kit/components/keycap.tsx';
import { SPACE_SELECTOR_ROW_CLASS } from '#page/kit/components/shell-layout.ts';

interface RowProps extends ComponentProps<'button'> {
  Icon?: LucideIcon;
  isCurrent?: boolean;
  isBusy?: boolean;
  /** It keeps the focus, unlike with `disabled`. */
  'aria-disabled'?: boolean;
  /** The keys that do the same. */
  shortcut?: string;
}

/** An item of the list that the Space's name opens. */
export function Row({
  Icon,
  isCurrent = false,
  isBusy = false,
  shortcut,
  className,
  children,
  ...attributes
}: RowProps) {
  const Leading = Icon ?? Check;
  return (
    <button
      {...attributes}
      type="button"
      data-selector-row=""
      aria-current={isCurrent || undefined}
      className={joinClassNames(
        SPACE_SELECTOR_ROW_CLASS,
        'flex w-full min-w-0 cursor-pointer items-center gap-2 rounded-menu-row px-2 text-start text-ds-text-base outline-none transition-colors hover:bg-ds-neutral-default-hover focus-visible:bg-ds-neutral-default-hover focus-visible:inset-ring-2 focus-visible:inset-ring-ds-ring-focus aria-disabled:cursor-default aria-disabled:text-ds-ink-muted-default',
        className,
      )}
    >
      <Leading
        aria-hidden
        className={joinClassNames(
          'size-icon-md shrink-0 text-ds-ink-muted-default',
          !Icon && !isCurrent && 'invisible',
          isBusy && 'motion-safe:animate-spin',
        )}
      />
      {/* Beside a long text there is no room for the shortcut: it wraps out of sight. */}
      <span className="flex h-full min-w-0 flex-1 flex-wrap content-start items-center justify-between gap-x-2 overflow-hidden">
        <span dir="auto" className="max-w-full truncate leading-8">
          {children}
        </span>
        {shortcut && <Keycap size="compact">{shortcut}</Keycap>}
      </span>
    </button>
  );
}
