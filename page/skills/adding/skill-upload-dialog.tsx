/*
 * Shows one dialog with either the form for writing a skill or the one for uploading it, depending
 * on the mode, and owns the question about replacing a skill. The question stands beside the
 * dialog and not in it: the file form closes the dialog at a conflict and then still waits for the
 * answer.
 */
import { useTranslation } from 'react-i18next';
import { Dialog, DialogContent, DialogHeader } from '#page/kit/components/dialog.tsx';
import type { SkillDialogMode } from '../library/skills-library.ts';
import { SkillFileForm } from './skill-file-form.tsx';
import { SkillTextForm } from './skill-text-form.tsx';
import { useReplaceQuestion } from './use-replace-question.tsx';

interface SkillUploadDialogProps {
  /** Whether the skill comes from a file or is written here. Null: closed. */
  mode: SkillDialogMode | null;
  onClose: () => void;
  /** Called when the user wants to write the skill instead. */
  onWrite: () => void;
  onPackageWritten: () => void;
}

export default function SkillUploadDialog({
  mode,
  onClose,
  onWrite,
  onPackageWritten,
}: SkillUploadDialogProps) {
  const { t } = useTranslation();
  const { ask, question } = useReplaceQuestion();
  const isCreating = mode === 'create';
  // Both forms get the same callbacks, and finishing a form is the same to the caller as
  // dismissing the dialog.
  const form = { mayReplace: ask, onPackageWritten, onDone: onClose };
  return (
    <>
      <Dialog open={mode !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
        <DialogContent
          size={isCreating ? 'md' : 'sm'}
          overlayVariant="dimmed"
          keepsInput={isCreating}
        >
          <DialogHeader title={t(isCreating ? 'agents.create-skill' : 'agents.add-skill')} />
          {isCreating ? <SkillTextForm {...form} /> : <SkillFileForm {...form} onWrite={onWrite} />}
        </DialogContent>
      </Dialog>
      {question}
    </>
  );
}
