import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { getSkillsStore, type SkillRecord } from '../skills-store.ts';

interface DeleteSkillDialogProps {
  open: boolean;
  skill: SkillRecord | null;
  /** It has been deleted. */
  onConfirm: () => void;
  onCancel: () => void;
}

export function DeleteSkillDialog({ open, skill, onConfirm, onCancel }: DeleteSkillDialogProps) {
  const { t } = useTranslation();
  const [isDeleting, setIsDeleting] = useState(false);
  // The question closes itself right after the answer, when no new state has been rendered yet.
  const isBusy = useRef(false);

  async function deleteSkill(): Promise<void> {
    if (!skill || isBusy.current) return;
    isBusy.current = true;
    setIsDeleting(true);
    try {
      await getSkillsStore().deleteSkill(skill.id);
      toast.success(t('agents.skill-deleted-success'));
      onConfirm();
    } catch {
      toast.error(t('agents.library-delete-failed'));
    } finally {
      isBusy.current = false;
      setIsDeleting(false);
    }
  }

  return (
    <AlertDialog
      isOpen={open}
      onClose={() => isBusy.current || onCancel()}
      onConfirm={() => void deleteSkill()}
      title={t('agents.delete-skill')}
      message={t('agents.delete-skill-confirmation', { name: skill?.name ?? '' })}
      confirmText={t('layout.delete')}
      confirmDisabled={isDeleting}
    />
  );
}
