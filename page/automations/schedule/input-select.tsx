/*
 * A combobox that keeps a text draft beside the active row of its list. Typing changes the draft,
 * and the arrow keys put an option's label into it, but the parent hears nothing until a commit.
 * Enter, a blur or the popover's wish to close commits: `readText` turns the draft into a value. A
 * click on a row goes past the text and gives the option's value at once.
 */
import { Check, ChevronDown } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import type { FieldState } from '#page/kit/components/field-styles.ts';
import { Input } from '#page/kit/components/input.tsx';
import { Popover, PopoverAnchor, PopoverContent } from '#page/kit/components/popover.tsx';
import { MENU_ROW_CLASS } from '#page/kit/components/surfaces.ts';

interface Option {
  value: string;
  label: string;
}

interface InputSelectProps {
  title: string;
  value: string;
  /**
   * The values must be unique: they are the keys of the rows, and the first option that matches
   * gives the field its text.
   */
  options: Option[];
  onChange: (value: string) => void;
  /** Returns the value that the typed text means; null if it means none. */
  readText: (text: string) => string | null;
  placeholder?: string;
  note?: string;
  state?: FieldState;
  leadingIcon?: ReactNode;
}

/** A text field with a list of options, which can also be typed. */
export function InputSelect({
  title,
  value,
  options,
  onChange,
  readText,
  state,
  ...field
}: InputSelectProps) {
  const listId = useId();
  const [isOpen, setIsOpen] = useState(false);
  /** Text that is being typed or isn't valid. */
  const [draft, setDraft] = useState<string | null>(null);
  const [active, setActive] = useState(-1);
  // This is the state after a commit that couldn't read the text: the draft is still there and the
  // value is empty. While the list is open, the user is still choosing.
  const isInvalid = draft !== null && !isOpen && value === '';

  function open(): void {
    // Gives -1 if no option has the value; the next arrow key then goes to the first row.
    setActive(options.findIndex((option) => option.value === value));
    setIsOpen(true);
  }
  function choose(option: Option): void {
    setDraft(null);
    setIsOpen(false);
    onChange(option.value);
  }
  function commit(): void {
    setIsOpen(false);
    // Without a draft there is nothing new, so opening the list and leaving the field reports no
    // change. For the same reason, the blur after an Enter that was understood does nothing.
    if (draft === null) return;
    const meant = readText(draft.trim());
    // Text without a meaning stays in the field to be corrected, while the parent gets an empty
    // value.
    if (meant !== null) setDraft(null);
    onChange(meant ?? '');
  }

  /** The option replaces what was typed, and is chosen with the next commit. */
  function moveBy(step: number): void {
    // Stops at both ends instead of going round: with 24 options, a step down from index 23 stays
    // at 23. An empty list gives -1, and the draft becomes null.
    const next = Math.min(Math.max(active + step, 0), options.length - 1);
    setActive(next);
    setDraft(options[next]?.label ?? null);
  }

  function answerKey(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      event.preventDefault();
      // The first arrow key only opens the list, at the current value, and changes no text.
      if (isOpen) moveBy(step);
      else open();
    } else if (event.key === 'Enter') {
      // Keeps Enter from also submitting a form around the field.
      event.preventDefault();
      commit();
    } else if (event.key === 'Escape' && isOpen) {
      // The dialog around it stays.
      event.stopPropagation();
      setDraft(null);
      setIsOpen(false);
    }
  }

  return (
    <Popover open={isOpen} onOpenChange={(shouldOpen) => shouldOpen || commit()}>
      <PopoverAnchor asChild>
        <div data-popover-trigger="" className="min-w-0 flex-1">
          <Input
            {...field}
            title={title}
            required
            state={isInvalid ? 'error' : state}
            role="combobox"
            aria-expanded={isOpen}
            aria-controls={isOpen ? listId : undefined}
            aria-activedescendant={isOpen && active >= 0 ? `${listId}-${active}` : undefined}
            inputMode="numeric"
            autoComplete="off"
            value={draft ?? options.find((option) => option.value === value)?.label ?? value}
            onChange={({ target }) => {
              setDraft(target.value);
              // The typed text belongs to no row, so the arrow keys start from the top again.
              setActive(-1);
            }}
            onClick={open}
            onFocus={({ target }) => target.select()}
            onBlur={commit}
            onKeyDown={answerKey}
            trailingButton={
              <ChevronDown
                aria-hidden
                className={joinClassNames(
                  'pointer-events-none size-icon-md shrink-0 text-ds-ink-muted-default transition-transform duration-160 motion-reduce:transition-none',
                  isOpen && 'rotate-180',
                )}
              />
            }
          />
        </div>
      </PopoverAnchor>
      <PopoverContent
        preventCloseOnTriggerInteraction
        className="w-(--radix-popover-trigger-width) min-w-0"
      >
        <Options
          listId={listId}
          options={options}
          value={value}
          active={active}
          onChoose={choose}
          onPoint={setActive}
        />
      </PopoverContent>
    </Popover>
  );
}

interface OptionsProps {
  listId: string;
  options: Option[];
  value: string;
  active: number;
  onChoose: (option: Option) => void;
  /**
   * Moves the active row but not the draft: the next arrow key goes on from there, while a commit
   * still takes the text.
   */
  onPoint: (index: number) => void;
}

/**
 * A row's id is the list's id and its index. The field's `aria-activedescendant` builds the same
 * text, so the two must change together.
 */
function Options({ listId, options, value, active, onChoose, onPoint }: OptionsProps) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // At -1 there is no such child, and nothing scrolls. With `nearest` the list moves only if the
    // row is out of sight.
    list.current?.children[active]?.scrollIntoView({ block: 'nearest' });
  }, [active]);
  return (
    <div ref={list} id={listId} role="listbox" className="max-h-[200px] overflow-y-auto p-1">
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus and its keys.
        <div
          key={option.value}
          id={`${listId}-${index}`}
          role="option"
          tabIndex={-1}
          aria-selected={option.value === value}
          data-highlighted={index === active ? '' : undefined}
          // The focus stays in the field.
          onMouseDown={(event) => event.preventDefault()}
          onPointerMove={() => onPoint(index)}
          onClick={() => onChoose(option)}
          className={joinClassNames(MENU_ROW_CLASS, 'justify-between px-2 py-1.5')}
        >
          {option.label}
          {option.value === value && <Check aria-hidden />}
        </div>
      ))}
    </div>
  );
}
