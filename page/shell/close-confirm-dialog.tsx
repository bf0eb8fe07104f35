import type { ParseKeys } from 'i18next';
import { useTranslation } from 'react-i18next';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import type { CloseQuestion } from './close-guard.ts';

const MESSAGES: Record<
  CloseQuestion['executionClass'],
  Record<CloseQuestion['intent'], ParseKeys>
> = {
  'canonical-durable': {
    'close-window': 'layout.close-durable-window-message',
    'quit-app': 'layout.close-durable-quit-message',
  },
  unknown: {
    'close-window': 'layout.close-unknown-window-message',
    'quit-app': 'layout.close-unknown-quit-message',
  },
  'legacy-stream': {
    'close-window': 'layout.close-legacy-window-message',
    'quit-app': 'layout.close-legacy-quit-message',
  },
  mixed: {
    'close-window': 'layout.close-legacy-window-message',
    'quit-app': 'layout.close-legacy-quit-message',
  },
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
  const { intent, executionClass } = question ?? {
    intent: 'close-window',
    executionClass: 'unknown',
  };
  const title = t(
    intent === 'quit-app' ? 'layout.shortcuts.quit' : 'layout.shortcuts.close-window',
  );
  return (
    <AlertDialog
      isOpen={question !== null}
      title={title}
      message={t(MESSAGES[executionClass][intent])}
      confirmText={title}
      onConfirm={onConfirm}
      onClose={onCancel}
    />
  );
}
