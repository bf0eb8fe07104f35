/*
 * Puts together the toolbar, failure notice, totals, bulk actions and table of the skills screen.
 * Entries from the skills context pass through the filter, and its result feeds the selection as
 * well as the table, so both work on the same view. A few flags tell apart a list that is loading,
 * unknown, empty or merely filtered out, and decide between placeholder, table and message. The
 * totals are left out as soon as something couldn't be loaded, since they would be too low.
 */
import { Blocks, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import {
  SettingsScrollArea,
  SettingsSectionLoading,
} from '#page/kit/components/settings-layout.tsx';
import { useSkills } from '../library/skills-context.ts';
import { SkillLibraryOverview } from './skill-library-overview.tsx';
import { SkillsTable } from './skills-table.tsx';
import { SkillsToolbar } from './skills-toolbar.tsx';
import { useFailureNotice } from './use-failure-notice.ts';
import { type LibraryFilter, useLibraryFilter } from './use-library-filter.ts';
import { useSkillSelection } from './use-skill-selection.ts';

/** All skills, of this computer and of the Spaces. */
export default function SkillsSettingsPage() {
  const { t } = useTranslation();
  const library = useSkills();
  const { entries, loading, profilesLoading, errors } = library;
  const filter = useLibraryFilter(entries);
  const selection = useSkillSelection(filter);
  const notice = useFailureNotice();
  // The library ignores a refresh or a new dialog while it loads or saves. Showing the buttons as
  // busy for the same time spares the user a press without effect.
  const isBusy = loading || selection.isChanging || library.pendingIds.size > 0;
  const isLoading = loading || profilesLoading;
  // Only a list with nothing in it gives way to the placeholder. With 40 entries on screen, a
  // reload leaves them there until newer ones arrive.
  const isUnknown = loading && entries.length === 0;
  // With entries there is always a count, even during a load. Without any, a 0 is shown only once
  // the skills of this computer are read and nothing has failed; before that it might be wrong.
  const isCounted = entries.length > 0 || !(loading || errors.length > 0);

  return (
    <>
      <SkillsToolbar
        filter={filter}
        isBusy={isBusy}
        isCounted={isCounted}
        failureCount={notice.count}
      />
      <SettingsScrollArea contentClassName="max-w-[1100px] gap-ds-16 py-ds-16">
        {notice.text && <FailureNotice {...notice} onRetry={library.refresh} isBusy={isBusy} />}
        {errors.length === 0 && <SkillLibraryOverview entries={entries} isLoading={isLoading} />}
        <SelectionBar {...selection} isBusy={isBusy} />
        {isUnknown ? (
          <SettingsSectionLoading label={t('agents.library-loading')} rows={5} />
        ) : (
          filter.view.length > 0 && <SkillsTable view={filter.view} selection={selection} />
        )}
        {!isLoading && filter.view.length === 0 && (entries.length > 0 || errors.length === 0) && (
          <NothingToShow hasSkills={entries.length > 0} filter={filter} />
        )}
        {entries.some(({ kind }) => kind === 'space') && (
          <p className="text-ds-ink-muted-default text-ds-text-meta">
            {t('agents.library-profile-note')}
          </p>
        )}
      </SettingsScrollArea>
    </>
  );
}

interface FailureNoticeProps {
  text: string;
  isBusy: boolean;
  onRetry: () => void;
  dismiss: () => void;
}

/**
 * The text is cut after three lines, and its title holds the whole of it. The retry button is busy
 * along with the library, which would ignore the press.
 */
function FailureNotice({ text, isBusy, onRetry, dismiss }: FailureNoticeProps) {
  const { t } = useTranslation();
  return (
    <div
      role="alert"
      className="flex items-center gap-ds-8 rounded-card bg-ds-bg-warning-subtle-default px-ds-16 py-ds-8 text-ds-text-base text-ds-warning-text"
    >
      {/* There may be hundreds of Spaces. */}
      <p title={text} className="line-clamp-3 min-w-0 flex-1 break-words">
        {text}
      </p>
      <Button variant="ghost" size="xs" isBusy={isBusy} onClick={onRetry}>
        {t('agents.library-retry')}
      </Button>
      <IconButton label={t('agents.library-dismiss-notice')} onClick={dismiss}>
        <X aria-hidden />
      </IconButton>
    </div>
  );
}

interface SelectionBarProps {
  selectedCount: number;
  isBusy: boolean;
  switchSelected: (isEnabled: boolean) => Promise<void>;
}

function SelectionBar({ selectedCount, isBusy, switchSelected }: SelectionBarProps) {
  const { t } = useTranslation();
  // The wrapper has no height, and its negative margin takes back one of the two gaps around it,
  // so the table doesn't move when the bar appears. The bar's start margin of 10 equals the width
  // of the table's first column, which leaves the checkbox for all rows uncovered. Change the two
  // together.
  return (
    // Over the table's headers: the rows stay under the pointer that has just ticked one of them.
    <div aria-live="polite" className="relative z-1 -mb-ds-16 h-0 empty:hidden">
      {selectedCount > 0 && (
        <div className="absolute inset-x-0 ms-10 flex h-10 items-center gap-ds-8 bg-ds-neutral-subtle-default ps-2">
          <span className="me-auto truncate font-medium text-ds-text-base">
            {t('agents.library-selected', { count: selectedCount })}
          </span>
          <Button
            variant="secondary"
            size="sm"
            isBusy={isBusy}
            onClick={() => void switchSelected(true)}
          >
            {t('agents.library-enable-selected')}
          </Button>
          <Button
            variant="secondary"
            size="sm"
            isBusy={isBusy}
            onClick={() => void switchSelected(false)}
          >
            {t('agents.library-disable-selected')}
          </Button>
        </div>
      )}
    </div>
  );
}

/**
 * An empty view has two causes: filters that match none of the skills, which clearing them cures,
 * or a library without any, which offers to add one. The page shows neither during a load. If
 * something failed and there are no entries, it shows neither as well, because the library isn't
 * known to be empty.
 */
function NothingToShow({ hasSkills, filter }: { hasSkills: boolean; filter: LibraryFilter }) {
  const { t } = useTranslation();
  const { openUpload } = useSkills();
  if (hasSkills) {
    return (
      <EmptyState
        icon={Blocks}
        title={t('agents.library-no-results')}
        actionLabel={t('agents.library-clear-filters')}
        onAction={filter.clear}
      />
    );
  }
  return (
    <EmptyState
      icon={Blocks}
      title={t('agents.library-empty')}
      actionLabel={t('agents.add-skill')}
      onAction={openUpload}
    />
  );
}
