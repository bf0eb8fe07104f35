/*
 * Shows the version history of a Space in a dialog: the current version on top, the tabs with the
 * rest below. `useVersionHistory` supplies the data and `useGitCommand` the command, which is tied
 * to the state of the repository last loaded. One reload function serves the refresh button, the
 * retry after a failure and the end of a command. Both hooks sit above the dialog, so they run
 * while it is closed too.
 */
import { LoaderCircle, RefreshCw, TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { GitHistory } from '#api/git.ts';
import type { User } from '#api/user.ts';
import { formatCommitTime } from '#page/foundation/spaces/git-history.ts';
import {
  Dialog,
  DialogContent,
  DialogContentSection,
  DialogHeader,
} from '#page/kit/components/dialog.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { LoadFailure } from '#page/kit/components/load-failure.tsx';
import { useGitCommand } from './git-command.ts';
import { groupVersionBranches } from './version-groups.ts';
import { useVersionHistory } from './version-history.ts';
import { ShortId, VersionRows } from './version-list.tsx';
import { VersionTabs } from './version-tabs.tsx';

interface Props {
  spaceId: string;
  user: User;
  isSaving: boolean;
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

/** The saved versions of a Space's files. The command being written outlives the closed dialog. */
export default function WorkspaceVersionHistory(props: Props) {
  const { spaceId, user, isSaving, open, onOpenChange } = props;
  const { t } = useTranslation();
  // `open` is passed on because this component stays mounted with the dialog closed; the hook
  // couldn't tell otherwise.
  const { history, loading, hasFailed, load } = useVersionHistory(spaceId, user, open, isSaving);
  // Empty until a history is there. Each later load brings a new digest, so the command follows
  // the repository as last seen here.
  const repoStateDigest = history?.repo_state_digest ?? '';
  // Drops the promise, so callers can't wait for the reload; its progress and failure reach the
  // screen through `loading` and `hasFailed`.
  const onDone = () => void load();
  const command = useGitCommand({ spaceId, user, repoStateDigest, onDone });
  // The order of the cases matters. A history at hand comes first, so a refresh that is running or
  // has failed doesn't take the versions off the screen as long as the hook keeps them. The
  // failure notice and the large spinner are for when there is nothing to show.
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent size="lg" overlayVariant="dimmed" className="h-[90vh]">
        <DialogHeader
          title={t('layout.workspace-version-history')}
          subtitle={t('layout.workspace-version-history-subtitle')}
        />
        <DialogContentSection className="flex flex-col gap-5" aria-busy={loading}>
          {history ? (
            <>
              <CurrentVersion history={history} loading={loading} onRefresh={onDone} />
              <VersionTabs spaceId={spaceId} history={history} command={command} />
            </>
          ) : hasFailed ? (
            <LoadFailure text={t('setting.load-failed')} isRetrying={loading} onRetry={onDone} />
          ) : (
            <LoaderCircle
              role="status"
              aria-label={t('layout.workspace-version-loading')}
              className="m-auto text-ds-ink-muted-default motion-safe:animate-spin"
            />
          )}
        </DialogContentSection>
      </DialogContent>
    </Dialog>
  );
}

interface CurrentVersionProps {
  history: GitHistory;
  loading: boolean;
  onRefresh: () => void;
}

/**
 * Shows the last save point of the Space itself, with the refresh button, which turns while a load
 * is running.
 */
function CurrentVersion({ history, loading, onRefresh }: CurrentVersionProps) {
  const { t } = useTranslation();
  // Groups the same branches as `VersionTabs` does, but takes only the Space's own. It may be
  // missing, and the text for no save point then takes the row's place.
  const { currentSpace } = groupVersionBranches(history.branches);
  // An empty subject is replaced by a general text. The warning about a large repository depends
  // on the history alone, so it can appear with or without a save point.
  return (
    <section className="flex flex-col gap-3">
      <div className="flex items-start justify-between gap-2">
        <div>
          <h3 className="font-semibold text-ds-text-body-large">
            {t('layout.workspace-current-version')}
          </h3>
          <p className="text-ds-ink-muted-default text-ds-text-base">
            {t('layout.workspace-current-version-description')}
          </p>
        </div>
        <TooltipButton label={t('layout.refresh')} isBusy={loading} onClick={onRefresh}>
          <RefreshCw aria-hidden className={loading ? 'motion-safe:animate-spin' : ''} />
        </TooltipButton>
      </div>
      {currentSpace ? (
        <VersionRows
          rows={[
            {
              key: currentSpace.ref,
              title: t('layout.workspace-latest-save-point'),
              details: [
                currentSpace.subject || t('layout.workspace-saved-version'),
                formatCommitTime(currentSpace.committed_at),
              ],
              trailing: <ShortId oid={currentSpace.oid} />,
            },
          ]}
        />
      ) : (
        <p className="text-ds-ink-muted-default text-ds-text-base">
          {t('layout.workspace-no-save-point')}
        </p>
      )}
      {history.large_repository?.warning && (
        <p className="flex items-center gap-2 rounded-field bg-ds-bg-warning-subtle-default p-3 text-ds-text-base text-ds-warning-text">
          <TriangleAlert aria-hidden className="size-icon-md shrink-0" />
          {t('layout.workspace-large-repository-warning')}
        </p>
      )}
    </section>
  );
}
