import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { Button } from '#page/kit/components/button.tsx';
import { SettingsRow, SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';
import type { DraftSaveState } from './profile-draft.ts';
import type { ProfileEditing } from './profile-editing.ts';

/** As the keys of its texts have it. */
export function saveStateWord(saveState: DraftSaveState) {
  if (saveState === 'needs_attention') return 'needs-attention';
  return saveState === 'saving' || saveState === 'saved' ? saveState : 'local-draft';
}

/** Tells whether the profile is saved. */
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
          <span className="flex min-h-control-md items-center gap-ds-8 text-ds-ink-muted-default">
            <span role="status">
              {t(`layout.workspace-configuration-${saveStateWord(saveState)}`)}
            </span>
            {saveState === 'needs_attention' && (
              <Button variant="secondary" size="sm" onClick={() => void draft.flushSave()}>
                {t('layout.workspace-configuration-retry')}
              </Button>
            )}
          </span>
        }
      />
    </SettingsRowGroup>
  );
}
