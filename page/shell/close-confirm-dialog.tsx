/*
 * Turns a question from the close guard into a confirmation dialog. The execution class picks a
 * pair of messages, and the intent picks one of the pair as well as the title. The dialog decides
 * nothing itself: both answers go back through the callbacks, and a null question closes it.
 */
import type { ParseKeys } from 'i18next';
import { useTranslation } from 'react-i18next';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import type { CloseQuestion } from './close-guard.ts';

/** What closing the window means for the work, and what ending the application means. */
const MESSAGES: Record<
  CloseQuestion['executionClass'],
  { closing: ParseKeys; quitting: ParseKeys }
> = {
  'canonical-durable': {
    closing: 'layout.close-durable-window-message',
    quitting: 'layout.close-durable-quit-message',
  },
  unknown: {
    closing: 'layout.close-unknown-window-message',
    quitting: 'layout.close-unknown-quit-message',
  },
  'legacy-stream': {
    closing: 'layout.close-legacy-window-message',
    quitting: 'layout.close-legacy-quit-message',
  },
  mixed: {
    closing: 'layout.close-legacy-window-message',
    quitting: 'layout.close-legacy-quit-message',
  },
};

const TITLES: Record<CloseQuestion['intent'], ParseKeys> = {
  'close-window': 'layout.shortcuts.close-window',
  'quit-app': 'layout.shortcuts.quit',
  'restart-app': 'layout.restart',
};

interface CloseConfirmDialogProps {
  question: CloseQuestion | null;
  onConfirm: () => void;
  onCancel: () => void;
}

export default function CloseConfirmDialog({
  question,
  onConfirm,
  onCancel,
}: CloseConfirmDialogProps) {
  const { t } = useTranslation();
  // The dialog is rendered even while closed, so the lookups below need valid keys when there is
  // no question.
  const { intent, executionClass } = question ?? {
    intent: 'close-window',
    executionClass: 'unknown',
  };
  // Serves as the heading and as the confirm button's text. A `restart-app` question of class
  // `mixed` gets `layout.restart` with `layout.close-legacy-quit-message`, as anything but
  // `close-window` counts as quitting.
  const title = t(TITLES[intent]);
  const { closing, quitting } = MESSAGES[executionClass];
  return (
    <AlertDialog
      isOpen={question !== null}
      title={title}
      message={t(intent === 'close-window' ? closing : quitting)}
      confirmText={title}
      onConfirm={onConfirm}
      onClose={onCancel}
    />
  );
}
