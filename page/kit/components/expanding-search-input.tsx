/*
 * Shows a search icon that widens into a text field and shrinks back. The caller owns the text and
 * this component owns whether the field was opened; the expanded state is derived from both.
 * Opening focuses the field after a short delay. Clearing closes it and leaves a flag behind,
 * which the icon's ref callback picks up to take over the focus once the icon is mounted.
 */
import { Search, X } from 'lucide-react';
import { AnimatePresence, motion } from 'motion/react';
import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { useReducedMotionPreference } from '../motion.ts';
import { Button } from './button.tsx';
import { TooltipSimple } from './tooltip.tsx';

const SEARCH_INPUT_COLLAPSED_WIDTH = 28;
const SEARCH_INPUT_EXPANDED_WIDTH = 240;
/** Until the field is wide enough to be typed in. */
const FOCUS_DELAY_MS = 150;

interface Props {
  /**
   * The value is required because it decides whether the field may collapse. The ref, key and blur
   * handlers and class name set on the input come after the spread and win over those given here.
   */
  field: ComponentProps<'input'> & { value: string };
  /**
   * Receives the function that clears and collapses, and returns the key handler; which key clears
   * is thus the caller's choice.
   */
  keyHandler: (onClear: () => void) => (event: KeyboardEvent) => void;
  onClear: () => void;
  searchTooltip: string;
  clearTooltip: string;
}

/** An icon that expands into a search field, and stays expanded while it contains text. */
export function ExpandingSearchInput({
  field,
  keyHandler,
  onClear,
  searchTooltip,
  clearTooltip,
}: Props) {
  const [isOpen, setIsOpen] = useState(false);
  const input = useRef<HTMLInputElement>(null);
  // A message from clear to takeFocus. Nothing is drawn from it, so it needs no render.
  const losesFocus = useRef(false);
  const reducesMotion = useReducedMotionPreference();
  // With the text abc the field stays expanded even if isOpen is false, for instance when the
  // value was there from the start.
  const isExpanded = isOpen || field.value !== '';

  // Depends on isOpen alone, so a field that is expanded only because of its text doesn't grab the
  // focus. The cleanup cancels the timer if the field closes or goes away within the delay.
  useEffect(() => {
    if (!isOpen) return;
    const timer = setTimeout(() => input.current?.focus(), FOCUS_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isOpen]);

  // The flag has to be set before the icon is mounted. onClear must empty the value, or the text
  // keeps the field expanded.
  function clear() {
    losesFocus.current = true;
    setIsOpen(false);
    onClear();
  }

  // Clearing removes the focused element, so the focus moves to the icon.
  function takeFocus(icon: HTMLButtonElement | null) {
    // The callback is a new function on each render, so React calls it again and again, with null
    // in between. Null must not use up the flag, and resetting the flag lets the icon take the
    // focus just once per clearing.
    if (!icon || !losesFocus.current) return;
    losesFocus.current = false;
    icon.focus();
  }

  // initial is false so that the first render starts at its final width without moving. With
  // reduced motion the width jumps.
  return (
    <motion.div
      initial={false}
      animate={{ width: isExpanded ? SEARCH_INPUT_EXPANDED_WIDTH : SEARCH_INPUT_COLLAPSED_WIDTH }}
      transition={reducesMotion ? { duration: 0 } : { type: 'spring', stiffness: 400, damping: 30 }}
      className="grid items-center overflow-hidden rounded-[8px] border border-transparent py-0.5 transition-colors focus-within:border-ds-ring-focus focus-within:bg-ds-neutral-strong-default not-focus-within:hover:bg-ds-neutral-strong-hover"
    >
      <AnimatePresence initial={false}>
        {isExpanded ? (
          <Face key="field">
            <Search
              aria-hidden
              className="pointer-events-none ms-2 size-icon-md shrink-0 text-ds-ink-muted-default"
            />
            <input
              {...field}
              ref={input}
              onKeyDown={keyHandler(clear)}
              onBlur={() => field.value === '' && setIsOpen(false)}
              className="h-6 min-w-0 flex-1 bg-transparent ps-2 text-ds-ink-default-default text-ds-text-base outline-none placeholder-shown:text-ellipsis placeholder:text-ds-ink-muted-default"
            />
            <TooltipSimple content={clearTooltip} variant="instant" side="bottom">
              <Button
                type="button"
                variant="ghost"
                size="xs"
                buttonContent="icon-only"
                buttonRadius="full"
                aria-label={clearTooltip}
                className="text-ds-ink-muted-default!"
                onClick={clear}
              >
                <X />
              </Button>
            </TooltipSimple>
          </Face>
        ) : (
          <Face key="icon">
            <TooltipSimple content={searchTooltip} variant="instant" side="bottom">
              <Button
                ref={takeFocus}
                type="button"
                variant="ghost"
                size="xs"
                buttonContent="icon-only"
                aria-label={searchTooltip}
                className="mx-auto"
                onClick={() => setIsOpen(true)}
              >
                <Search />
              </Button>
            </TooltipSimple>
          </Face>
        )}
      </AnimatePresence>
    </motion.div>
  );
}

/** Icon and field share one place; each fades in after the other has faded out. */
function Face({ children }: { children: ReactNode }) {
  // The delay equals the duration of the fade-out, so change them together: one face is gone at
  // 0.15 s, and the other is fully visible at 0.3 s. Both sit in the same grid cell, so they don't
  // push each other aside meanwhile.
  return (
    <motion.div
      initial={{ opacity: 0 }}
      animate={{ opacity: 1, transition: { delay: 0.15, duration: 0.15 } }}
      exit={{ opacity: 0, transition: { duration: 0.15 } }}
      className="col-start-1 row-start-1 flex min-w-0 items-center"
    >
      {children}
    </motion.div>
  );
}
