/*
 * Offers to rename or delete a Space and carries it out. Choosing an action in the menu changes
 * nothing yet: it hands the Space to one of the SpaceDialogs functions, and each dialog is open
 * while it is given a Space. Renaming goes through the Space store and deletion through
 * `deleteSpace` of the run engine; both wait for the answer and report a failure in a toast.
 */
import { Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DeletionWithAutomations } from '#page/automations/index.ts';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { isLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import { isUntitledSpaceTitle } from '#page/foundation/spaces/space-names.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { deleteSpace } from '#page/run-engine/control/index.ts';
import { ItemMenu, type MenuAction, useItemMenu } from './item-menu.tsx';
import { RenameDialog } from './rename-dialog.tsx';
import { spaceOfAutomation } from './space-sessions.ts';

/** Each function opens a dialog. */
export interface SpaceDialogs {
  renameSpace: (space: Space) => void;
  deleteSpace: (space: Space) => void;
}

/**
 * Takes `t` as an argument and uses no hooks, so it can be called whenever a menu asks for its
 * actions, outside rendering rules.
 */
export function listSpaceActions(space: Space, dialogs: SpaceDialogs, t: Translate): MenuAction[] {
  // Such Spaces keep both actions in view, but disabled.
  const isDisabled = space.status !== 'active' || isLegacySpace(space);
  return [
    {
      label: t('layout.spaces-rename-space'),
      icon: Pencil,
      onSelect: () => dialogs.renameSpace(space),
      isDisabled,
    },
    {
      label: t('layout.delete'),
      icon: Trash2,
      onSelect: () => dialogs.deleteSpace(space),
      isDisabled,
      isDestructive: true,
    },
  ];
}

interface SpaceActionsMenuProps {
  space: Space;
  /** The Space's name as shown next to the menu. */
  name: string;
  dialogs: SpaceDialogs;
}

export function SpaceActionsMenu({ space, name, dialogs }: SpaceActionsMenuProps) {
  const { t } = useTranslation();
  // Each SpaceActionsMenu has its own open state, because the hook runs once per render of this
  // component. The list is passed as a function, so the actions aren't built while the menu is
  // closed.
  return (
    <ItemMenu
      label={t('layout.more-actions-for', { name })}
      menu={useItemMenu()}
      listActions={() => listSpaceActions(space, dialogs, t)}
    />
  );
}

interface SpaceDialogProps {
  /** The dialog is open while this is set. */
  space: Space | null;
  onClose: () => void;
}

export function RenameSpaceDialog({ space, onClose }: SpaceDialogProps) {
  const { t } = useTranslation();
  // An unnamed Space gives '' and no Space gives undefined. The difference matters: '' opens the
  // dialog with an empty field, undefined closes it.
  return (
    <RenameDialog
      currentName={space ? ownName(space, t) : undefined}
      title={t('layout.spaces-rename-title')}
      placeholder={t('layout.spaces-rename-placeholder')}
      rename={async (name) => {
        // A rejection passes on to RenameDialog, which shows the failure text and stays open.
        if (space) await getSpaceStore().renameSpaceOnServer(space.id, name);
      }}
      successText={t('layout.spaces-rename-success')}
      failureText={t('layout.spaces-rename-failed')}
      onClose={onClose}
    />
  );
}

/** Empty until the user has named the Space. */
function ownName({ name }: Space, t: Translate): string {
  // Showing the placeholder title as text to edit would make it look like a chosen name. Otherwise
  // " Tea " becomes "Tea".
  return isUntitledSpaceTitle(name, t) ? '' : name.trim();
}

interface DeleteSpaceDialogProps extends SpaceDialogProps {
  onDeleted?: (space: Space) => void;
}

/**
 * This component runs the deletion, while DeletionWithAutomations asks for the confirmation and is
 * handed onClose. `remove` itself doesn't call onClose.
 */
export function DeleteSpaceDialog({ space, onClose, onDeleted }: DeleteSpaceDialogProps) {
  const { t } = useTranslation();
  const [isDeleting, setIsDeleting] = useState(false);

  async function remove(): Promise<void> {
    // Refuses a second deletion while the first is under way, and narrows `space` for the calls
    // below.
    if (!space || isDeleting) return;
    setIsDeleting(true);
    try {
      await answerInTime(deleteSpace(space.id));
      // Reached just after a successful deletion. `space` is the one from the render in which the
      // user confirmed, even if the prop has changed during the wait.
      onDeleted?.(space);
    } catch (error) {
      console.warn('Failed to delete Space:', error);
      toast.error(t('layout.spaces-delete-failed'));
    } finally {
      // Runs after a failure as well, so that the deletion can be confirmed again.
      setIsDeleting(false);
    }
  }

  // An automation counts as the Space's own if spaceOfAutomation resolves it to this Space's id.
  // The project index is read from the store at each call, so it is as current as the store.
  return (
    <DeletionWithAutomations
      isOpen={space !== null}
      isTheirs={(automation) =>
        spaceOfAutomation(automation, getSpaceStore().projectIdIndex) === space?.id
      }
      title={t('layout.delete')}
      message={t('layout.delete-space-confirmation')}
      confirmText={t('layout.delete')}
      confirmDisabled={isDeleting}
      onConfirm={() => void remove()}
      onClose={onClose}
    />
  );
}
