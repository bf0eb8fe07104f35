import { Share2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { loadBundlePublishDialog } from '#page/bundles/index.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { SettingsRow, SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';
import type { DraftSaveState } from './profile-draft.ts';
import type { ProfileEditing } from './profile-editing.ts';
import { withSuggestedSecretSlots, withSuggestedVariables } from './suggestions.ts';

const BundlePublishDialog = shownWhenLoaded(loadBundlePublishDialog);

/** The word for the state in the keys of its texts. */
export function saveStateWord(saveState: DraftSaveState) {
  if (saveState === 'needs_attention') return 'needs-attention';
  return saveState === 'saving' || saveState === 'saved' ? saveState : 'local-draft';
}

/** Shows whether the profile is saved, and opens the dialog that publishes it. */
export function StatusRows({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  const { draft } = editing;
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
    </SettingsRowGroup>
  );
}

function ShareRow({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  const { draft, reload, change } = editing;
  const [isOpen, setIsOpen] = useState(false);
  const [wasOpened, setWasOpened] = useState(false);
  const stored = useStore(draft.store, (state) => state.draft);
  const isSaved = useStore(draft.store, (state) => state.saveState === 'saved');
  const label = t('layout.workspace-configuration-share-profile');

  async function share(): Promise<void> {
    // The last keystrokes may not be saved yet.
    if (!(await draft.flushSave())) return;
    setWasOpened(true);
    setIsOpen(true);
  }
  return (
    <SettingsRow
      title={t('layout.workspace-configuration-profile')}
      action={
        <>
          <IconButton
            label={label}
            title={label}
            size="sm"
            disabled={!stored?.persisted}
            // Disabled during a save, it would lose the keyboard's focus.
            aria-disabled={!isSaved}
            onClick={() => void share()}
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
