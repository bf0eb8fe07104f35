/*
 * Asks for confirmation and then deletes a skill through the skills store. The skill doubles as
 * the open state, so the parent closes the dialog by setting it to null.
 */
import { useTranslation } from 'react-i18next';
import { answerInTime } from '#page/foundation/requests/answer-in-time.ts';
import { DeletionDialog } from '#page/kit/components/deletion-dialog.tsx';
import { getSkillsStore, type SkillRecord } from '../skills-store.ts';

interface DeleteSkillDialogProps {
  /** Null: closed. */
  skill: SkillRecord | null;
  onClose: () => void;
  onDeleted: (skill: SkillRecord) => void;
}

export function DeleteSkillDialog({ skill, onClose, onDeleted }: DeleteSkillDialogProps) {
  const { t } = useTranslation();
  return (
    <DeletionDialog
      isOpen={skill !== null}
      title={t('agents.delete-skill')}
      message={t('agents.delete-skill-confirmation', { name: skill?.name ?? '' })}
      confirmText={t('layout.delete')}
      remove={async () => {
        // The store expects the id of the record, without the `global:` prefix of library entries.
        if (skill) await answerInTime(getSkillsStore().deleteSkill(skill.id));
      }}
      successText={t('agents.skill-deleted-success')}
      failureText={t('agents.library-delete-failed')}
      onDeleted={() => {
        // The parent gets the record before it is asked to close, which clears the skill.
        if (skill) onDeleted(skill);
        onClose();
      }}
      onClose={onClose}
    />
  );
}
