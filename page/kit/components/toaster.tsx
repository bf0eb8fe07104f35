import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from 'react-i18next';
import { Toaster as ToastContainer, type ToasterProps, toast, useSonner } from 'sonner';
import { useAppearance } from '#page/foundation/appearance/account-appearance.ts';

export { toast };

/** Says nothing of what was given up on purpose, such as a save whose user has left. */
export function tellFailure(error: unknown, ...notice: Parameters<typeof toast.error>): void {
  if ((error as Error | null)?.name !== 'AbortError') toast.error(...notice);
}

/** Waits for the end of a notice that a new one would cover. */
export async function untilGone(notice: string): Promise<void> {
  while (toast.getToasts().some(({ id }) => id === notice)) {
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
}

const TOAST_COLORS = {
  '--normal-bg': 'var(--ds-neutral-subtle-default)',
  '--normal-text': 'var(--ds-ink-default-default)',
  '--normal-border': 'var(--ds-hairline-default-default)',
} as CSSProperties;

// Marked important, because the container's own unlayered stylesheet overrides plain classes.
const TOAST_CLASSES = {
  // A dialog takes the pointer from everything below it.
  toast:
    'pointer-events-auto! min-h-[38px] px-3! py-1! font-sans! text-ds-text-base! shadow-floating!',
  // Some notices have paragraphs, others long paths. In the top bar, two lines end above the buttons below it.
  title: 'wrap-anywhere whitespace-pre-line leading-[18px]!',
  description: 'text-ds-ink-muted-default!',
  actionButton: 'bg-ds-accent-default-default! text-ds-accent-on-default!',
  cancelButton: 'bg-ds-neutral-muted-default! text-ds-ink-muted-default!',
  // At the end of its line. It would be cut off above the corner of a notice at the window's edge.
  closeButton: 'static! order-last ms-auto shrink-0 transform-none! border-none!',
};

export function isInNotice(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[data-sonner-toast]') !== null;
}

/** Above the page, and below the menus and dialogs over it. */
const COVERED_LEVEL = 49;

/** Shows the notices made with `toast`. The page needs exactly one. */
export function Toaster({ style, toastOptions, ...settings }: ToasterProps) {
  const appearance = useAppearance((state) => state.appearance);
  const { t } = useTranslation();
  const isCovered = useIsCovered();
  const container = (
    <ToastContainer
      theme={appearance}
      containerAriaLabel={t('layout.notifications')}
      closeButton
      className="toaster group"
      style={{ ...TOAST_COLORS, ...style, ...(isCovered && { zIndex: COVERED_LEVEL }) }}
      toastOptions={{
        closeButtonAriaLabel: t('layout.close'),
        ...toastOptions,
        classNames: { ...TOAST_CLASSES, ...toastOptions?.classNames },
      }}
      {...settings}
    />
  );
  return typeof document === 'undefined' ? container : createPortal(container, document.body);
}

/** Whether a menu or dialog was opened after the last notice: the user wants to see that now. */
function useIsCovered(): boolean {
  const { toasts } = useSonner();
  const [covered, setCovered] = useState<typeof toasts>();
  const shown = useRef(toasts);
  useEffect(() => {
    shown.current = toasts;
  }, [toasts]);
  useEffect(() => {
    // Everything that opens over the page stands at the end of the document.
    const observer = new MutationObserver((changes) => {
      if (changes.some(({ addedNodes }) => addedNodes.length > 0)) setCovered(shown.current);
    });
    observer.observe(document.body, { childList: true });
    return () => observer.disconnect();
  }, []);
  return covered === toasts;
}
