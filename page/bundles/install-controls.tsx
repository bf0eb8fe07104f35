import { LoaderCircle } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { Button } from '#page/kit/components/button.tsx';
import type { BundleInstall } from './bundle-install.ts';

/** Cancels the installation and asks for another handle. */
export function ImportAnother({ install }: { install: BundleInstall }) {
  const { t } = useTranslation();
  const isBusy = useStore(install.store, ({ busy }) => busy.size > 0);
  return (
    <Button
      variant="outline"
      size="sm"
      className="self-start"
      disabled={isBusy}
      onClick={install.importAnother}
    >
      {t('layout.workspace-bundle-import-another')}
    </Button>
  );
}

interface BusyButtonProps extends ComponentProps<typeof Button> {
  install: BundleInstall;
  /** The key of the work that it starts. */
  busyKey: string;
}

/** Ignores presses while its own work is in progress. */
export function BusyButton({ install, busyKey, children, ...button }: BusyButtonProps) {
  const isBusy = useStore(install.store, ({ busy }) => busy.has(busyKey));
  return (
    <Button size="sm" {...button} isBusy={isBusy}>
      {isBusy && <LoaderCircle aria-hidden className="animate-spin" />}
      {children}
    </Button>
  );
}
