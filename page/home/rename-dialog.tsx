import { useEffect, useRef, useState } from 'react';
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
  failureText: string;
  onClose: () => void;
}

export function RenameDialog({
  currentName,
  title,
  placeholder,
  rename,
  successText,
  failureText,
  onClose,
}: RenameDialogProps) {
  const { t } = useTranslation();
  const [asked, setAsked] = useState(currentName);
  const [name, setName] = useState(currentName ?? '');
  const [isRenaming, setIsRenaming] = useState(false);
  if (currentName !== asked) {
    setAsked(currentName);
    if (currentName !== undefined) setName(currentName);
  }
  /** Counts how often it was opened and closed. */
  const changes = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the name says whether it is open.
  useEffect(() => {
    changes.current += 1;
  }, [currentName]);
  const canSave = name.trim() !== '' && !isRenaming;

  async function save(): Promise<void> {
    if (!canSave) return;
    const changesBefore = changes.current;
    setIsRenaming(true);
    try {
      await answerInTime(rename(name.trim()));
      if (successText) toast.success(successText);
      // The button has closed it already, and it may now be open for something else.
      if (changes.current === changesBefore) onClose();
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
      confirmDisabled={!canSave}
      onConfirm={() => void save()}
      onClose={onClose}
    >
      <Input
        autoFocus
        aria-label={placeholder}
        placeholder={placeholder}
        value={name}
        onChange={(event) => setName(event.target.value)}
        onEnter={() => void save()}
      />
    </AlertDialog>
  );
}
