/*
 * Shows the state of a profile's draft: a line for a failure, and a group of rows for its version
 * and save state, for sharing it, and for returning to its installation. All of them subscribe to
 * the same draft store through narrow selectors and so render when their own value changes.
 * Actions that leave the editor or open the dialog go through `runAfterPendingSave`, because edits
 * are saved with a delay. What the dialog finds missing flows back into the document through
 * `change`.
 */
import { Share2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { useStore } from 'zustand';
import { loadBundlePublishDialog } from '#page/bundles/index.ts';
import { runAfterPendingSave } from '#page/foundation/pending-save.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { SettingsRow, SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import type { DraftSaveState } from './profile-draft.ts';
import type { ProfileEditing } from './profile-editing.ts';
import { withSuggestedSecretSlots, withSuggestedVariables } from './suggestions.ts';

/**
 * Created once for the module: a component made during a render would be a new type each time and
 * lose its state.
 */
const BundlePublishDialog = shownWhenLoaded(loadBundlePublishDialog);

/** The word for the state in the keys of its texts. */
export function saveStateWord(saveState: DraftSaveState) {
  // The state is written with an underscore, the translation key with a hyphen.
  if (saveState === 'needs_attention') return 'needs-attention';
  // Any other state counts as a draft that exists on this device.
  return saveState === 'saving' || saveState === 'saved' ? saveState : 'local-draft';
}

interface FailureLineProps {
  editing: ProfileEditing;
  className: string;
}

/** Says why the profile couldn't be loaded or saved, if so. */
export function FailureLine({ editing, className }: FailureLineProps) {
  const { t } = useTranslation();
  const { store, retry } = editing.draft;
  const error = useStore(store, (state) => state.error);
  // Retrying is offered when there is a document to work with. If loading itself failed, reloading
  // is the one way on.
  const isLoaded = useStore(store, ({ document }) => document !== null);
  if (error === null) return null;
  return (
    <div
      role="alert"
      className={joinClassNames(
        'flex flex-wrap items-center gap-ds-12 rounded-card bg-ds-bg-error-subtle-default px-ds-16 py-ds-12 text-ds-error-text',
        className,
      )}
    >
      <span className="wrap-anywhere min-w-0 flex-1 basis-48">{error}</span>
      <div className="flex flex-wrap gap-ds-8">
        <Button variant="outline" size="sm" onClick={editing.reload}>
          {t('layout.workspace-configuration-reload')}
        </Button>
        {isLoaded && (
          <Button size="sm" onClick={() => void retry()}>
            {t('layout.workspace-configuration-retry')}
          </Button>
        )}
      </div>
    </div>
  );
}

/** Shows whether the profile is saved, and opens the dialog that publishes it. */
export function StatusRows({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  const { draft } = editing;
  // Shows version 0 as long as there is no stored draft.
  const version = useStore(draft.store, (state) => state.draft?.version ?? 0);
  const saveState = useStore(draft.store, (state) => state.saveState);
  return (
    <SettingsRowGroup>
      <SettingsRow
        title={t('layout.workspace-configuration-draft-version', { version })}
        action={
          <span
            role="status"
            className="flex min-h-control-md items-center text-ds-ink-muted-default"
          >
            {t(`layout.workspace-configuration-${saveStateWord(saveState)}`)}
          </span>
        }
      />
      <ShareRow editing={editing} />
      <InstallationRow editing={editing} />
    </SettingsRowGroup>
  );
}

/**
 * Offers the dialog once the draft is persisted. A pending save doesn't disable the button; the
 * click waits for it instead.
 */
function ShareRow({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  const { draft, reload, change } = editing;
  const [isOpen, setIsOpen] = useState(false);
  // Remains true after closing: the dialog isn't mounted before its first use, and afterwards it
  // stays mounted and is merely told that it is closed.
  const [wasOpened, setWasOpened] = useState(false);
  // The draft as it was last stored, which is what the dialog receives, and not the document being
  // edited.
  const stored = useStore(draft.store, (state) => state.draft);
  const isSaved = useStore(draft.store, (state) => state.saveState === 'saved');
  const label = t('layout.workspace-configuration-share-profile');

  function open(): void {
    setWasOpened(true);
    setIsOpen(true);
  }
  return (
    <SettingsRow
      title={t('layout.workspace-configuration-profile')}
      description={t('layout.workspace-configuration-files-note')}
      action={
        <>
          <IconButton
            label={label}
            title={label}
            size="sm"
            disabled={!stored?.persisted}
            // Disabled during a save, it would lose the keyboard's focus.
            aria-disabled={!isSaved}
            // The last keystrokes may not be saved yet.
            onClick={() => void runAfterPendingSave(open)}
          >
            <Share2 aria-hidden />
          </IconButton>
          {wasOpened && stored && (
            <BundlePublishDialog
              open={isOpen}
              onOpenChange={setIsOpen}
              spaceId={draft.spaceId}
              user={draft.user}
              draft={stored}
              onApplyRequirements={(found) => {
                // Both steps work on the document that `change` passes in, the second on the
                // result of the first, so that they arrive as a single edit and keep what was
                // typed while the dialog was open.
                change((document) =>
                  withSuggestedSecretSlots(
                    withSuggestedVariables(document, found.suggested_environment_variables),
                    found.suggested_mcp_secret_slots,
                  ),
                );
              }}
              onPublished={reload}
            />
          )}
        </>
      }
    />
  );
}

/** Leads back to the secrets, folders and approvals that the user gave when installing the Space. */
function InstallationRow({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // The state of the current history entry, which is handed on unchanged when navigating below.
  const { state } = useLocation();
  const { spaceId, store } = editing.draft;
  const proposal = useSpaceStore(
    ({ spaces }) => spaces[spaceId]?.metadata?.bundleInstallProposalId,
  );
  // The loose comparison covers both a missing draft, which gives undefined, and a draft whose
  // base revision is null.
  const isInstalled = useStore(store, ({ draft }) => draft?.base_revision_id != null);
  // The metadata may hold anything under this key, so the type is checked before the value goes
  // into a query. Without a proposal or an installed revision there is nothing to return to, and
  // the row is left out.
  if (typeof proposal !== 'string' || !isInstalled) return null;

  const open = () => {
    // The Space's settings stay behind the dialog.
    const query = new URLSearchParams({ proposal, spaceId, spaceTab: 'workspace-profile' });
    // Inserting the parameters into the string encodes them.
    const path = `/workspace-bundles/install?${query}`;
    // Saves first, as navigating may close the editor. The entry is replaced, so going back
    // doesn't lead to the settings a second time.
    void runAfterPendingSave(() => navigate(path, { replace: true, state }));
  };
  return (
    <SettingsRow
      title={t('layout.workspace-bundle-local-requirements')}
      description={t('layout.workspace-bundle-install-description')}
      action={
        <Button variant="secondary" size="sm" onClick={open}>
          {t('layout.review')}
        </Button>
      }
    />
  );
}
