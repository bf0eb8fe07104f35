/*
 * Takes the user from a bundle handle to an installed Space, one screen at a time. Each mount
 * creates one `install` object, opens it in an effect and then renders from its store: the handle
 * form while there is neither a view nor a revision, the review once there is a revision, and the
 * proposal once there is a view. Within a proposal, its state picks the screens. The buttons call
 * methods of `install`, and the changed store brings up the next screen, so no component here
 * keeps a step number.
 */
import { CircleCheck, LoaderCircle } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { useStore } from 'zustand';
import type { InstallProposalView } from '#api/bundle-installs.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { useHost } from '#page/foundation/host.tsx';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { Button } from '#page/kit/components/button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { isKeyboardInUse } from '#page/kit/keyboard-in-use.ts';
import { showSpace } from '#page/run-engine/projects/index.ts';
import { type BundleInstall, createBundleInstall, isOpenForSetup } from './bundle-install.ts';
import { FailureNotice } from './failure-notice.tsx';
import { BusyButton, ImportAnother } from './install-controls.tsx';
import { InstallReview } from './install-review.tsx';
import { InstallSetup } from './install-setup.tsx';
import { ProposedPlan } from './proposed-plan.tsx';
import { RuntimeReadiness } from './runtime-readiness.tsx';

interface InstallWizardProps {
  initialHandle?: string;
  initialProposalId?: string;
  /** Called when the user leaves for another screen. */
  onLeave: () => void;
}

/** Guides the user from a bundle's handle to an installed Space. */
export default function WorkspaceBundleInstallWizard(props: InstallWizardProps) {
  const userId = useAuthStore((state) => state.user_id);
  const { initialHandle, initialProposalId } = props;
  // The key mounts a new wizard when the user, the proposal or the handle changes. Without it the
  // `install` object made for the previous user or bundle would stay in use, since it is created
  // only at mount. An absent value simply becomes the word "undefined" in the key, which still
  // tells the cases apart.
  return <Wizard key={`${userId} ${initialProposalId} ${initialHandle}`} {...props} />;
}

function Wizard({ initialHandle, initialProposalId, onLeave }: InstallWizardProps) {
  const { desktopApi } = useHost();
  // The initializer runs at mount, so the store survives later renders and later props don't reach
  // it. The key above covers the user and both initial values; `desktopApi` is taken as it was at
  // mount.
  const [install] = useState(() =>
    createBundleInstall({ initialHandle, initialProposalId, desktopApi }),
  );
  // `void` drops the promise, because React would take anything an effect returns for its cleanup
  // function.
  useEffect(() => void install.open(), [install]);
  // A view takes precedence over a revision, so the review disappears as soon as a proposal
  // exists. A rejected proposal replaces the whole wizard, including the failure notice.
  const { view, revision } = useStore(install.store);
  if (view?.proposal.state === 'rejected') return <Rejected install={install} />;
  return (
    <div className="flex flex-col gap-ds-12">
      <Failure install={install} />
      {view && <Proposal install={install} view={view} onLeave={onLeave} />}
      {!view && revision && <InstallReview install={install} revision={revision} />}
      {!view && !revision && <HandleForm install={install} />}
    </div>
  );
}

/**
 * Importing another bundle is the only way on from here; a rejected proposal offers no retry and
 * no setup.
 */
function Rejected({ install }: { install: BundleInstall }) {
  const { t } = useTranslation();
  return (
    <ReviewCard title={t('layout.workspace-bundle-installation-cancelled')}>
      <p>{t('layout.workspace-bundle-proposal-rejected')}</p>
      <ImportAnother install={install} />
    </ReviewCard>
  );
}

/**
 * Stands above the current screen instead of replacing it, so what the user was working on stays
 * visible. An error without a `retryAction` shows only its text. The note about the kept draft
 * needs both a failed `start` and a seed, as without a seed there is no draft to return to.
 */
function Failure({ install }: { install: BundleInstall }) {
  const { t } = useTranslation();
  const { error, retryAction, seed } = useStore(install.store);
  if (!error) return null;
  return (
    <FailureNotice
      text={reasonOf(error, t('layout.workspace-bundle-installation-could-not-continue'))}
    >
      {retryAction === 'start' && seed && (
        <p>{t('layout.workspace-bundle-draft-kept-for-recovery')}</p>
      )}
      {retryAction && (
        <Button variant="outline" size="sm" onClick={() => void install.retry()}>
          {t('layout.retry')}
        </Button>
      )}
    </FailureNotice>
  );
}

