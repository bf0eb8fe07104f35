/*
 * Lets the user edit a whole SKILL.md as plain text, starting from a translated template, and adds
 * it as a new skill. Saving first parses the text, then waits for the skill to be added, and
 * closes the dialog only if that succeeded. After any failure the text stays in the editor for
 * another attempt.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { buildSkillMarkdown, parseSkillMarkdown } from '#api/skill-markdown.ts';
import { DialogContentSection } from '#page/kit/components/dialog.tsx';
import { DialogFooter } from '#page/kit/components/dialog-footer.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { useLeavingSignal } from '#page/kit/use-leaving-signal.ts';
import { addWrittenSkill } from './add-skills.ts';
import { newSkill } from './skill-file.ts';
import type { SkillFormProps } from './skill-file-form.tsx';

/** Lets the user write a SKILL.md. */
export function SkillTextForm({ onDone, onPackageWritten }: SkillFormProps) {
  const { t } = useTranslation();
  // Passed as a function, so the template is built for the first render and not again at each
  // keystroke.
  const [text, setText] = useState(() =>
    buildSkillMarkdown({
      name: t('agents.create-skill-default-name'),
      description: t('agents.create-skill-default-description'),
      body: '## Instructions\n\n',
    }),
  );
  const [isSaving, setIsSaving] = useState(false);
  const getLeavingSignal = useLeavingSignal();

  async function save(): Promise<void> {
    // Parsing only supplies the name and description. The file content that gets saved is the text
    // exactly as typed.
    const skill = parseSkillMarkdown(text);
    if (!skill) {
      toast.error(t('agents.upload-error-invalid-yaml'));
      return;
    }
    const signal = getLeavingSignal();
    setIsSaving(true);
    // This shows its own error toast and resolves to false, so nothing has to be caught or
    // reported here.
    const isAdded = await addWrittenSkill(
      newSkill(skill, 'SKILL.md', text),
      { action: 'create' },
      onPackageWritten,
    );
    // Also needed after a failure, because the text is read-only while saving.
    setIsSaving(false);
    // The dialog may have been closed and opened again meanwhile.
    if (isAdded && !signal.aborted) onDone();
  }

  return (
    <>
      <DialogContentSection className="flex flex-col gap-ds-12">
        <p className="text-ds-ink-muted-default text-ds-text-base">
          {t('agents.compose-skill-hint')}
        </p>
        <Textarea
          autoFocus
          aria-label={t('agents.create-skill')}
          value={text}
          readOnly={isSaving}
          onChange={({ target }) => setText(target.value)}
          spellCheck={false}
          dir="ltr"
          className="min-h-[220px] resize-y font-mono"
        />
      </DialogContentSection>
      <DialogFooter
        showCancelButton
        showConfirmButton
        confirmButtonText={t('agents.save-skill')}
        confirmButtonDisabled={!text.trim()}
        isBusy={isSaving}
        onConfirm={() => void save()}
        onCancel={onDone}
      />
    </>
  );
}
