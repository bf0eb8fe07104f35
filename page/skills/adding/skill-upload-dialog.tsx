import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Dialog, DialogContent, DialogHeader } from '#page/kit/components/dialog.tsx';
import type { SkillDialogMode } from '../library/skills-library.ts';
import { SkillFileForm } from './skill-file-form.tsx';
import { SkillTextForm } from './skill-text-form.tsx';
import { useReplaceQuestion } from './use-replace-question.tsx';

interface SkillUploadDialogProps {
  open: boolean;
  onClose: () => void;
  /** Whether the skill comes from a file or is written here. */
  mode?: SkillDialogMode;
  /** Called when the user wants to write the skill instead. */
  onWrite: () => void;
  onPackageWritten: () => void;
}

export default function SkillUploadDialog({
  open,
  onClose,
  mode = 'upload',
  onWrite,
  onPackageWritten,
}: SkillUploadDialogProps) {
  const { t } = useTranslation();
  const { ask, question } = useReplaceQuestion();
  // Doesn't change while it fades out.
  const shown = useRef(mode);
  if (open) shown.current = mode;
  const isCreating = shown.current === 'create';
  const form = { mayReplace: ask, onPackageWritten, onDone: onClose };
  return (
    <>
      <Dialog open={open} onOpenChange={(isOpen) => isOpen || onClose()}>
        <DialogContent size={isCreating ? 'md' : 'sm'} overlayVariant="dimmed">
          <DialogHeader title={t(isCreating ? 'agents.create-skill' : 'agents.add-skill')} />
          {isCreating ? <SkillTextForm {...form} /> : <SkillFileForm {...form} onWrite={onWrite} />}
        </DialogContent>
      </Dialog>
      {question}
    </>
  );
}
