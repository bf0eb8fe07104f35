/*
 * Shows the notes of one given scope, or lets the user choose among their own, those of spaces and
 * those of projects. With a fixed scope the editor appears directly. Otherwise the selected tab
 * decides: the user's own notes open in the editor at once, while spaces and projects go through a
 * directory first.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MemoryScope, MemoryScopeType } from '#api/memory.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import {
  SettingsRow,
  SettingsRowGroup,
  SettingsSectionPage,
} from '#page/kit/components/settings-layout.tsx';
import { Tabs, TabsContent, TabsList, TabsTrigger } from '#page/kit/components/tabs.tsx';
import { toScope } from './memory-api.ts';
import { MemoryScopeDirectory } from './memory-scope-directory.tsx';
import { MemoryScopeEditor } from './memory-scope-editor.tsx';
import { SCOPE_NAMES } from './scope-texts.ts';

/**
 * The label has an effect only together with `fixedScope`.
 */
export interface MemoryCenterProps {
  /** Shows the notes of this scope only. */
  fixedScope?: MemoryScope;
  /** The name of a session. */
  fixedScopeLabel?: string;
}

/** What the agents remember: of one scope, or of all that the user has. */
export default function MemoryCenter({ fixedScope, fixedScopeLabel }: MemoryCenterProps) {
  // The hooks are in `AllScopes`, so this early return skips none of them.
  if (!fixedScope) return <AllScopes />;
  const { scope_type, scope_id } = fixedScope;
  // The key gives each scope an editor component of its own; without it, React would keep the
  // state of the former scope when `fixedScope` changes.
  return (
    <SettingsSectionPage className="pt-0">
      <MemoryScopeEditor
        key={`${scope_type}:${scope_id}`}
        scope={fixedScope}
        sessionName={fixedScopeLabel}
      />
    </SettingsSectionPage>
  );
}

function AllScopes() {
  const { t } = useTranslation();
  // Null if no user is known. The user's tab then shows a hint in place of the editor, as there is
  // no id to make a scope from.
  const userId = useAuthStore((state) => state.user_id);
  const [type, setType] = useState<MemoryScopeType>('user');
  // The single panel takes the selected type as its value, so it belongs to whichever tab is
  // active. The cast holds because the triggers offer just the three values listed below.
  return (
    <Tabs value={type} onValueChange={(value) => setType(value as MemoryScopeType)}>
      <SettingsSectionPage>
        <SettingsRowGroup>
          <SettingsRow
            title={t('setting.memory-scope-title')}
            description={t('setting.memory-scope-description')}
            action={
              <TabsList aria-label={t('setting.memory-scope-title')}>
                {(['user', 'space', 'project'] as const).map((one) => (
                  <TabsTrigger key={one} value={one}>
                    {t(SCOPE_NAMES[one])}
                  </TabsTrigger>
                ))}
              </TabsList>
            }
          />
        </SettingsRowGroup>
        <TabsContent value={type} className="mt-0">
          {type !== 'user' && <MemoryScopeDirectory key={type} scopeType={type} />}
          {type === 'user' && userId !== null && (
            <MemoryScopeEditor key={userId} scope={toScope('user', String(userId))} />
          )}
          {type === 'user' && userId === null && (
            <SettingsRowGroup>
              <SettingsRow
                title={t('setting.memory-saved-title')}
                description={t('setting.memory-select-scope-description', {
                  scope: t(SCOPE_NAMES.user),
                })}
              />
            </SettingsRowGroup>
          )}
        </TabsContent>
      </SettingsSectionPage>
    </Tabs>
  );
}
