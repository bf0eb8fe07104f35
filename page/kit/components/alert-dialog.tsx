import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import { Dialog as DialogPrimitive } from 'radix-ui';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { KIT_EASE_OUT, useReducedMotionPreference } from '../motion.ts';
import { Button } from './button.tsx';
import type { ButtonVariant } from './button-variant.ts';
import { useFocusReturnIfFree } from './focus-return.ts';
import { StackingLevelProvider } from './surfaces.ts';
import type { ToneInput } from './tones.ts';

export interface AlertDialogProps {
  isOpen: boolean;
  onClose: () => void;
  /** `onClose` follows at once, unless the dialog `staysOpen`. */
  onConfirm: () => void;
  title?: ReactNode;
  message?: ReactNode;
  /** Below the message, or in its place if there is none. */
  children?: ReactNode;
  confirmText?: ReactNode;
  cancelText?: ReactNode;
  confirmVariant?: ButtonVariant;
  confirmTone?: ToneInput;
  hideCancel?: boolean;
  confirmDisabled?: boolean;
  /** Whether it is closed by the caller, once the confirmed action has succeeded. */
  staysOpen?: boolean;
  /** While the confirmed action runs: no button can be pressed, and the dialog can't be closed. */
  isBusy?: boolean;
}

const SCRIM_LEVEL = 99;
const PANEL_LEVEL = 100;
const TRANSITION = { duration: 0.2, ease: KIT_EASE_OUT };

/** Asks the user to confirm something, on top of everything else, even an open dialog. */
export function AlertDialog({ isOpen, ...question }: AlertDialogProps) {
  const dismiss = () => question.isBusy || question.onClose();
  return (
    <DialogPrimitive.Root open={isOpen} onOpenChange={(open) => !open && dismiss()}>
      {/* Keeps the texts while it fades out: the state that closes it often clears them. */}
      <AnimatePresence>
        {isOpen && (
          <DialogPrimitive.Portal key="question" forceMount>
            <DialogPrimitive.Overlay asChild>
              <motion.div
                className="fixed inset-0 bg-(--dialog-overlay-scrim) backdrop-blur-xs data-[state=closed]:pointer-events-none!"
                style={{ zIndex: SCRIM_LEVEL }}
                initial={{ opacity: 0 }}
                animate={{ opacity: 1 }}
                exit={{ opacity: 0 }}
                transition={TRANSITION}
                onClick={dismiss}
              />
            </DialogPrimitive.Overlay>
            <div
              data-alert-dialog-viewport=""
              className="pointer-events-none fixed inset-0 flex items-center justify-center p-4"
              style={{ zIndex: PANEL_LEVEL }}
            >
              <AlertPanel {...question} />
            </div>
          </DialogPrimitive.Portal>
        )}
      </AnimatePresence>
    </DialogPrimitive.Root>
  );
}

function AlertPanel({
  onClose,
  onConfirm,
  title,
  message,
  children,
  confirmText,
  cancelText,
  confirmVariant = 'caution',
  confirmTone,
  hideCancel = false,
  confirmDisabled = false,
  staysOpen = false,
  isBusy = false,
}: Omit<AlertDialogProps, 'isOpen'>) {
  const { t } = useTranslation();
  const returnFocus = useFocusReturnIfFree();
  // It still has the focus while it fades out, and a second Enter must not answer again.
  const isOpen = useIsPresent();
  const hiddenScale = useReducedMotionPreference() ? 1 : 0.95;
  const hidden = { opacity: 0, scale: hiddenScale };

  return (
    <DialogPrimitive.Content
      asChild
      role="alertdialog"
      aria-modal
      // A press next to the panel is handled by the scrim.
      onPointerDownOutside={(event) => event.preventDefault()}
      onCloseAutoFocus={(event) => {
        event.preventDefault();
        returnFocus();
      }}
    >
      <motion.div
        className="w-full max-w-[400px] rounded-dialog outline-none"
        initial={hidden}
        animate={{ opacity: 1, scale: 1 }}
        exit={hidden}
        transition={TRANSITION}
      >
        <StackingLevelProvider value={PANEL_LEVEL}>
          <div className="max-h-[calc(100vh-32px)] overflow-y-auto rounded-dialog border border-ds-hairline-default-default border-solid bg-ds-neutral-subtle-default p-ds-16 shadow-dialog">
            <DialogPrimitive.Title className="mb-ds-8 break-words font-semibold text-ds-ink-default-default text-ds-text-title">
              {title ?? t('layout.confirm')}
            </DialogPrimitive.Title>
            <DialogPrimitive.Description asChild>
              <div className="mb-ds-16 flex flex-col gap-ds-12">
                {(message || !children) && (
                  <p className="break-words text-ds-ink-muted-default text-ds-text-base">
                    {message ?? t('layout.confirm-content')}
                  </p>
                )}
                {children}
              </div>
            </DialogPrimitive.Description>
            <div className="flex justify-end gap-2">
              {!hideCancel && (
                <Button
                  variant="outline"
                  size="sm"
                  isBusy={isBusy}
                  onClick={() => isOpen && onClose()}
                >
                  {cancelText ?? t('layout.cancel')}
                </Button>
              )}
              <Button
                size="sm"
                variant={confirmVariant === 'caution' ? 'primary' : confirmVariant}
                tone={confirmVariant === 'caution' ? (confirmTone ?? 'error') : confirmTone}
                disabled={confirmDisabled}
                isBusy={isBusy}
                onClick={() => {
                  if (!isOpen) return;
                  onConfirm();
                  if (!staysOpen) onClose();
                }}
              >
                {confirmText ?? t('layout.confirm')}
              </Button>
            </div>
          </div>
        </StackingLevelProvider>
      </motion.div>
    </DialogPrimitive.Content>
  );
}
