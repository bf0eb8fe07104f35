/*
 * Builds modal dialogs on Radix's dialog primitive. DialogContent places an overlay and a panel in
 * the portal and works out the panel's stacking level, which the panel hands on to its children as
 * the level they build on. The panel decides which events may close the dialog and where the focus
 * goes afterwards. Panel and header share no props: the header makes room for the close button
 * through a CSS selector that looks for the button's data attribute inside the panel's named
 * group.
 */
import { cva } from 'class-variance-authority';
import { ArrowLeft, X } from 'lucide-react';
import { Dialog as DialogPrimitive } from 'radix-ui';
import { type ComponentProps, type ReactNode, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from './button.tsx';
import { joinClassNames, PADDED_SCROLL_CLASS } from './class-names.ts';
import { useFocusReturnIfFree } from './focus-return.ts';
import { InfoHint } from './info-hint.tsx';
import { StackingLevelProvider, useStackingLevel } from './surfaces.ts';
import { isInNotice } from './toaster.tsx';

export const Dialog = DialogPrimitive.Root;
export const DialogTrigger = DialogPrimitive.Trigger;
const DialogPortal = DialogPrimitive.Portal;

/**
 * Reads the level that surrounds the dialog, since it stands outside the provider that the panel
 * sets up for its children. A zIndex in the caller's style comes later in the object and wins.
 */
function DialogOverlay({
  className,
  style,
  ...attributes
}: ComponentProps<typeof DialogPrimitive.Overlay>) {
  return (
    <DialogPrimitive.Overlay
      {...attributes}
      className={joinClassNames(
        // The page below must work again while this fades out.
        'kit-dialog-overlay fixed inset-0 bg-transparent backdrop-blur-xs data-[state=closed]:pointer-events-none!',
        className,
      )}
      style={{ zIndex: useStackingLevel(), ...style }}
    />
  );
}

/**
 * The keys double as the permitted values of overlayVariant. The default adds no colour, so the
 * overlay stays transparent and only blurs the page.
 */
const OVERLAY_COLORS = {
  default: '',
  light: 'bg-dialog-overlay-light',
  dark: 'bg-dialog-overlay-dark',
  dimmed: 'bg-(--dialog-overlay-scrim)',
};

/**
 * inset-0 with m-auto and h-fit centres the panel. Its height ends at 90vh and the overflow is cut
 * off, so long content has to scroll in a child such as DialogContentSection. With a 16px root
 * font and size md, a window 500px wide gives 500 - 32 = 468px; one of 1000px gives the maximum of
 * 600px. DialogHeader depends on the group name dialog.
 */
const PANEL_VARIANTS = cva(
  'kit-dialog-panel group/dialog fixed inset-0 m-auto flex h-fit max-h-[90vh] w-[calc(100%-2rem)] flex-col overflow-hidden rounded-dialog border border-ds-hairline-default-default border-solid bg-ds-neutral-subtle-default text-ds-ink-default-default shadow-dialog outline-none',
  {
    variants: { size: { sm: 'max-w-[400px]', md: 'max-w-[600px]', lg: 'max-w-[900px]' } },
    defaultVariants: { size: 'md' },
  },
);

export interface DialogContentProps extends ComponentProps<typeof DialogPrimitive.Content> {
  size?: 'sm' | 'md' | 'lg';
  showCloseButton?: boolean;
  closeButtonClassName?: string;
  /**
   * Null falls back to the X just as undefined does; to have no button, set showCloseButton to
   * false.
   */
  closeButtonIcon?: ReactNode;
  /** Called when the close button is pressed. The dialog closes by itself. */
  onClose?: () => void;
  overlayVariant?: keyof typeof OVERLAY_COLORS;
  overlayClassName?: string;
  /** Once something was typed, neither Escape nor a click outside closes the dialog. */
  keepsInput?: boolean;
}

/** The panel of a dialog in the middle of the window. */
export function DialogContent({
  overlayVariant = 'default',
  overlayClassName,
  ...panel
}: DialogContentProps) {
  // A coloured overlay puts the panel one step above it. If the surrounding level is 50, the
  // overlay gets 50 and the panel 51; with the default variant both get 50, and the panel is on
  // top because it comes later in the document.
  const level = useStackingLevel() + (overlayVariant === 'default' ? 0 : 1);
  return (
    <DialogPortal>
      <DialogOverlay className={joinClassNames(OVERLAY_COLORS[overlayVariant], overlayClassName)} />
      <DialogPanel {...panel} level={level} />
    </DialogPortal>
  );
}

/**
 * The level is required here because only DialogContent knows the overlay's variant, from which it
 * is derived.
 */
interface DialogPanelProps extends Omit<DialogContentProps, 'overlayVariant' | 'overlayClassName'> {
  level: number;
}

/**
 * A component of its own, so that its hooks start when the portal shows the panel and not when
 * DialogContent first renders, which may be long before the dialog opens. The close handlers are
 * taken out of the attributes to be wrapped: the caller's runs first, then the panel's own rule.
 */
function DialogPanel({
  level,
  size,
  showCloseButton = true,
  closeButtonClassName,
  closeButtonIcon,
  onClose,
  onCloseAutoFocus,
  onPointerDownOutside,
  onInteractOutside,
  onEscapeKeyDown,
  keepsInput = false,
  className,
  style,
  children,
  ...attributes
}: DialogPanelProps) {
  const { t } = useTranslation();
  // Has to be called while the panel first renders: the hook notes the focused element then,
  // before Radix moves the focus into the dialog.
  const returnFocus = useFocusReturnIfFree();
  // A ref, because nothing on screen depends on it. It stays true even if the typed text is
  // deleted again.
  const hasInput = useRef(false);
  // Preventing the event tells Radix to leave the dialog open. The close button doesn't pass
  // through here, so it works whatever was typed.
  const keepInput = (event: Event) => hasInput.current && event.preventDefault();
  return (
    <DialogPrimitive.Content
      aria-modal
      {...attributes}
      onInput={() => {
        // Input events bubble up from the fields in the panel, so one handler is enough. Without
        // keepsInput the ref stays false and the dialog closes as usual.
        hasInput.current = keepsInput;
      }}
      onInteractOutside={(event) => {
        onInteractOutside?.(event);
        keepInput(event);
      }}
      onEscapeKeyDown={(event) => {
        onEscapeKeyDown?.(event);
        keepInput(event);
      }}
      onPointerDownOutside={(event) => {
        onPointerDownOutside?.(event);
        // To Radix a notice lies outside the panel, so pressing one would close the dialog,
        // whether or not something was typed.
        if (isInNotice(event.target)) event.preventDefault();
      }}
      onCloseAutoFocus={(event) => {
        onCloseAutoFocus?.(event);
        // A caller that prevented the event has taken charge of the focus.
        if (event.defaultPrevented) return;
        // The primitive knows only its own trigger, but most dialogs are opened by state.
        event.preventDefault();
        // Does nothing unless the focus has fallen back to the body.
        returnFocus();
      }}
      className={joinClassNames(PANEL_VARIANTS({ size }), className)}
      style={{ zIndex: level, ...style }}
    >
      <StackingLevelProvider value={level}>
        {children}
        {showCloseButton && (
          <DialogPrimitive.Close asChild>
            <Button
              data-dialog-close=""
              variant="ghost"
              size="xs"
              buttonContent="icon-only"
              className={joinClassNames('absolute top-4 end-4', closeButtonClassName)}
              onClick={onClose}
            >
              {closeButtonIcon ?? <X aria-hidden className="size-icon-md" />}
              <span className="sr-only">{t('layout.close')}</span>
            </Button>
          </DialogPrimitive.Close>
        )}
      </StackingLevelProvider>
    </DialogPrimitive.Content>
  );
}

/**
 * The div's own title is omitted because it is a plain string for the browser's tooltip, while
 * this one is a heading that may hold elements.
 */
export interface DialogHeaderProps extends Omit<ComponentProps<'div'>, 'title'> {
  title?: ReactNode;
  subtitle?: ReactNode;
  tooltip?: string;
  /**
   * The hint needs this flag, a tooltip text and a title, as it is drawn in the title's row.
   */
  showTooltip?: boolean;
  showBackButton?: boolean;
  onBackClick?: () => void;
}

/**
 * Belongs inside DialogContent: title and subtitle are Radix parts that need the dialog's context.
 * Children stand at the end of the row, after the title block.
 */
export function DialogHeader({
  title,
  subtitle,
  tooltip,
  showTooltip = false,
  showBackButton = false,
  onBackClick,
  className,
  children,
  ...attributes
}: DialogHeaderProps) {
  const { t } = useTranslation();
  return (
    <div
      {...attributes}
      className={joinClassNames(
        'flex w-full shrink-0 items-center justify-between gap-2 overflow-visible rounded-t-dialog bg-ds-neutral-subtle-default p-ds-16',
        // Room for the close button.
        'group-has-[[data-dialog-close]]/dialog:pe-12',
        className,
      )}
    >
      <div className="flex min-w-0 flex-1 items-start gap-2">
        {showBackButton && (
          <Button
            variant="ghost"
            size="xs"
            buttonContent="icon-only"
            aria-label={t('layout.back')}
            className="hover:bg-transparent"
            onClick={onBackClick}
          >
            <ArrowLeft
              aria-hidden
              className="size-icon-md text-ds-ink-default-default rtl:-scale-x-100"
            />
          </Button>
        )}
        <div className="flex min-w-0 flex-1 flex-col text-center sm:text-start">
          {title && (
            <div className="my-px flex items-center justify-center gap-1 sm:justify-start">
              <DialogTitle className="min-w-0 break-words">{title}</DialogTitle>
              {showTooltip && tooltip && <InfoHint text={tooltip} />}
            </div>
          )}
          {subtitle && (
            <DialogDescription className="mt-1 font-normal">{subtitle}</DialogDescription>
          )}
        </div>
      </div>
      {children}
    </div>
  );
}

/** The body, which scrolls between header and footer. At its top there is room for a focus ring. */
export function DialogContentSection({ className, ...attributes }: ComponentProps<'div'>) {
  // min-h-0 lets the section become shorter than its content, so that it gives way when the panel
  // reaches its maximum height. This works only in a flex column such as the panel.
  return (
    <div
      {...attributes}
      className={joinClassNames('min-h-0 flex-1', PADDED_SCROLL_CLASS, 'pt-1', className)}
    />
  );
}

/**
 * Radix names the dialog after this element for screen readers, so a dialog without a DialogHeader
 * title should render one itself.
 */
export function DialogTitle({
  className,
  ...attributes
}: ComponentProps<typeof DialogPrimitive.Title>) {
  return (
    <DialogPrimitive.Title
      {...attributes}
      className={joinClassNames(
        'font-semibold text-ds-ink-default-default text-ds-text-title',
        className,
      )}
    />
  );
}

function DialogDescription({
  className,
  ...attributes
}: ComponentProps<typeof DialogPrimitive.Description>) {
  return (
    <DialogPrimitive.Description
      {...attributes}
      className={joinClassNames('text-ds-ink-muted-default text-ds-text-base', className)}
    />
  );
}
