/*
 * Shows how far the installation and the start of the backend have come, as a mark with a progress
 * bar. A new user sees this in a card beside the first-run steps, with the background picked so
 * far behind it; others see it alone. Nothing here starts or advances the installation: the parts
 * read the auth and installation stores and render again when a value they select changes.
 */
import { lazy, Suspense } from 'react';
import { useTranslation } from 'react-i18next';
import { isNewUser } from '#page/foundation/account/auth-record.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useInstallationStore } from '#page/foundation/installation/installation-store.ts';
import { ApplicationMark } from '#page/kit/components/application-mark.tsx';
import { Card } from '#page/kit/components/card.tsx';
import { WORKSPACE_BACKGROUNDS } from '#page/kit/components/workspace-background.tsx';
import { InstallProgressBar } from './install-progress-bar.tsx';
import './install-screen.css';

/**
 * Loaded on first render, so that users who take the early return below don't fetch the steps from
 * here.
 */
const FirstRunSteps = lazy(() => import('../first-run-steps.tsx'));

/** Replaces all screens until the application can be used. */
export function InstallScreen() {
  const { t } = useTranslation();
  const isFirstRun = useAuthStore(isNewUser);
  if (!isFirstRun) {
    return (
      <main className="install-screen grid flex-1 place-items-center p-8">
        <div className="flex w-full max-w-[320px] flex-col gap-8 text-center">
          <ApplicationMark className="mx-auto size-12" />
          <Progress />
        </div>
      </main>
    );
  }
  return (
    <main className="relative grid flex-1 place-items-center overflow-y-auto p-6">
      <ChosenBackground />
      <Card className="relative grid min-h-[500px] w-full max-w-[900px] grid-cols-[248px_minmax(0,1fr)] overflow-hidden rounded-dialog shadow-floating">
        <div className="flex flex-col justify-between gap-8 border-ds-hairline-subtle-default border-e bg-ds-neutral-default-default p-7">
          <div className="flex flex-col gap-5">
            <ApplicationMark className="size-10" />
            <h1 className="font-semibold text-ds-text-page tracking-tight">
              {t('layout.welcome-to-quelix')}
            </h1>
          </div>
          <Progress />
        </div>
        <Suspense>
          <FirstRunSteps />
        </Suspense>
      </Card>
    </main>
  );
}

/** Previews the background while the user chooses one in the last first-run step. */
function ChosenBackground() {
  const chosen = useAuthStore((state) => state.workspaceMainBackground);
  // Without a matching id, find gives undefined, and the empty object keeps the destructuring from
  // throwing; no pattern is drawn then.
  const { Pattern } = WORKSPACE_BACKGROUNDS.find(({ id }) => id === chosen) ?? {};
  return Pattern ? <Pattern /> : null;
}

function Progress() {
  const { t } = useTranslation();
  const state = useInstallationStore((it) => it.state);
  const progress = useInstallationStore((it) => it.progress);
  // Undefined while there are no logs. Selecting the trimmed text rather than the array renders
  // this again only when the last line reads differently.
  const lastLine = useInstallationStore(({ logs }) => logs.at(-1)?.data.trim());

  const isInstalling = state === 'installing';
  const isRunning = isInstalling || state === 'waiting-backend';
  // In 'waiting-backend' isRunning is true but isInstalling isn't, so the label says that it is
  // starting up and the bar shows the stored progress. In 'completed' both are false, which gives
  // the ready label and a full bar.
  const label = isInstalling
    ? t('layout.install-system-installing')
    : t(isRunning ? 'layout.install-starting-up' : 'layout.install-ready');
  const detail = state === 'completed' ? t('layout.install-complete') : lastLine;
  return (
    <div>
      <InstallProgressBar value={isRunning ? progress : 100} label={label} />
      <p aria-live="polite" className="mt-3">
        {label}
      </p>
      {/* Takes up its space even when empty, so that nothing jumps. */}
      <p className="h-4 truncate text-ds-ink-muted-default text-ds-text-meta" title={detail}>
        {detail}
      </p>
    </div>
  );
}
