/*
 * Shows the settings of one scope as rows: switches for capturing and using notes, the state of
 * syncing, the used capacity and a button that organises the notes. All values come from the
 * editor's store, and nothing is kept locally. Switches and buttons call the editor, and the rows
 * follow once its store has changed. Until the scope state first arrives, placeholders take the
 * place of the controls.
 */
import { Check } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { MemoryScope } from '#api/memory.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { Progress } from '#page/kit/components/progress.tsx';
import { SettingsRow, SettingsRowGroup } from '#page/kit/components/settings-layout.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { consolidateMemoryScope } from './memory-api.ts';
import type { MemoryEditor } from './memory-editor.ts';
import { capacityPercent, SCOPE_WORDS } from './scope-texts.ts';

interface MemoryScopeSettingsProps {
  editor: MemoryEditor;
  scope: MemoryScope;
}

/**
 * Expects an editor that has been started by its owner, since nothing here begins the first load.
 */
export function MemoryScopeSettings({ editor, scope }: MemoryScopeSettingsProps) {
  const { t } = useTranslation();
  const { scopeState, loading, entries } = useStore(editor.store);
  const word = SCOPE_WORDS[scope.scope_type];
  // True only while there is nothing to show yet. When a known scope is loading again, the
  // controls keep their place, and just the button for organising looks busy.
  const isFirstLoad = loading && !scopeState;
  // Archived notes don't count: one saved and three archived notes give 1, which is too few for
  // organising.
  const savedCount = entries.filter((entry) => !entry.deleted_at).length;
  // The defaults cover a scope state that is still null, for example after a failed load; the
  // capacity then reads 0 of 0 tokens.
  const { current_token_count: tokens = 0, token_limit: limit = 0 } = scopeState ?? {};
  const useTitle = t(`setting.memory-${word}-use-title`);
  // The description of the capacity names the scope with keys of its own, in which a Space is
  // 'shared'. So 'space' leads to 'setting.memory-scope-shared', while 'personal' stays
  // 'setting.memory-scope-personal'.
  const capacityWord = word === 'space' ? 'shared' : word;

  // Both switches show the stored value and hold none themselves. Comparing with `true` makes a
  // missing scope state read as off and keeps `checked` a boolean, so the switches remain
  // controlled; they are disabled then, too. Organising needs at least two saved notes, and below
  // that the description changes along with the button.
  return (
    <SettingsRowGroup>
      <SettingsRow
        title={t('setting.memory-auto-title')}
        description={t(`setting.memory-${word}-auto-description`)}
        action={
          isFirstLoad ? (
            <Placeholder label={t('setting.memory-auto-loading')} className="h-6 w-11" />
          ) : (
            <Switch
              aria-label={t('setting.memory-auto-title')}
              disabled={!scopeState}
              checked={scopeState?.capture_enabled === true}
              onCheckedChange={(isOn) => void editor.changeSetting('capture_enabled', isOn)}
            />
          )
        }
      />
      <SettingsRow
        title={useTitle}
        description={t(`setting.memory-${word}-use-description`)}
        action={
          isFirstLoad ? (
            <Placeholder label={t('setting.memory-use-loading')} className="h-6 w-11" />
          ) : (
            <Switch
              aria-label={useTitle}
              disabled={!scopeState}
              checked={scopeState?.use_enabled === true}
              onCheckedChange={(isOn) => void editor.changeSetting('use_enabled', isOn)}
            />
          )
        }
      />
      <SyncRow editor={editor} isFirstLoad={isFirstLoad} savedCount={savedCount} />
      <SettingsRow
        title={t('setting.memory-capacity-title')}
        description={t('setting.memory-capacity-description', {
          scope: t(`setting.memory-scope-${capacityWord}`),
        })}
        actionClassName="w-56"
        action={
          isFirstLoad ? (
            <Placeholder className="h-6 w-full" />
          ) : (
            <div className="flex w-full flex-col gap-ds-6">
              <Progress
                value={capacityPercent(tokens, limit)}
                aria-label={t('setting.memory-storage-used')}
              />
              <div className="flex flex-wrap justify-between gap-x-ds-8 text-ds-ink-muted-default text-ds-text-meta">
                <span>
                  {t('setting.memory-capacity-percent-full', {
                    capacity: capacityPercent(tokens, limit),
                  })}
                </span>
                <span>
                  {t('setting.memory-capacity-token-count', { current: tokens, count: limit })}
                </span>
              </div>
            </div>
          )
        }
      />
      <SettingsRow
        title={t('setting.memory-organise-title')}
        description={t(
          savedCount < 2
            ? 'setting.memory-organise-unavailable-description'
            : 'setting.memory-organise-description',
        )}
        action={
          isFirstLoad ? (
            <Placeholder className="h-7 w-20" />
          ) : (
            <Button
              variant="secondary"
              size="sm"
              disabled={savedCount < 2}
              isBusy={loading}
              onClick={() =>
                void editor.act('organize', () => consolidateMemoryScope(scope), toast.error)
              }
            >
              {t('setting.memory-organise-action')}
            </Button>
          )
        }
      />
    </SettingsRowGroup>
  );
}

/**
 * Each pair holds the row's description first and the button's text second, and SyncRow relies on
 * this order when it takes them apart.
 */
const WAITING_TEXTS = {
  pending: ['setting.memory-sync-waiting', 'setting.memory-sync-pending'],
  blocked: ['setting.memory-sync-blocked', 'setting.memory-sync-needs-attention'],
  unavailable: ['setting.memory-sync-status-unavailable', 'setting.memory-sync-unavailable'],
} as const;

interface SyncRowProps {
  editor: MemoryEditor;
  isFirstLoad: boolean;
  savedCount: number;
}

/**
 * Has three forms: placeholders, a badge when everything is synced, and otherwise a text with a
 * button.
 */
function SyncRow({ editor, isFirstLoad, savedCount }: SyncRowProps) {
  const { t } = useTranslation();
  // Selects one field, so other changes in the store don't render this row by themselves.
  const state = useStore(editor.store, ({ syncState }) => syncState);
  const title = t('setting.memory-sync-title');
  // Comes first, because a sync state read before the first load would be shown as 'unavailable'
  // unless it happened to be one of the known ones.
  if (isFirstLoad) {
    return (
      <SettingsRow
        title={title}
        description={<Placeholder className="my-1 h-3 w-48" />}
        action={<Placeholder className="h-7 w-20" />}
      />
    );
  }
  // A scope without saved notes gets a text of its own here, but the same badge.
  if (state === 'synced') {
    return (
      <SettingsRow
        title={title}
        description={t(
          savedCount === 0 ? 'setting.memory-sync-empty' : 'setting.memory-sync-current',
        )}
        action={
          <Badge variant="secondary" tone="success" size="sm">
            <Check aria-hidden className="size-icon-xs" />
            {t('setting.memory-sync-synced')}
          </Badge>
        }
      />
    );
  }
  // Any other state, a missing one included, falls back to 'unavailable', so the lookup finds a
  // pair in every case. 'pending' gives 'setting.memory-sync-waiting' as the description and
  // 'setting.memory-sync-pending' on the button.
  const [description, action] =
    WAITING_TEXTS[state === 'pending' || state === 'blocked' ? state : 'unavailable'];
  // Whatever its text says, the button does the same in all three cases: it has the editor load
  // again.
  return (
    <SettingsRow
      title={title}
      description={t(description)}
      action={
        <Button variant="secondary" size="sm" onClick={() => void editor.reload()}>
          {t(action)}
        </Button>
      }
    />
  );
}
