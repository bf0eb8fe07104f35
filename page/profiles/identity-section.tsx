/*
 * Shows four settings rows that edit the name, approval mode and git options of the profile.
 * Values are read from the draft's store, and edits go back through `editing.change` as functions
 * of the current document, after which the store's update renders the rows again. There is no
 * local state or submit step, so typing in the name field changes the draft with each keystroke.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import { approvalModeNames } from '#page/foundation/spaces/approval-modes.ts';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { SettingsRow } from '#page/kit/components/settings-layout.tsx';
import { Switch } from '#page/kit/components/switch.tsx';
import type { ProfileEditing } from './profile-editing.ts';
import { ProfileSection } from './profile-section.tsx';

/**
 * `as const` keeps the exact words, which are both the stored values and the endings of the
 * translation keys.
 */
const REMOTE_POLICIES = ['deny', 'prompt', 'allow'] as const;

const CHOICE_LOOK = {
  variant: 'secondary',
  size: 'sm',
  wrapperClassName: 'w-fit min-w-72 max-w-full',
} as const;

type Spec = WorkspaceConfiguration['spec'];

/** The profile's name, and the permissions of its agents. */
export function IdentitySection({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  const { store } = editing.draft;
  // Three narrow selectors instead of one for the document: a new name replaces `metadata` but
  // leaves `permissions` and `git` as they are, and edits elsewhere in the profile don't render
  // this section again.
  const metadata = useStore(store, ({ document }) => document?.metadata);
  const permissions = useStore(store, ({ document }) => document?.spec.permissions);
  const git = useStore(store, ({ document }) => document?.spec.git);
  // The document is null until the profile is loaded. This check has to come after the hooks,
  // which must run in the same order on each render.
  if (!metadata || !permissions || !git) return null;

  const changeMetadata = (name: string) =>
    editing.change((document) => ({ ...document, metadata: { ...document.metadata, name } }));
  // Merges only the top level of the spec, so `change` must spread the nested object itself.
  // Returning `{ git: { enabled } }` alone would lose `remotePolicy`.
  const changeSpec = (change: (spec: Spec) => Partial<Spec>) =>
    editing.change((document) => ({
      ...document,
      spec: { ...document.spec, ...change(document.spec) },
    }));
  // A row's id serves as the key into `controls`, as the React key and as part of the translation
  // keys. The order here is the order on screen.
  const rows = ['profile-name', 'approval-mode', 'git-enabled', 'remote-policy'] as const;
  // The record type demands a control for each row. They are functions because the row's title is
  // also the control's accessible name.
  const controls: Record<(typeof rows)[number], (label: string) => ReactNode> = {
    'profile-name': (label) => (
      <div className="w-72 max-w-full">
        <Input
          aria-label={label}
          size="sm"
          value={metadata.name}
          onChange={({ target }) => changeMetadata(target.value)}
        />
      </div>
    ),
    'approval-mode': (label) => (
      <ChoiceField
        {...CHOICE_LOOK}
        aria-label={label}
        value={permissions.profile}
        options={Object.entries(approvalModeNames(t)).map(([id, label]) => ({ id, label }))}
        onChange={(profile) =>
          changeSpec((spec) => ({ permissions: { ...spec.permissions, profile } }))
        }
      />
    ),
    'git-enabled': (label) => (
      <Switch
        aria-label={label}
        checked={git.enabled}
        onCheckedChange={(enabled) => changeSpec((spec) => ({ git: { ...spec.git, enabled } }))}
      />
    ),
    'remote-policy': (label) => (
      <ChoiceField
        {...CHOICE_LOOK}
        aria-label={label}
        value={git.remotePolicy}
        options={REMOTE_POLICIES.map((id) => ({
          id,
          label: t(`layout.workspace-configuration-remote-policy-${id}`),
        }))}
        onChange={(remotePolicy) => changeSpec((spec) => ({ git: { ...spec.git, remotePolicy } }))}
      />
    ),
  };
  return (
    <ProfileSection
      id="space-settings-identity"
      label={t('layout.workspace-configuration-section-identity')}
    >
      {rows.map((row) => {
        const label = t(`layout.workspace-configuration-${row}`);
        return (
          <SettingsRow
            key={row}
            title={label}
            description={t(`layout.workspace-configuration-${row}-description`)}
            action={controls[row](label)}
          />
        );
      })}
    </ProfileSection>
  );
}
