/*
 * Builds the bug report dialog: a form on every host, and a list of logs to download where the
 * desktop API exists. Submitting the form trims its fields, adds the system line and hands the
 * report to reportBug, while a log's button hands its kind to saveLog. Each of the two parts keeps
 * its own notice and renders it through NoticeLine, so a result in one doesn't replace that in the
 * other. The system line loads separately, and a report can be sent before it has arrived.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { SystemInfo } from '#bridge/records.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { useHost } from '#page/foundation/host.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { Textarea } from '#page/kit/components/textarea.tsx';
import { type LogKind, reportBug, type SavedLog, saveLog } from './support-request.ts';

interface Props {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** Lets the user report a bug, with the logs that belong to it. */
export function SupportDialog(props: Props) {
  const { t } = useTranslation();
  const { desktopApi } = useHost();
  return (
    <Dialog {...props}>
      <DialogContent overlayVariant="dimmed" aria-describedby={undefined} keepsInput>
        <DialogHeader title={t('layout.report-bug-dialog-title')} />
        <DialogContentSection className="flex flex-col gap-5">
          <BugReportForm />
          {desktopApi && <Logs />}
        </DialogContentSection>
      </DialogContent>
    </Dialog>
  );
}

interface Notice {
  text: string;
  isFailure: boolean;
}

function BugReportForm() {
  const { t } = useTranslation();
  const host = useHost();
  const system = useSystemLine();
  const [description, setDescription] = useState('');
  const [steps, setSteps] = useState('');
  const [isMissing, setIsMissing] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  const [notice, setNotice] = useState<Notice>();

  async function send(form: HTMLFormElement): Promise<void> {
    // Drops a second submit while the first is still being saved, which would otherwise export
    // again.
    if (isSaving) return;
    setNotice(undefined);
    // Blank text counts as missing: two spaces trim to an empty string and stop here, before
    // anything is saved. The form is noValidate, so this check, not the browser's, enforces the
    // required field.
    if (!description.trim()) {
      setIsMissing(true);
      // Finds the description by its place as the first textarea in the form. A field put before
      // it would take the focus instead.
      form.querySelector('textarea')?.focus();
      return;
    }
    setIsSaving(true);
    const title = t('layout.report-bug-dialog-title');
    const report = { title, description: description.trim(), steps: steps.trim(), system };
    const isSaved = await reportBug(host, report);
    setIsSaving(false);
    // Without the desktop API reportBug returns true in every case, so a browser gets no notice
    // here: the issue page or the text download is itself the result.
    if (!isSaved) setNotice({ text: t('layout.report-bug-zip-not-saved'), isFailure: true });
    else if (host.desktopApi)
      setNotice({ text: t('layout.report-bug-zip-saved'), isFailure: false });
  }

  return (
    <form
      noValidate
      className="flex flex-col gap-4"
      onSubmit={(event) => {
        event.preventDefault();
        // Reads the form while the handler is still running, since currentTarget is cleared once
        // the event has been dispatched.
        void send(event.currentTarget);
      }}
    >
      <Textarea
        variant="enhanced"
        title={t('layout.report-bug-field-description')}
        placeholder={t('layout.report-bug-field-description-placeholder')}
        required
        rows={4}
        state={isMissing ? 'error' : 'default'}
        note={isMissing ? t('layout.report-bug-description-required') : undefined}
        value={description}
        onChange={(event) => {
          setDescription(event.target.value);
          // Typing withdraws the error at once, even if the text is still blank. The next submit
          // checks it again.
          setIsMissing(false);
        }}
      />
      <Textarea
        variant="enhanced"
        title={t('layout.report-bug-field-steps')}
        placeholder={t('layout.report-bug-field-steps-placeholder')}
        rows={3}
        value={steps}
        onChange={(event) => setSteps(event.target.value)}
      />
      <div className="flex items-center justify-between gap-4">
        <div className="min-w-0 text-ds-ink-muted-default text-ds-text-meta">
          {system && <p>{system}</p>}
          <NoticeLine notice={notice}>
            {host.desktopApi && t('layout.report-bug-zip-hint')}
          </NoticeLine>
        </div>
        <Button type="submit" isBusy={isSaving}>
          {t(
            buildSettings.issueReportPage
              ? 'layout.report-bug-open-github'
              : 'layout.support-download',
          )}
        </Button>
      </div>
    </form>
  );
}

