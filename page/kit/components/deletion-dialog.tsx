import { type ReactNode, useState } from 'react';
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
  /** Rejects if it failed; the question stays open then. It can't be closed before that. */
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

  async function confirm(): Promise<void> {
    setIsDeleting(true);
    try {
      await remove();
      toast.success(successText);
      onDeleted();
    } catch {
      toast.error(failureText);
    } finally {
      setIsDeleting(false);
    }
  }

  return (
    <AlertDialog
      isOpen={isOpen}
      onClose={onClose}
      onConfirm={() => void confirm()}
      title={title}
      message={message}
      confirmText={isDeleting ? busyText : confirmText}
      cancelText={cancelText}
      staysOpen
      isBusy={isDeleting}
    />
  );
}
