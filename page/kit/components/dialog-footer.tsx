/*
 * Lays out a dialog's buttons and draws a line above them while the content before them overflows.
 * The footer watches its parent, because the scrolling body is a sibling and not a child. At each
 * change of size or content it looks for that body again and measures it, and the result is kept
 * as state that only switches the border.
 */
import {
  type ComponentProps,
  type ReactNode,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from './button.tsx';
import type { ButtonVariant } from './button-variant.ts';
import { joinClassNames } from './class-names.ts';
import { watchContentSize } from './content-size.ts';

export interface DialogFooterProps extends ComponentProps<'div'> {
  showConfirmButton?: boolean;
  showCancelButton?: boolean;
  confirmButtonText?: ReactNode;
  cancelButtonText?: ReactNode;
  onConfirm?: () => void;
  onCancel?: () => void;
  confirmButtonVariant?: ButtonVariant;
  cancelButtonVariant?: ButtonVariant;
  confirmButtonDisabled?: boolean;
  /** While its action runs: no button can be pressed, but the one that was keeps the focus. */
  isBusy?: boolean;
}

/** The buttons of a dialog, under a line while its body scrolls. */
export function DialogFooter({
  showConfirmButton = false,
  showCancelButton = false,
  confirmButtonText,
  cancelButtonText,
  onConfirm,
  onCancel,
  confirmButtonVariant = 'primary',
  cancelButtonVariant = 'outline',
  confirmButtonDisabled = false,
  isBusy = false,
  className,
  children,
  ref,
  ...attributes
}: DialogFooterProps) {
  const { t } = useTranslation();
  const footer = useRef<HTMLDivElement>(null);
  // The component needs the element itself, so the caller's `ref` is handed the same one.
  useImperativeHandle<HTMLDivElement | null, HTMLDivElement | null>(ref, () => footer.current);
  const [isBodyScrolling, setIsBodyScrolling] = useState(false);

  useEffect(() => {
    const element = footer.current;
    if (!element?.parentElement) return;
    // The callback also runs at once, so the line is right from the start. The returned function
    // ends the watching when the footer goes.
    return watchContentSize(element.parentElement, () =>
      setIsBodyScrolling(overflows(scrollableBefore(element))),
    );
  }, []);

  return (
    <div
      {...attributes}
      ref={footer}
      className={joinClassNames(
        'flex w-full shrink-0 items-center justify-end gap-2 px-4 pt-2 pb-4',
        isBodyScrolling &&
          'border-ds-hairline-default-default border-t-(length:--ds-border-hairline) border-solid',
        className,
      )}
    >
      {children}
      {showCancelButton && (
        <Button variant={cancelButtonVariant} size="sm" isBusy={isBusy} onClick={onCancel}>
          {cancelButtonText ?? t('layout.cancel')}
        </Button>
      )}
      {showConfirmButton && (
        <Button
          variant={confirmButtonVariant}
          size="sm"
          disabled={confirmButtonDisabled}
          isBusy={isBusy}
          onClick={onConfirm}
        >
          {confirmButtonText ?? t('layout.confirm')}
        </Button>
      )}
    </div>
  );
}

/**
 * Walks back from the footer to the nearest sibling that scrolls, so a plain hint between body and
 * footer is passed over. Null if there is none, which means no line.
 */
function scrollableBefore(footer: HTMLElement): Element | null {
  let element = footer.previousElementSibling;
  while (element && !isScrollable(element)) element = element.previousElementSibling;
  return element;
}

/**
 * A scroll area counts even while its content fits, so the search ends there and doesn't go on to
 * an earlier sibling.
 */
function isScrollable(element: Element): boolean {
  return (
    ['auto', 'scroll'].includes(getComputedStyle(element).overflowY) ||
    element.matches('.scrollbar-overlay, .scrollbar') ||
    overflows(element)
  );
}

function overflows(element: Element | null): boolean {
  // Content of 500 pixels in a box of 300 overflows; equal heights don't.
  return element !== null && element.scrollHeight > element.clientHeight;
}
