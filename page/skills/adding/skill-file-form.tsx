/*
 * Takes one file from the picker or a drop, reads it and adds it as a skill without a further
 * confirmation. The form holds all the state about the file, and DropZone displays it and reports
 * a choice or a removal. Each choice is read, sorted by what was found, and then passed on as an
 * archive or as Markdown. The dialog closes after a success or as soon as a name conflict turns
 * up, and it stays open after a failure so that another file can be tried.
 */
import { File as FileIcon, LoaderCircle, SquarePen, Upload, X } from 'lucide-react';
import { type DragEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatByteSize } from '#page/foundation/texts/formats.ts';
import { Button } from '#page/kit/components/button.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import { DialogContentSection } from '#page/kit/components/dialog.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { toast } from '#page/kit/components/toaster.tsx';
import { useLeavingSignal } from '#page/kit/use-leaving-signal.ts';
import { addSkillArchive, addSkillFile } from './add-skills.ts';
import { describeMarkdown, newSkill, readSkillFile, SKILL_FILE_TYPES } from './skill-file.ts';

/**
 * Shared by both forms of the dialog. The text form leaves mayReplace unused, because a written
 * skill whose name is taken gets another name instead.
 */
export interface SkillFormProps {
  /** Asks whether the skill of this name may be replaced. */
  mayReplace: (skillName: string) => Promise<boolean>;
  /**
   * Called once a skill has been added or the library was read again after an import, but not
   * after a failure.
   */
  onPackageWritten: () => void;
  /**
   * Closes the dialog. The file form also calls it at a conflict, before anything was replaced.
   */
  onDone: () => void;
}

/** Lets the user choose a skill's file, and adds it immediately. */
export function SkillFileForm({
  onDone,
  onWrite,
  ...adding
}: SkillFormProps & { onWrite: () => void }) {
  const { t } = useTranslation();
  const [file, setFile] = useState<File | null>(null);
  const [isOtherType, setIsOtherType] = useState(false);
  const [isAdding, setIsAdding] = useState(false);
  const getLeavingSignal = useLeavingSignal();

  async function choose(chosen: File | undefined): Promise<void> {
    // The button is only aria-disabled while a file is being added, so a drop still gets here and
    // has to be ignored. The file is undefined if nothing was picked or if something other than a
    // file was dropped.
    if (!chosen || isAdding) return;
    // Taken before the first wait, so that it tells whether this showing of the form was left
    // during the work.
    const signal = getLeavingSignal();
    // The dialog may have been closed and opened again meanwhile.
    const close = () => signal.aborted || onDone();
    setIsAdding(true);
    // After a conflict this is the second call of close. It does nothing if the first one has
    // already made the form go away.
    if (await add(chosen, close)) close();
    setIsAdding(false);
  }

  // Resolves to whether the dialog can close. Each false comes with a toast or the inline alert.
  async function add(chosen: File, close: () => void): Promise<boolean> {
    // A failed read becomes one more case of the switch below instead of an exception.
    const content = await readSkillFile(chosen).catch(() => 'unreadable' as const);
    // Set for each result, so the alert about an earlier file's type disappears with the next
    // choice.
    setIsOtherType(content === 'other-type');
    switch (content) {
      case 'other-type':
        // A file of another type is shown in the zone together with the alert. The cases below
        // only raise a toast and leave the zone's file as it was.
        setFile(chosen);
        return false;
      case 'archive-too-large':
        toast.error(t('agents.zip-import-too-large'));
        return false;
      case 'markdown-too-large':
        toast.error(t('agents.file-too-large'));
        return false;
      case 'unreadable':
        toast.error(t('agents.file-read-error'));
        return false;
    }
    // The texts have all returned above, so only an archive or Markdown is left here.
    setFile(chosen);
    // At a conflict the dialog closes first, and then the question about replacing is asked.
    const how = { ...adding, onConflict: close };
    if ('archive' in content) return addSkillArchive(content.archive, how);
    const { markdown } = content;
    // Describing a text falls back to the file's name, so a blank file has to be refused before
    // that.
    if (!markdown.trim()) {
      toast.error(t('agents.upload-error-invalid-yaml'));
      return false;
    }
    // A plan.md that holds just "On Mondays." gets the name "plan" and an empty description, which
    // the translated default then replaces.
    const { name, description } = describeMarkdown(chosen.name, markdown);
    const described = { name, description: description || t('agents.custom-skill') };
    return addSkillFile(newSkill(described, chosen.name, markdown), how);
  }

  return (
    <DialogContentSection className="flex flex-col gap-ds-12">
      <DropZone
        file={file}
        isOtherType={isOtherType}
        isAdding={isAdding}
        onChoose={(chosen) => void choose(chosen)}
        onClear={() => {
          // Both are reset, since the alert and the error border depend on isOtherType and not on
          // the file.
          setFile(null);
          setIsOtherType(false);
        }}
      />
      {isOtherType && (
        <p role="alert" className="text-ds-error-text text-ds-text-base">
          {t('agents.upload-error-invalid-format')}
        </p>
      )}
      <div className="rounded-field bg-ds-neutral-default-default p-ds-12 text-ds-ink-muted-default text-ds-text-meta">
        <p className="font-semibold text-ds-ink-default-default">{t('agents.file-requirements')}</p>
        <ul className="mt-1 list-disc ps-4">
          <li>{t('agents.file-requirements-detail-1')}</li>
          <li>{t('agents.file-requirements-detail-2')}</li>
        </ul>
      </div>
      <Button
        variant="ghost"
        size="sm"
        className="self-center"
        disabled={isAdding}
        onClick={onWrite}
      >
        <SquarePen aria-hidden />
        {t('agents.create-skill')}
      </Button>
    </DialogContentSection>
  );
}

