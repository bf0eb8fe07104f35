import { MoreHorizontal, Pencil, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { Button } from '#page/kit/components/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { deleteSpace } from '#page/run-engine/control/index.ts';

interface SpaceActionsMenuProps {
  space: Space;
  /** The Space's name as shown next to the menu. */
  name: string;
  onRename: (space: Space) => void;
  onDelete: (space: Space) => void;
}

export function SpaceActionsMenu({ space, name, onRename, onDelete }: SpaceActionsMenuProps) {
  const { t } = useTranslation();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="xs"
          buttonContent="icon-only"
          buttonRadius="full"
          aria-label={t('layout.more-actions-for', { name })}
          className="data-[state=open]:bg-ds-neutral-strong-default"
        >
          <MoreHorizontal aria-hidden />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" sideOffset={6}>
        <DropdownMenuItem onSelect={() => onRename(space)}>
          <Pencil aria-hidden />
          {t('layout.spaces-rename-space')}
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem className="text-ds-error-text" onSelect={() => onDelete(space)}>
          <Trash2 aria-hidden />
          {t('layout.delete')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface SpaceDialogProps {
  /** The dialog is open while this is set. */
  space: Space | null;
  onClose: () => void;
}

export function RenameSpaceDialog({ space, onClose }: SpaceDialogProps) {
  const { t } = useTranslation();
  const [asked, setAsked] = useState(space);
  const [name, setName] = useState('');
  const [isRenaming, setIsRenaming] = useState(false);
  if (space !== asked) {
    setAsked(space);
    if (space) setName(space.name.trim());
  }
  const canSave = name.trim() !== '' && !isRenaming;

  async function rename(): Promise<void> {
    if (!space || !canSave) return;
    setIsRenaming(true);
    try {
      await answerInTime(getSpaceStore().renameSpaceOnServer(space.id, name.trim()));
      toast.success(t('layout.spaces-rename-success'));
      onClose();
    } catch (error) {
      console.warn('Failed to rename Space:', error);
      toast.error(t('layout.spaces-rename-failed'));
    } finally {
      setIsRenaming(false);
    }
  }

  return (
    <AlertDialog
      isOpen={space !== null}
      title={t('layout.spaces-rename-title')}
      confirmText={t('layout.save')}
      confirmVariant="primary"
      confirmDisabled={!canSave}
      onConfirm={() => void rename()}
      onClose={onClose}
    >
      <Input
        autoFocus
        aria-label={t('layout.spaces-rename-placeholder')}
        placeholder={t('layout.spaces-rename-placeholder')}
        value={name}
        onChange={(event) => setName(event.target.value)}
        onEnter={() => void rename()}
      />
    </AlertDialog>
  );
}

export function DeleteSpaceDialog({ space, onClose }: SpaceDialogProps) {
  const { t } = useTranslation();
  const [isDeleting, setIsDeleting] = useState(false);

  async function remove(): Promise<void> {
    if (!space || isDeleting) return;
    setIsDeleting(true);
    try {
      await answerInTime(deleteSpace(space.id));
    } catch (error) {
      console.warn('Failed to delete Space:', error);
      toast.error(t('layout.spaces-delete-failed'));
    } finally {
      setIsDeleting(false);
    }
  }

  return (
    <AlertDialog
      isOpen={space !== null}
      title={t('layout.delete')}
      message={t('layout.delete-space-confirmation')}
      confirmText={t('layout.delete')}
      confirmDisabled={isDeleting}
      onConfirm={() => void remove()}
      onClose={onClose}
    />
  );
}