function HandleForm({ install }: { install: BundleInstall }) {
  const { t } = useTranslation();
  const { handle, busy } = useStore(install.store);
  // While an existing proposal loads there is neither a view nor a revision yet, and the empty
  // form would show for a moment. A running `review` doesn't lead here, so the typed handle stays
  // on screen.
  if (busy.has('resume')) return <Loading />;
  return (
    <form
      className="flex flex-col gap-ds-12"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        void install.review();
      }}
    >
      <Input
        autoFocus
        title={t('layout.workspace-bundle-import-by-handle')}
        aria-label={t('layout.workspace-bundle-share-handle')}
        dir="ltr"
        autoCapitalize="off"
        autoComplete="off"
        spellCheck={false}
        placeholder="@verified-publisher/research-workspace@1"
        value={handle}
        onChange={({ target }) => install.setHandle(target.value)}
      />
      <BusyButton install={install} busyKey="review" type="submit" className="self-start">
        {t('layout.review')}
      </BusyButton>
    </form>
  );
}

/**
 * The spinning icon is hidden from screen readers, which get the invisible text instead.
 */
function Loading() {
  const { t } = useTranslation();
  return (
    <p role="status" className="flex justify-center p-8">
      <LoaderCircle aria-hidden className="size-icon-xl animate-spin text-ds-ink-muted-default" />
      <span className="sr-only">{t('layout.workspace-bundle-form-loading')}</span>
    </p>
  );
}

interface ProposalProps {
  install: BundleInstall;
  view: InstallProposalView;
  onLeave: () => void;
}

/**
 * The conditions are tested one by one and not as exclusive branches. An installed proposal that
 * `isOpenForSetup` also accepts therefore shows its result above the setup cards, which have their
 * own text for that state. In the state `materializing` the button resumes the same proposal by
 * its id, so it picks up the interrupted work and doesn't start a second installation.
 */
function Proposal({ install, view, onLeave }: ProposalProps) {
  const { t } = useTranslation();
  const { state } = view.proposal;
  return (
    <>
      {state === 'materialized' && <Installed install={install} view={view} onLeave={onLeave} />}
      {state === 'proposed' && <ProposedPlan install={install} plan={view.proposal.install_plan} />}
      {state === 'materializing' && (
        <ReviewCard title={t('layout.workspace-bundle-checking-progress')}>
          <p>{t('layout.workspace-bundle-materialization-interrupted')}</p>
          <BusyButton
            install={install}
            busyKey="resume"
            className="self-start"
            onClick={() => void install.resume(view.proposal.proposal_id)}
          >
            {t('layout.refresh')}
          </BusyButton>
        </ReviewCard>
      )}
      {isOpenForSetup(view) && <InstallSetup install={install} view={view} onLeave={onLeave} />}
      <ImportAnother install={install} />
    </>
  );
}

function Installed({ install, view, onLeave }: ProposalProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { space_id, revision_id } = view.proposal;
  // The effect below has no dependencies and moves the focus at mount only. A view that is updated
  // later, for instance after a value was saved, leaves the focus where the user put it.
  const next = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // The button that installed it was far below, and is gone. The user may be entering another value by now.
    if (!isKeyboardInUse(next.current)) next.current?.focus();
  }, []);
  // The Space is selected first and the route changes last, so the selection has already been made
  // when the root route is entered. `finish` and `onLeave` come between, which ends the
  // installation and lets the caller close the wizard before the user is elsewhere.
  function open(): void {
    showSpace(space_id);
    install.finish();
    onLeave();
    void navigate('/');
  }
  return (
    <ReviewCard
      title={
        <span role="status" className="flex items-center gap-ds-8">
          <CircleCheck aria-hidden className="size-icon-md text-ds-success-text" />
          {t('layout.workspace-bundle-files-installed')}
        </span>
      }
    >
      <p className="wrap-anywhere">
        {t('layout.workspace-bundle-installed-description', { name: revision_id })}
      </p>
      <RuntimeReadiness status={view.runtime_readiness} issues={view.runtime_readiness_issues} />
      <Button ref={next} size="sm" className="self-start" onClick={open}>
        {t('layout.workspace-bundle-open-workspace')}
      </Button>
    </ReviewCard>
  );
}