interface DropZoneProps {
  file: File | null;
  isOtherType: boolean;
  isAdding: boolean;
  onChoose: (file: File | undefined) => void;
  onClear: () => void;
}

function DropZone({ file, isOtherType, isAdding, onChoose, onClear }: DropZoneProps) {
  const { t } = useTranslation();
  const picker = useRef<HTMLInputElement>(null);
  const [isDragging, setIsDragging] = useState(false);
  const ChosenIcon = file ? FileIcon : Upload;
  // The spinner wins over the file icon, which wins over the upload icon.
  const Icon = isAdding ? LoaderCircle : ChosenIcon;

  function hintText(): string {
    if (!file) return t('agents.or-click-to-browse');
    return isOtherType ? t('agents.reupload-file') : formatByteSize(file.size, 'kilobytes');
  }

  // Without preventDefault on dragover the browser wouldn't allow a drop here, and without it on
  // drop it might open the file itself.
  function drag(event: DragEvent, isOver: boolean): void {
    event.preventDefault();
    setIsDragging(isOver);
  }
  return (
    <div className="relative">
      <input
        ref={picker}
        type="file"
        accept={SKILL_FILE_TYPES}
        hidden
        onChange={({ target }) => {
          onChoose(target.files?.[0]);
          // The same file can be chosen again.
          target.value = '';
        }}
      />
      <button
        type="button"
        aria-disabled={isAdding}
        aria-busy={isAdding}
        onClick={() => isAdding || picker.current?.click()}
        onDragOver={(event) => drag(event, true)}
        onDragLeave={(event) => drag(event, false)}
        onDrop={(event) => {
          // No dragleave follows a drop, so the highlight has to be ended here.
          drag(event, false);
          // Only the first of several files is taken. The picker's accept list doesn't apply to
          // drops, so the type is checked when the file is read.
          onChoose(event.dataTransfer.files[0]);
        }}
        className={joinClassNames(
          'flex min-h-36 w-full cursor-pointer flex-col items-center justify-center gap-1 rounded-card border border-ds-hairline-strong-default border-dashed p-ds-16 text-center transition-colors hover:bg-ds-neutral-default-hover',
          FOCUS_RING_CLASS,
          isDragging && 'border-ds-accent-default-default bg-ds-neutral-default-hover',
          isOtherType && 'border-ds-border-error-default-default',
        )}
      >
        <Icon
          aria-hidden
          className={joinClassNames(
            'mb-1 size-icon-xl text-ds-ink-muted-default',
            isAdding && 'animate-spin',
          )}
        />
        <span dir="auto" className="max-w-full break-words px-6 font-medium text-ds-text-base">
          {file ? file.name : t('agents.drag-and-drop')}
        </span>
        <span className="text-ds-ink-muted-default text-ds-text-meta">{hintText()}</span>
      </button>
      {file && !isAdding && (
        <IconButton label={t('layout.remove')} className="absolute end-2 top-2" onClick={onClear}>
          <X aria-hidden />
        </IconButton>
      )}
    </div>
  );
}
