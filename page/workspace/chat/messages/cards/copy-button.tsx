import { Check, Copy } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { toast } from '#page/kit/components/toaster.tsx';

const CONFIRMED_MS = 2000;

export function CopyButton({ text }: { text: string }) {
  const { t } = useTranslation();
  const [copiedAt, setCopiedAt] = useState(0);
  useEffect(() => {
    if (!copiedAt) return;
    const timer = setTimeout(() => setCopiedAt(0), CONFIRMED_MS);
    return () => clearTimeout(timer);
  }, [copiedAt]);

  async function copy() {
    try {
      await navigator.clipboard.writeText(text);
      toast.success(t('setting.copied-to-clipboard'));
      setCopiedAt(Date.now());
    } catch {
      toast.error(t('setting.copy-failed'));
    }
  }
  return (
    <IconButton label={t('setting.copy')} onClick={copy}>
      {copiedAt ? <Check /> : <Copy />}
    </IconButton>
  );
}
