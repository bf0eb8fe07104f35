/*
 * Draws the reset and save buttons of a form and, while a save that can be cancelled is going on,
 * a row below them that offers to stop it. The parent owns the state: it passes in the flags, and
 * its callbacks do the work. The row's text and button appear only after the wait has lasted
 * NOTICEABLE_MS, so a quick save shows no more than a busy button.
 */
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';

interface Props {
  isSaving: boolean;
  isResetting: boolean;
  /** There is nothing to save yet. */
  disabled?: boolean;
  onReset(): void;
  onSave(): void;
  /** Given while saving has to wait for a model. */
  onCancel?(): void;
}

export function FormButtons({
  isSaving,
  isResetting,
  disabled = false,
  onReset,
  onSave,
  onCancel,
}: Props) {
  const { t } = useTranslation();
  // Lets cancel move the focus here.
  const saveButton = useRef<HTMLButtonElement>(null);
  function cancel() {
    // Its own button goes.
    saveButton.current?.focus();
    // Comes after the focus has moved: once the parent clears isSaving or onCancel, the row
    // unmounts, and a focused button inside it would take the keyboard user's place with it.
    onCancel?.();
  }
  return (
    <div>
      <div className="flex justify-end gap-ds-8">
        <Button
          variant="ghost"
          size="sm"
          disabled={disabled || isSaving}
          isBusy={isResetting}
          onClick={onReset}
        >
          {t('setting.reset')}
        </Button>
        <Button
          ref={saveButton}
          variant="primary"
          size="sm"
          disabled={disabled || isResetting}
          isBusy={isSaving}
          onClick={onSave}
        >
          {t(isSaving ? 'setting.configuring' : 'setting.save')}
        </Button>
      </div>
      {isSaving && onCancel && <Waiting onCancel={cancel} />}
    </div>
  );
}

/** Models that are loaded answer before that. */
const NOTICEABLE_MS = 5000;

/** Stands below the buttons, which therefore stay where they are when it goes. */
function Waiting({ onCancel }: { onCancel(): void }) {
  const { t } = useTranslation();
  const [isLong, setIsLong] = useState(false);
  // The timer starts when the row mounts, so each save that can be cancelled gets the full 5000 ms
  // before the text shows.
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), NOTICEABLE_MS);
    // A save that ends sooner unmounts the row, and its timer must not fire afterwards.
    return () => clearTimeout(timer);
  }, []);
  return (
    <div role="status">
      {isLong && (
        <div className="flex items-center justify-end gap-ds-8 pt-ds-12">
          <p className="text-ds-ink-muted-default text-ds-text-meta">
            {t('setting.waiting-for-model')}
          </p>
          <Button variant="ghost" size="sm" onClick={onCancel}>
            {t('setting.cancel')}
          </Button>
        </div>
      )}
    </div>
  );
}
