/*
 * Shows a floating stop button that keeps no state of its own: the parent handles the click and
 * says how far the stopping has come.
 */
import { CircleStop } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';

interface Props {
  onSkip(): void;
  loading?: boolean;
  /** The agents have been told to, but their programs may still clean up. */
  isStopping?: boolean;
}

/**
 * `loading` only makes the button busy and `isStopping` only changes its label, so either may be
 * set alone.
 */
export function StopTaskButton({ onSkip, loading = false, isStopping = false }: Props) {
  const { t } = useTranslation();
  return (
    <div className="pointer-events-auto rounded-full bg-ds-neutral-default-default shadow-floating">
      <Button variant="outline" size="sm" buttonRadius="full" isBusy={loading} onClick={onSkip}>
        <CircleStop aria-hidden />
        {t(isStopping ? 'chat.control-stopping' : 'chat.stop-task')}
      </Button>
    </div>
  );
}
