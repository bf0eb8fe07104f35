/*
 * Asks for confirmation before logging out; the caller holds the open state and the action, and
 * the title also labels the confirming button.
 */
import { useTranslation } from 'react-i18next';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';

interface Props {
  isOpen: boolean;
  onConfirm: () => void;
  onClose: () => void;
}

export default function LogOutQuestion(props: Props) {
  const { t } = useTranslation();
  const title = t('setting.log-out');
  const message = t('layout.close-durable-log-out-message');
  return <AlertDialog {...props} title={title} message={message} confirmText={title} />;
}