/**
 * The kind goes to saveLog as it stands and also builds the ids that tie a row's button to its
 * name. The const assertion keeps the kinds as literals, without which they would be plain strings
 * and not fit LogKind.
 */
const LOGS = [
  { kind: 'quelix', name: 'layout.support-quelix-log', about: 'layout.support-quelix-log-desc' },
  { kind: 'zarno', name: 'layout.support-zarno-log', about: 'layout.support-zarno-log-desc' },
] as const;

function Logs() {
  const { t } = useTranslation();
  const host = useHost();
  const [notice, setNotice] = useState<Notice>();

  async function download(kind: LogKind): Promise<void> {
    // Cleared before the wait, so that an earlier result isn't taken for that of the save now in
    // progress.
    setNotice(undefined);
    setNotice(noticeOf(await saveLog(host, kind)));
  }
  // Once the three string results are dealt with, only the object with a path is left, which is
  // what lets the last line read it. Cancelling was the user's own choice and gives no notice, and
  // an empty log is reported without the error colour.
  function noticeOf(saved: SavedLog): Notice | undefined {
    if (saved === 'cancelled') return undefined;
    if (saved === 'empty') return { text: t('layout.support-log-empty'), isFailure: false };
    if (saved === 'failed') {
      return { text: t('layout.support-log-export-failed'), isFailure: true };
    }
    return { text: t('layout.support-log-saved', { path: saved.path }), isFailure: false };
  }

  return (
    <section
      aria-labelledby="support-logs"
      className="border-ds-hairline-subtle-default border-t pt-4"
    >
      <h3 id="support-logs" className="mb-1 font-semibold text-ds-text-base">
        {t('layout.support-logs-heading')}
      </h3>
      {LOGS.map(({ kind, name, about }) => (
        <div key={kind} className="flex items-center justify-between gap-4 py-1.5">
          <div className="min-w-0">
            <p id={`support-log-${kind}`}>{t(name)}</p>
            <p className="text-ds-ink-muted-default text-ds-text-meta">{t(about)}</p>
          </div>
          <Button
            id={`support-log-${kind}-button`}
            aria-labelledby={`support-log-${kind}-button support-log-${kind}`}
            variant="outline"
            size="sm"
            onClick={() => void download(kind)}
          >
            {t('layout.support-download')}
          </Button>
        </div>
      ))}
      <div className="text-ds-text-meta">
        <NoticeLine notice={notice} />
      </div>
    </section>
  );
}

/** Shows the result of the last action in place of the initial hint. */
function NoticeLine({ notice, children }: { notice?: Notice; children?: ReactNode }) {
  // The paragraph is rendered even when it has no text, because screen readers announce changes in
  // a status region reliably only if the region was there beforehand.
  return (
    <p
      role="status"
      className={joinClassNames(
        'wrap-anywhere select-text',
        notice && 'text-ds-ink-default-default',
        notice?.isFailure && 'text-ds-error-text',
      )}
    >
      {notice?.text ?? children}
    </p>
  );
}

/**
 * Gives an empty string until the answer arrives, and keeps giving it in a browser or after a
 * failed call, which is only logged. The form then leaves the line out, and the report's text
 * drops it as an empty part.
 */
function useSystemLine(): string {
  const { t } = useTranslation();
  const { desktopIpc } = useHost();
  const [system, setSystem] = useState<SystemInfo>();
  useEffect(() => {
    // A report without it is still a report.
    desktopIpc?.invoke('get-system-info').then(setSystem, console.warn);
  }, [desktopIpc]);
  // Translated on each render instead of being stored, so the line follows a change of language.
  return system ? t('layout.report-bug-meta', { ...system }) : '';
}
