/*
 * Asks for confirmation before sessions are deleted, and lists the automations that go with them.
 * The general dialog loads the automations and picks those that isTheirs accepts; the one for a
 * single session fills in the texts and picks by project id. Nothing is deleted here: onConfirm is
 * the caller's.
 */
import { useTranslation } from 'react-i18next';
import type { CloudTrigger } from '#api/automations.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';
import { AlertDialog, type AlertDialogProps } from '#page/kit/components/alert-dialog.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { useAutomations } from '../use-automations.ts';

/** Those below are scrolled to. */
const MOST_SHOWN = 5;

interface DeletionWithAutomationsProps extends AlertDialogProps {
  /**
   * Decides only what is listed in the question, so it has to match what the caller's deletion
   * really takes along.
   */
  isTheirs: (automation: CloudTrigger) => boolean;
}

/** Asks before sessions are deleted, and says which automations are deleted with them. */
export function DeletionWithAutomations({ isTheirs, ...question }: DeletionWithAutomationsProps) {
  const { t } = useTranslation();
  const { automations, isUnreachable } = useAutomations(question.isOpen);
  // Also empty while the automations are loading, so an empty list alone doesn't mean that none
  // are affected.
  const theirs = automations?.filter(isTheirs) ?? [];
  // Confirming has to wait until the automations are there or known to be unreachable, so that
  // nobody agrees before seeing what else is lost. If they can't be loaded, the user is told so
  // and may still go on.
  return (
    <AlertDialog
      {...question}
      confirmDisabled={question.confirmDisabled || (!automations && !isUnreachable)}
    >
      {theirs.length > 0 && <DeletedAutomations automations={theirs} />}
      {isUnreachable && (
        <p role="alert" className="text-ds-error-text text-ds-text-base">
          {t('triggers.failed-to-load')}
        </p>
      )}
    </AlertDialog>
  );
}

/**
 * Only the answers are left to the caller; the question itself is the same for each session.
 */
interface SessionDeletionProps extends Pick<AlertDialogProps, 'onConfirm' | 'onClose'> {
  /** Null: closed. */
  projectId: string | null;
}

/** The same for a single session. */
export function SessionDeletion({ projectId, ...answers }: SessionDeletionProps) {
  const { t } = useTranslation();
  return (
    <DeletionWithAutomations
      {...answers}
      isOpen={projectId !== null}
      isTheirs={({ project_id }) => project_id === projectId}
      title={t('layout.delete-project')}
      message={t('layout.delete-project-confirmation')}
      confirmText={t('layout.delete')}
      confirmVariant="secondary"
      confirmTone="error"
    />
  );
}

/**
 * The count covers the whole list, also the part that is out of view. With five automations the
 * list can't be focused, with six it can.
 */
function DeletedAutomations({ automations }: { automations: CloudTrigger[] }) {
  const { t } = useTranslation();
  return (
    <div className="flex flex-col gap-ds-8 text-ds-text-base">
      <p className="text-ds-ink-muted-default">
        {t('triggers.deleted-too', { count: automations.length })}
      </p>
      <ul
        // So that the arrow keys scroll it.
        tabIndex={automations.length > MOST_SHOWN ? 0 : undefined}
        className="flex max-h-[130px] flex-col gap-1 overflow-y-auto"
      >
        {automations.map(({ id, name }) => (
          <li key={id} className="flex shrink-0 items-center gap-ds-8">
            <IconGlyph icon={AutomationIcon} className="text-ds-ink-muted-default" />
            <span dir="auto" title={name} className="truncate">
              {name}
            </span>
          </li>
        ))}
      </ul>
    </div>
  );
}
