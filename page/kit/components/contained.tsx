import { Component, type ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from './button.tsx';

interface Props {
  children: ReactNode;
  /** Stands where the children were, and may try them again. */
  fallback?: ReactNode | ((retry: () => void) => ReactNode);
  /** What the children show; once it changes, they are tried again. */
  of?: unknown;
}

/** Keeps an error in one part from breaking the whole page. */
export class Contained extends Component<Props, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidUpdate({ of }: Props) {
    if (this.state.hasFailed && of !== this.props.of) this.setState({ hasFailed: false });
  }

  override render() {
    const { children, fallback = <Failure /> } = this.props;
    if (!this.state.hasFailed) return children;
    return typeof fallback === 'function'
      ? fallback(() => this.setState({ hasFailed: false }))
      : fallback;
  }
}

export function Failure() {
  const { t } = useTranslation();
  return (
    <div role="alert" className="m-auto flex flex-col items-center gap-3 p-6">
      <p>{t('layout.something-went-wrong')}</p>
      <Button variant="outline" size="sm" onClick={() => location.reload()}>
        {t('layout.browser-reload')}
      </Button>
    </div>
  );
}
