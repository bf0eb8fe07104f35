import { type ReactNode, useRef, useState } from 'react';
import { AlertDialog } from './alert-dialog.tsx';
import { toast } from './toaster.tsx';

interface DeletionDialogProps {
  isOpen: boolean;
  title: ReactNode;
  message: ReactNode;
  confirmText: ReactNode;
  /** In place of `confirmText` while it works. */
  busyText?: ReactNode;
  cancelText?: ReactNode;
  /** Rejects if it failed; the question stays open then. */
  remove: () => Promise<void>;
  successText: string;
  failureText: string;
  onDeleted: () => void;
  onClose: () => void;
}

/** Asks before something is deleted, and stays until it is. */
export function DeletionDialog({
  isOpen,
  title,
  message,
  confirmText,
  busyText = confirmText,
  cancelText,
  remove,
  successText,
  failureText,
  onDeleted,
  onClose,
}: DeletionDialogProps) {
  const [isDeleting, setIsDeleting] = useState(false);
  // The question closes itself right after the answer, when no new state has been rendered yet.
  const isBusy = useRef(false);

  async function confirm(): Promise<void> {
    if (isBusy.current) return;
    isBusy.current = true;
    setIsDeleting(true);
    try {
      await remove();
      toast.success(successText);
      onDeleted();
    } catch {
      toast.error(failureText);
    } finally {
      isBusy.current = false;
      setIsDeleting(false);
    }
  }

  return (
    <AlertDialog
      isOpen={isOpen}
      onClose={() => isBusy.current || onClose()}
      onConfirm={() => void confirm()}
      title={title}
      message={message}
      confirmText={isDeleting ? busyText : confirmText}
      cancelText={cancelText}
      isBusy={isDeleting}
    />
  );
}
