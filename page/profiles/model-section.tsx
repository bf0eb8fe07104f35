/*
 * Lists the profile's models as editable rows, with a button that adds one. The section reads the
 * models from the draft's store, and the rows send edits through `editing.change` with the
 * functions for model profiles, so the new document flows back as props. Only the name field has
 * state of its own, because a name is a key and half-typed text may not be usable as one.
 */
import { Plus, Trash2 } from 'lucide-react';
import { memo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { ModelProfile } from '#api/workspace-configuration.ts';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { SettingsRow } from '#page/kit/components/settings-layout.tsx';
import { humanizeReference } from './document.ts';
import {
  addModelProfile,
  changeModelProfile,
  DEFAULT_PROFILE,
  removeModelProfile,
  renameModelProfile,
} from './model-profiles.ts';
import type { ProfileEditing } from './profile-editing.ts';
import { ProfileSection } from './profile-section.tsx';
import { applicableName, asKey } from './resource-editor.ts';

/**
 * The keys are the stored values and the words complete the translation key: `xhigh` is shown with
 * `layout.thinking-effort-extra-high`.
 */
const EFFORTS = {
  low: 'low',
  medium: 'medium',
  high: 'high',
  xhigh: 'extra-high',
  max: 'max',
} as const;

/** The models that the profile's agents can be given. */
export function ModelSection({ editing }: { editing: ProfileEditing }) {
  const { t } = useTranslation();
  // Undefined until the document is loaded. The section then shows its title and button, but no
  // rows.
  const models = useStore(editing.draft.store, ({ document }) => document?.spec.models);
  return (
    <ProfileSection
      id="space-settings-model"
      label={t('layout.workspace-configuration-model-title')}
    >
      <SettingsRow
        title={t('layout.workspace-configuration-model-title')}
        description={t('layout.workspace-configuration-model-description')}
        action={
          <Button variant="secondary" size="sm" onClick={() => editing.change(addModelProfile)}>
            <Plus aria-hidden />
            {t('layout.workspace-configuration-add-model-profile')}
          </Button>
        }
      />
      {Object.entries(models ?? {}).map(([name, profile], index) => (
        // The row in which the name is being changed must stay.
        // biome-ignore lint/suspicious/noArrayIndexKey: a new name keeps its place.
        <ModelRow key={index} name={name} profile={profile} editing={editing} />
      ))}
    </ProfileSection>
  );
}

interface ModelRowProps {
  name: string;
  profile: ModelProfile;
  editing: ProfileEditing;
}

/**
 * `memo` pays off because changing one profile leaves the other profile objects as they were, so
 * typing a model reference doesn't render the other rows as long as `editing` stays the same.
 */
const ModelRow = memo(function ModelRow({ name, profile, editing }: ModelRowProps) {
  const { t } = useTranslation();
  // The default profile gets a fixed name field and no remove button, which is what keeps it from
  // being renamed or removed here.
  const isDefault = name === DEFAULT_PROFILE;
  // Applies to the latest document and not to the rendered one, so quick successive edits don't
  // undo each other.
  const change = (changed: Partial<ModelProfile>) =>
    editing.change((document) => changeModelProfile(document, name, changed));
  return (
    <SettingsRow
      title={<bdi>{isDefault ? t('layout.default') : humanizeReference(name)}</bdi>}
      description={t(
        `layout.workspace-configuration-model-profile-${isDefault ? 'inherited' : 'assignable'}`,
      )}
    >
      <div className="grid @xl:grid-cols-[1fr_1fr_9rem_2rem] items-end gap-ds-12">
        <NameField name={name} isFixed={isDefault} editing={editing} />
        <Input
          size="sm"
          dir="ltr"
          title={t('layout.workspace-configuration-model-reference')}
          aria-label={t('layout.workspace-configuration-model-reference-label', { profile: name })}
          spellCheck={false}
          value={profile.modelRef}
          onChange={({ target }) => change({ modelRef: target.value })}
        />
        <ChoiceField
          size="sm"
          variant="secondary"
          wrapperClassName="w-full"
          title={t('layout.workspace-configuration-thinking-effort')}
          aria-label={t('layout.workspace-configuration-thinking-effort-label', { profile: name })}
          value={profile.thinkingEffort}
          options={Object.entries(EFFORTS).map(([id, word]) => ({
            id,
            label: t(`layout.thinking-effort-${word}`),
          }))}
          onChange={(thinkingEffort) => change({ thinkingEffort })}
        />
        {!isDefault && (
          <IconButton
            size="sm"
            label={t('layout.workspace-configuration-remove-model-profile', { profile: name })}
            onClick={() => editing.change((document) => removeModelProfile(document, name))}
          >
            <Trash2 aria-hidden />
          </IconButton>
        )}
      </div>
    </SettingsRow>
  );
});

interface NameFieldProps extends Pick<ModelRowProps, 'name' | 'editing'> {
  isFixed: boolean;
}

/** Keeps what is typed, while the profile takes only names that are free. */
function NameField({ name, isFixed, editing }: NameFieldProps) {
  const { t } = useTranslation();
  // Null while nobody types, and then the field follows `name`. `opened` is the name the profile
  // had at the first keystroke.
  const [typed, setTyped] = useState<{ text: string; opened: string } | null>(null);
  const text = typed?.text ?? name;

  // A keystroke always updates the field, but renames the profile only if `applicableName` yields
  // a name other than the current one. The agents follow each rename at once.
  function type(next: string): void {
    // Must come from the earlier state if there is one, since `name` may already have changed with
    // previous keystrokes.
    const opened = typed?.opened ?? name;
    setTyped({ text: next, opened });
    // Read from the store at the time of the event, so that the check for free names doesn't rely
    // on the last render.
    const { document } = editing.draft.store.getState();
    // The profile's own name is left out, as it would otherwise count as taken by another.
    const others = Object.keys(document?.spec.models ?? {}).filter((one) => one !== name);
    const newName = applicableName(asKey(next), { opened, current: name, others });
    if (newName === name) return;
    editing.change((latest) => renameModelProfile(latest, name, newName));
  }
  // The error state means that the text differs from the name in the document. Leaving the field
  // discards such text and shows the name that was last applied.
  return (
    <Input
      size="sm"
      title={t('layout.workspace-configuration-model-profile-name')}
      disabled={isFixed}
      spellCheck={false}
      state={text === name ? 'default' : 'error'}
      value={text}
      onChange={({ target }) => type(target.value)}
      onBlur={() => setTyped(null)}
    />
  );
}
