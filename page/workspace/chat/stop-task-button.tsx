import { CircleStop } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';

interface Props {
  onSkip(): void;
  loading?: boolean;
}

export function StopTaskButton({ onSkip, loading = false }: Props) {
  const { t } = useTranslation();
  // Programs may take a moment to clean up.
  const label = loading ? 'chat.control-stopping' : 'chat.stop-task';
  return (
    <div className="pointer-events-auto rounded-full bg-ds-neutral-default-default shadow-floating">
      <Button variant="outline" size="sm" buttonRadius="full" isBusy={loading} onClick={onSkip}>
        <CircleStop aria-hidden />
        {t(label)}
      </Button>
    </div>
  );
}
