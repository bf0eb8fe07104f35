/*
 * Draws a radio group of icon buttons whose choice is held by the caller: clicks and arrow keys
 * only report a value through onValueChange, and the new value prop then moves the thumb. The
 * index of the chosen option decides both where an arrow step starts and which button Tab reaches.
 * The thumb is rendered inside the chosen button alone, and the shared layoutId lets motion slide
 * it from the old button to the new one.
 */
import { motion } from 'motion/react';
import type { ComponentType, KeyboardEvent } from 'react';
import { readingShift, useReducedMotionPreference } from '../motion.ts';
import { joinClassNames } from './class-names.ts';

interface Props<Value extends string> {
  value: Value;
  options: readonly {
    value: Value;
    label: string;
    icon: ComponentType<{ className?: string; 'aria-hidden'?: boolean }>;
  }[];
  onValueChange: (value: Value) => void;
  /** Must be unique on the screen: the thumb slides between all options with the same id. */
  layoutId?: string;
  className?: string;
  'aria-label'?: string;
}

/** A choice between a few icons. The class "w-full" stretches it. */
export function IconPillToggle<Value extends string>({
  value,
  options,
  onValueChange,
  layoutId = 'icon-pill-toggle',
  className,
  'aria-label': ariaLabel,
}: Props<Value>) {
  const reducesMotion = useReducedMotionPreference();
  // This is -1 if no option has the value. Both uses below raise it to 0, so that the first option
  // stays reachable by Tab.
  const chosen = options.findIndex((option) => option.value === value);

  // As in any radio group, arrow keys choose, and Tab stops once at the whole group.
  function handleKey(event: KeyboardEvent<HTMLElement>) {
    // Left and right depend on the reading direction, up and down don't. Other keys give undefined
    // and keep their default behaviour.
    const step = {
      ArrowRight: readingShift(1),
      ArrowLeft: readingShift(-1),
      ArrowDown: 1,
      ArrowUp: -1,
    }[event.key];
    if (!step) return;
    event.preventDefault();
    // Adding the length keeps the remainder from being negative: of three options, a step of -1
    // from the first gives (0 - 1 + 3) % 3 = 2, the last.
    const next = (Math.max(chosen, 0) + step + options.length) % options.length;
    event.currentTarget.querySelectorAll('button')[next]?.focus();
    const option = options[next];
    if (option) onValueChange(option.value);
  }

  // The class must stand alone between spaces, so "max-w-full" doesn't count.
  const isStretched = /(^|\s)w-full(\s|$)/.test(className ?? '');
  return (
    <div
      role="radiogroup"
      aria-label={ariaLabel}
      onKeyDown={handleKey}
      className={joinClassNames(
        'flex shrink-0 items-center rounded-[8px] bg-ds-neutral-strong-default p-0.5',
        isStretched ? 'w-full' : 'w-fit',
        className,
      )}
    >
      {options.map(({ value: option, label, icon: Icon }, index) => (
        // biome-ignore lint/a11y/useSemanticElements: the thumb stands in the option.
        <button
          key={option}
          type="button"
          role="radio"
          aria-checked={option === value}
          tabIndex={index === Math.max(chosen, 0) ? 0 : -1}
          aria-label={label}
          title={label}
          onClick={() => onValueChange(option)}
          className={joinClassNames(
            'relative flex h-7 cursor-pointer items-center justify-center rounded-[8px] outline-none transition-colors focus-visible:z-10 focus-visible:ring-2 focus-visible:ring-ds-ring-focus',
            isStretched ? 'flex-1' : 'w-7',
            option === value
              ? 'text-ds-ink-default-default'
              : 'text-ds-ink-muted-default hover:text-ds-ink-default-default',
          )}
        >
          {option === value && (
            <motion.span
              aria-hidden
              layoutId={`${layoutId}-thumb`}
              transition={
                reducesMotion
                  ? { duration: 0 }
                  : { type: 'spring', stiffness: 420, damping: 32, mass: 0.4 }
              }
              className="absolute inset-0 rounded-[8px] bg-ds-neutral-subtle-default shadow-xs"
            />
          )}
          <Icon aria-hidden className="relative size-icon-sm" />
        </button>
      ))}
    </div>
  );
}
