/*
 * Renders the form where a Git command is typed, previewed and run. The state lives in the
 * `command` object that is passed in: typing goes to its `edit`, the buttons call `showPreview`
 * and `run`, and its `preview` and `output` come back as panels. The run button stays disabled
 * until `isRunnable` is true, which takes a preview whose effect isn't `deny`, so the order is
 * edit, preview, run.
 */
import { LoaderCircle } from 'lucide-react';
import { useEffect, useId, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { EXAMPLE_COMMAND, type useGitCommand } from './git-command.ts';

/** Runs a Git command in the Space, once the user has seen what it would do. */
export function AdvancedGit({ command }: { command: ReturnType<typeof useGitCommand> }) {
  const { t } = useTranslation();
  // Ties the heading to both the section and the text field, so that one visible title names them.
  const id = useId();
  const { preview, busy, output } = command;
  const section = useRef<HTMLElement>(null);
  // It stands at the end of a long dialog, where an answer would push the buttons out of view.
  useEffect(() => {
    // `nearest` leaves a section alone that is already in full view. When the preview is cleared
    // by an edit and there is no output, nothing scrolls.
    if (preview || output) section.current?.scrollIntoView({ block: 'nearest' });
  }, [preview, output]);
  // The click handlers can drop their promises with `void`, because `showPreview` and `run` catch
  // their own failures and show them as toasts. Both buttons share one `isBusy`, so a preview
  // marks the run button as busy too.
  return (
    <section ref={section} aria-labelledby={id} className="flex scroll-mb-4 flex-col gap-2">
      <h3 id={id} className="font-semibold text-ds-text-base">
        {t('layout.workspace-advanced-git')}
      </h3>
      <p className="text-ds-ink-muted-default text-ds-text-meta">
        {t('layout.workspace-advanced-git-description')}{' '}
        {t('layout.workspace-git-command-instructions', { example: EXAMPLE_COMMAND })}
      </p>
      <Textarea
        aria-labelledby={id}
        spellCheck={false}
        className="font-mono"
        value={command.text}
        onChange={(event) => command.edit(event.target.value)}
      />
      {preview && (
        <div
          role="status"
          className="flex flex-col gap-1 rounded-field bg-ds-neutral-default-default p-3 text-ds-text-base"
        >
          <p>
            <strong>{preview.classification}</strong>
            {` · ${preview.effect}`}
          </p>
          <p dir="ltr" className="break-words font-mono text-ds-text-meta">
            {preview.display_argv.join(' ')}
          </p>
          {preview.requires_confirmation && (
            <p className="text-ds-warning-text">{t('layout.workspace-git-command-confirmation')}</p>
          )}
        </div>
      )}
      <div className="flex gap-2">
        <Button
          variant="secondary"
          size="sm"
          isBusy={busy}
          onClick={() => void command.showPreview()}
        >
          {t('layout.preview')}
        </Button>
        <Button
          size="sm"
          disabled={!command.isRunnable}
          isBusy={busy}
          onClick={() => void command.run()}
        >
          {busy && <LoaderCircle aria-hidden className="motion-safe:animate-spin" />}
          {t('layout.run')}
        </Button>
      </div>
      {output && (
        <pre
          role="status"
          className="max-h-60 overflow-y-auto whitespace-pre-wrap break-words rounded-field bg-ds-neutral-default-default p-3 font-mono text-ds-text-meta"
        >
          {output}
        </pre>
      )}
    </section>
  );
}
