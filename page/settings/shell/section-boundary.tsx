/*
 * Catches errors that its children throw while rendering and shows a message with a retry button
 * in their place. One flag decides between the two: retrying clears it, the children mount afresh,
 * and another error brings the message back.
 */
import { Component, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';

interface Props {
  children?: ReactNode;
}

/** Keeps an error in one section, such as code that can't be loaded, from breaking the whole page. */
export class SectionBoundary extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  /**
   * React calls this for errors from rendering, not for those in event handlers.
   */
  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return <Failure onRetry={() => this.setState({ hasFailed: false })} />;
  }
}

function Failure({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation();
  return (
    <div
      role="alert"
      className="flex min-h-[320px] w-full flex-1 flex-col items-center justify-center gap-ds-12 text-ds-ink-muted-default text-ds-text-base"
    >
      {t('setting.load-failed')}
      <Button variant="outline" size="sm" onClick={onRetry}>
        {t('layout.retry')}
      </Button>
    </div>
  );
}
