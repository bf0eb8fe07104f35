/*
 * Asks for a new name and stays open until it has been saved. The parent opens the dialog by
 * setting currentName and has to clear it in onClose, as nothing here hides the dialog by itself.
 * The button and the Enter key both go through `save`, and `isRenaming` keeps a second attempt and
 * further typing out meanwhile.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';

interface RenameDialogProps {
  /** The dialog is open while this is set. */
  currentName: string | undefined;
  title: string;
  placeholder: string;
  rename: (name: string) => Promise<void>;
  successText?: string;
  /** For a name that may be refused. */
  failureText?: string;
  onClose: () => void;
}

export function RenameDialog({
  currentName,
  title,
  placeholder,
  rename,
  successText,
  failureText = '',
  onClose,
}: RenameDialogProps) {
  const { t } = useTranslation();
  // The currentName seen last, which shows when the dialog is asked for anew.
  const [asked, setAsked] = useState(currentName);
  const [name, setName] = useState(currentName ?? '');
  const [isRenaming, setIsRenaming] = useState(false);
  // Fills the field during rendering, so the text of the previous item isn't shown first. Closing
  // passes through undefined, so opening again for the same "Tea" also drops what was typed
  // before.
  if (currentName !== asked) {
    setAsked(currentName);
    if (currentName !== undefined) setName(currentName);
  }

  async function save(): Promise<void> {
    // Enter doesn't go through the confirm button, so its disabled state can't hold back an empty
    // name or a second attempt.
    if (!name.trim() || isRenaming) return;
    setIsRenaming(true);
    try {
      await answerInTime(rename(name.trim()));
      if (successText) toast.success(successText);
      // Skipped when the rename rejects, which leaves the typed name in place for another attempt.
      onClose();
    } catch (error) {
      console.warn(`${failureText}:`, error);
      toast.error(failureText);
    } finally {
      setIsRenaming(false);
    }
  }

  return (
    <AlertDialog
      isOpen={currentName !== undefined}
      title={title}
      confirmText={t('layout.save')}
      confirmVariant="primary"
      confirmDisabled={name.trim() === ''}
      staysOpen
      isBusy={isRenaming}
      onConfirm={() => void save()}
      onClose={onClose}
    >
      <Input
        autoFocus
        aria-label={placeholder}
        placeholder={placeholder}
        value={name}
        readOnly={isRenaming}
        onChange={(event) => setName(event.target.value)}
        onEnter={() => void save()}
      />
    </AlertDialog>
  );
}
