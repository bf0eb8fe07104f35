/*
 * Assembles the settings page for one Space and one user, and ties the life of the draft to that
 * of the component. The outer component checks that both exist, and the inner one creates a single
 * editing object that all sections share. Mounting loads the draft and registers guards against
 * losing changes; unmounting removes the guards and saves or abandons the draft. Until the
 * document is loaded, either the loading placeholder or the failure is shown.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import type { User } from '#api/user.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { useCurrentUser } from '#page/foundation/account/current-user.ts';
import { registerPendingSaveGuard } from '#page/foundation/pending-save.ts';
import { isPlaceholderSpace, PROFILE_MARK } from '#page/foundation/spaces/listed-spaces.ts';
import { spaceDisplayName } from '#page/foundation/spaces/space-names.ts';
import { getSpaceStore, useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { SettingsSectionLoading } from '#page/kit/components/settings-layout.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { CollectionSection } from './collection-section.tsx';
import { IdentitySection } from './identity-section.tsx';
import { ModelSection } from './model-section.tsx';
import { createProfileDraft } from './profile-draft.ts';
import { createProfileEditing, type ProfileEditing } from './profile-editing.ts';
import { ResourcePanel } from './resource-panel.tsx';
import { SectionNavigation } from './section-navigation.tsx';
import { SPACE_SETTINGS_SECTIONS } from './sections.ts';
import { FailureLine, StatusRows } from './status-rows.tsx';

/** The settings of a Space's agents. */
export default function WorkspaceConfigurationEditor({ spaceId }: { spaceId: string }) {
  const { t } = useTranslation();
  // Undefined means that the store has no such Space. An empty name passes this check and is left
  // to `spaceDisplayName`.
  const name = useSpaceStore(({ spaces }) => spaces[spaceId]?.name);
  const user = useCurrentUser();
  if (name === undefined)
    return <Notice>{t('layout.workspace-configuration-select-space')}</Notice>;
  if (!user) return <Notice>{t('layout.workspace-configuration-sign-in')}</Notice>;
  // The key makes React build a new editor when the Space or the user changes. `useProfileEditing`
  // depends on this, as it creates its draft once from the first props.
  return (
    <ProfileEditor
      key={`${spaceId} ${user.email}`}
      spaceId={spaceId}
      name={spaceDisplayName(name, t)}
      user={user}
    />
  );
}

function Notice({ children }: { children: string }) {
  return <p className="py-16 text-center text-ds-ink-muted-default">{children}</p>;
}

interface ProfileEditorProps {
  spaceId: string;
  name: string;
  user: User;
}

function ProfileEditor({ spaceId, name, user }: ProfileEditorProps) {
  const { t } = useTranslation();
  const editing = useProfileEditing({ spaceId, name, user });
  const { store } = editing.draft;
  // Booleans instead of the whole state, so that this component and all its sections don't render
  // at each keystroke.
  const isLoaded = useStore(store, ({ document }) => document !== null);
  // Replaces the loading placeholder if the first load fails; the failure line above then stands
  // alone.
  const hasFailed = useStore(store, ({ error }) => error !== null);
  const isPanelOpen = useStore(editing.store, ({ editor }) => editor !== null);
  return (
    <div className="@container flex items-start gap-ds-16 pb-16">
      <SectionNavigation editing={editing} />
      <div className="relative flex min-w-0 flex-1 flex-col gap-6">
        {isLoaded && <ResourcePanel editing={editing} />}
        {/* Stays in view, because the edit that failed may be far below. The panel would hide it. */}
        {!isPanelOpen && (
          <FailureLine editing={editing} className="sticky top-14 z-5 shadow-floating" />
        )}
        {isLoaded ? (
          <>
            <StatusRows editing={editing} />
            <IdentitySection editing={editing} />
            <ModelSection editing={editing} />
            {SPACE_SETTINGS_SECTIONS.map(
              ({ id, kind }) =>
                kind && <CollectionSection key={id} id={id} kind={kind} editing={editing} />,
            )}
          </>
        ) : (
          !hasFailed && (
            <SettingsSectionLoading
              label={t('layout.workspace-configuration-loading')}
              rows={5}
              className="py-0"
            />
          )
        )}
      </div>
    </div>
  );
}

function useProfileEditing({ spaceId, name, user }: ProfileEditorProps): ProfileEditing {
  // The function form creates the draft at the first render only. The same object must last as
  // long as the component, because it holds the unsaved changes.
  const [editing] = useState(() =>
    createProfileEditing(createProfileDraft({ spaceId, spaceName: name, user })),
  );
  const { draft } = editing;

  // Depends on the draft alone, which doesn't change, so the cleanup below runs at unmounting and
  // not when the Space gets another name.
  useEffect(() => {
    void draft.reload();
    const stopGuarding = registerPendingSaveGuard(draft);
    const keepPage = (event: BeforeUnloadEvent) => {
      // Makes the browser ask before the page is closed or reloaded, and lets it go without a
      // question if nothing is pending.
      if (draft.hasPendingChanges()) event.preventDefault();
    };
    window.addEventListener('beforeunload', keepPage);
    return () => {
      stopGuarding();
      window.removeEventListener('beforeunload', keepPage);
      // A deleted Space needs no save. After a sign-out the Spaces are missing too, but changes must be
      // saved.
      const isSameUser = getAuthStore().email === draft.user.email;
      // Both conditions are needed: the Space must be gone while the same user is still signed in.
      // With another user or none, its absence says nothing about a deletion, and the draft goes
      // on to be saved.
      if (isSameUser && !getSpaceStore().getSpaceById(draft.spaceId)) return draft.abandon();
      // The browser's back button can't be held up.
      void draft.leave().then((isSaved) => {
        // The component is gone by now, so the failure is told in a toast, with the text from
        // `translate` rather than from the hook.
        if (!isSaved) toast.error(translate('setting.failed-to-save-configuration'));
      });
    };
  }, [draft]);
  // Tells the draft of a name that changed after it was created. `void` keeps the effect from
  // returning the result, which React would take for a cleanup function.
  useEffect(() => void draft.renameSpace(name), [draft, name]);
  useKeptSpace(spaceId, draft);
  return editing;
}

/** Marks a placeholder Space as used, so that it isn't removed together with its profile. */
function useKeptSpace(spaceId: string, { store }: ProfileEditing['draft']): void {
  // Turns true when a draft is stored, so opening the settings of a Space without one doesn't mark
  // it.
  const hasProfile = useStore(store, ({ draft }) => draft?.persisted === true);
  useEffect(() => {
    // Read at the moment of the effect and not subscribed to, so that other updates of Spaces
    // don't repeat the request.
    const { getSpaceById, updateSpaceOnServer } = getSpaceStore();
    const space = hasProfile && getSpaceById(spaceId);
    if (!space || !isPlaceholderSpace(space)) return;
    // The Space's other metadata is sent along with the mark. A failure is merely logged, because
    // the user's own changes don't depend on it.
    updateSpaceOnServer(spaceId, { metadata: { ...space.metadata, [PROFILE_MARK]: true } }).catch(
      (error) => console.warn('The Space could not be marked as used:', error),
    );
  }, [hasProfile, spaceId]);
}
