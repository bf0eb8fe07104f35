/*
 * Renders a section that lists the given branches as rows, with their number above and a note on
 * retention below. A row shows the short name of the reference, the start of its commit id and the
 * commit time, plus a badge if it is archived. The branches keep the order they come in.
 */
import { useTranslation } from 'react-i18next';
import type { GitBranch } from '#api/git.ts';
import { formatCommitTime, shortRefName } from '#page/foundation/spaces/git-history.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { VersionList, VersionRows } from './version-list.tsx';

/** The Space's Git references. */
export function TechnicalDetails({ branches }: { branches: GitBranch[] }) {
  const { t } = useTranslation();
  // Rows are keyed by `ref`, since two branches can point at the same commit. An `oid` of
  // `0123456789ab` is shown as `01234567`.
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-semibold text-ds-text-base">{t('layout.workspace-technical-details')}</h3>
      <p className="text-ds-ink-muted-default text-ds-text-base">
        {t('layout.workspace-technical-details-description', { count: branches.length })}
      </p>
      <h4 className="mt-2 font-semibold text-ds-text-meta">
        {t('layout.workspace-git-references')}
      </h4>
      <VersionList emptyText={t('layout.workspace-no-git-references')} items={branches}>
        {(shown) => (
          <VersionRows
            rows={shown.map(({ ref, oid, committed_at, archived }) => ({
              key: ref,
              title: shortRefName(ref),
              details: [oid.slice(0, 8), formatCommitTime(committed_at)],
              trailing: archived && (
                <Badge variant="secondary" size="sm" className="bg-ds-neutral-default-default">
                  {t('layout.archived')}
                </Badge>
              ),
            }))}
          />
        )}
      </VersionList>
      <p className="text-ds-ink-muted-default text-ds-text-meta">
        {t('layout.workspace-version-retention-description')}
      </p>
    </section>
  );
}
