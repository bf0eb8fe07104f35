/*
 * Draws the heading of the skills screen with its search, filters, refresh and add button. The
 * search text and choices are not kept here: they come from the filter handed in, each change goes
 * back to it, and the next render shows what it then holds. The Spaces and the actions come from
 * the skills context.
 */
import { Bell, Plus, RefreshCw } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { spaceNamer } from '#page/foundation/spaces/space-names.ts';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceField } from '#page/kit/components/choice-field.tsx';
import { CollectionToolbar } from '#page/kit/components/collection-toolbar.tsx';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { TooltipSimple } from '#page/kit/components/tooltip.tsx';
import { useFocusedHeading } from '#page/kit/use-focused-heading.ts';
import { useSkills } from '../library/skills-context.ts';
import type { LibraryFilter } from './use-library-filter.ts';

/**
 * Each id is both the value of the filter and the end of a translation key: 'space' is labelled by
 * agents.library-filter-space. A further kind therefore needs a text under such a key too.
 */
const KINDS = ['all', 'global', 'builtin', 'space'] as const;
/**
 * The last one belongs to entries of Spaces, which can't be switched on or off here; their rows
 * show a badge with the same label.
 */
const STATUSES = ['all', 'enabled', 'disabled', 'profile'] as const;

interface SkillsToolbarProps {
  filter: LibraryFilter;
  isBusy: boolean;
  /** False while nothing is known. */
  isCounted: boolean;
  /** How many things could not be loaded, if the user wants to know only that. */
  failureCount: number;
}

export function SkillsToolbar({ filter, isBusy, isCounted, failureCount }: SkillsToolbarProps) {
  const { t } = useTranslation();
  // Used for the labels alone. The choice itself is made by id, so two Spaces of the same name
  // remain apart.
  const nameOf = spaceNamer(t);
  const { spaces, refresh, openUpload } = useSkills();
  const heading = useFocusedHeading();

  // The count is that of the filtered view: if 3 of 12 skills match, it says 3. Undefined leaves
  // it out where a 0 would claim that there are none. The bell appears only for one failure or
  // more, and pressing it loads everything again. The choice of a Space is offered only while the
  // kind is 'space', with 'all' ahead of the single Spaces.
  return (
    <CollectionToolbar
      aria-label={t('agents.library-toolbar')}
      title={t('agents.library-title')}
      headingLevel={1}
      headingRef={heading}
      width="wide"
      count={isCounted ? filter.view.length : undefined}
      notice={
        failureCount > 0 && (
          <TooltipSimple content={t('agents.library-retry')}>
            <Button
              variant="secondary"
              tone="information"
              size="xs"
              buttonRadius="full"
              aria-label={t('agents.library-retry-notice', { count: failureCount })}
              isBusy={isBusy}
              onClick={refresh}
            >
              <Bell aria-hidden />
              {failureCount}
            </Button>
          </TooltipSimple>
        )
      }
      search={
        <SearchInput
          value={filter.text}
          onChange={({ target }) => filter.setText(target.value)}
          placeholder={t('agents.library-search')}
          clearOnEscape
        />
      }
      action={
        <Button size="sm" buttonRadius="full" disabled={isBusy} onClick={openUpload}>
          <Plus aria-hidden />
          {t('agents.add-skill')}
        </Button>
      }
    >
      <ChoiceField
        size="xs"
        className="max-w-56"
        aria-label={t('agents.library-filter-label')}
        value={filter.kind}
        onChange={(value) => filter.set('skillFilter', value)}
        options={KINDS.map((id) => ({ id, label: t(`agents.library-filter-${id}`) }))}
      />
      {filter.kind === 'space' && (
        <ChoiceField
          size="xs"
          className="max-w-56"
          aria-label={t('agents.library-space-filter')}
          value={filter.spaceId}
          onChange={(value) => filter.set('skillSpace', value)}
          options={[
            { id: 'all', label: t('agents.library-all-spaces') },
            ...spaces.map(({ id, name }) => ({ id, label: nameOf(name) })),
          ]}
        />
      )}
      <ChoiceField
        size="xs"
        className="max-w-56"
        aria-label={t('agents.library-status-filter')}
        value={filter.status}
        onChange={(value) => filter.set('skillStatus', value)}
        options={STATUSES.map((id) => ({ id, label: t(`agents.library-status-${id}`) }))}
      />
      <TooltipButton label={t('agents.library-refresh')} isBusy={isBusy} onClick={refresh}>
        <RefreshCw aria-hidden />
      </TooltipButton>
    </CollectionToolbar>
  );
}
