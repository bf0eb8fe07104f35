import { useTranslation } from 'react-i18next';
import { DeletionDialog } from '#page/kit/components/deletion-dialog.tsx';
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
  return (
    <DeletionDialog
      isOpen={open}
      title={t('agents.delete-skill')}
      message={t('agents.delete-skill-confirmation', { name: skill?.name ?? '' })}
      confirmText={t('layout.delete')}
      remove={async () => {
        if (skill) await getSkillsStore().deleteSkill(skill.id);
      }}
      successText={t('agents.skill-deleted-success')}
      failureText={t('agents.library-delete-failed')}
      onDeleted={onConfirm}
      onClose={onCancel}
    />
  );
}
