import { Check, Copy } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { useCopying } from '#page/kit/copying.ts';

export function CopyButton({ text }: { text: string }) {
  const { t } = useTranslation();
  const { isCopied, copy } = useCopying();

  async function copyAndTell(): Promise<void> {
    if (await copy(text)) toast.success(t('setting.copied-to-clipboard'));
    else toast.error(t('setting.copy-failed'));
  }
  return (
    <IconButton label={t('setting.copy')} onClick={copyAndTell}>
      {isCopied ? <Check /> : <Copy />}
    </IconButton>
  );
}
