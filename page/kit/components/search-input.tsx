/*
 * Draws a search field in one of two forms that share the same input props, key handling and
 * clearing: a full field drawn here, or an icon that is left to ExpandingSearchInput. The text
 * belongs to the caller, and clearing is reported as a change to an empty text. Keys go through
 * keyHandler, which is given the action for Escape, so that each form can decide what clearing
 * involves.
 */
import { Search } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from './class-names.ts';
import { isCompositionKey } from './composition.ts';
import { ExpandingSearchInput } from './expanding-search-input.tsx';

export interface SearchInputProps {
  value?: string;
  /** Called when the user types, and with an empty text when they clear the field. */
  onChange?: (change: { target: { value: string } }) => void;
  placeholder?: string;
  /** "icon": an icon that expands into the field. */
  variant?: 'default' | 'icon';
  color?: 'default-default' | 'subtle-default';
  /** Called on Enter. */
  onSearch?: () => void;
  /**
   * This and clearTooltip are used by the icon variant alone.
   */
  searchTooltip?: string;
  clearTooltip?: string;
  /** Default: the placeholder. */
  ariaLabel?: string;
  clearOnEscape?: boolean;
}

export function SearchInput({
  value = '',
  onChange,
  placeholder,
  variant = 'default',
  color = 'default-default',
  onSearch,
  searchTooltip,
  clearTooltip,
  ariaLabel,
  clearOnEscape = false,
}: SearchInputProps) {
  const { t } = useTranslation();
  const hint = placeholder ?? t('setting.search-mcp');
  // Has the shape of an input's change event, so that one onChange serves both typing and
  // clearing.
  const clear = () => onChange?.({ target: { value: '' } });
  const field = {
    type: 'text',
    enterKeyHint: 'search',
    value,
    onChange,
    placeholder: hint,
    'aria-label': ariaLabel ?? hint,
  } as const;

  function keyHandler(onClear: () => void) {
    return (event: KeyboardEvent) => {
      // During composition Enter and Escape belong to the input method, so they must neither
      // search nor clear.
      if (isCompositionKey(event)) return;
      if (event.key === 'Enter') onSearch?.();
      // The event isn't stopped here, so an Escape that clears the field also reaches listeners
      // further out.
      if (event.key === 'Escape' && clearOnEscape) onClear();
    };
  }

  if (variant === 'icon') {
    return (
      <ExpandingSearchInput
        field={field}
        keyHandler={keyHandler}
        onClear={clear}
        searchTooltip={searchTooltip ?? t('agents.search-tooltip')}
        clearTooltip={clearTooltip ?? t('agents.clear-search-tooltip')}
      />
    );
  }
  return (
    <div
      className={joinClassNames(
        'flex h-control-sm min-h-control-sm w-full items-center gap-ds-6 rounded-field px-ds-8 transition-colors',
        'has-focus-visible:ring-2 has-focus-visible:ring-ds-ring-focus has-focus-visible:ring-offset-2 has-focus-visible:ring-offset-ds-neutral-subtle-default',
        color === 'subtle-default'
          ? 'bg-ds-neutral-subtle-default focus-within:bg-ds-neutral-subtle-hover hover:bg-ds-neutral-subtle-hover'
          : 'bg-ds-neutral-default-default focus-within:bg-ds-neutral-default-hover hover:bg-ds-neutral-default-hover',
      )}
    >
      <Search
        aria-hidden
        className="pointer-events-none size-icon-sm shrink-0 text-ds-ink-muted-default"
      />
      <input
        {...field}
        onKeyDown={keyHandler(clear)}
        className="h-full min-w-0 flex-1 bg-transparent text-ds-ink-default-default text-ds-text-base outline-none placeholder-shown:text-ellipsis placeholder:text-ds-ink-muted-default"
      />
    </div>
  );
}
