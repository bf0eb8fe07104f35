/*
 * Shows the name and description of a Space above a grid of its figures and properties. The counts
 * come from the caller, while status, location and creation date are read from the Space itself.
 * Every cell is a SpaceStat, which shows a placeholder for as long as its value is undefined.
 */
import {
  CalendarDays,
  CircleCheck,
  ListTodo,
  type LucideIcon,
  MapPin,
  MessagesSquare,
} from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { isLocalFolderSpace, spaceStatusLabel } from '#page/foundation/spaces/space-kinds.ts';
import type { Space } from '#page/foundation/spaces/space-records.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { formatShortDate } from '../list-formats.ts';

interface SpaceSummaryProps {
  space: Space;
  name: string;
  /** Undefined while they aren't known. */
  sessionCount: number | undefined;
  /**
   * The dash is for a number that couldn't be loaded, undefined for one still to come.
   */
  taskCount: number | '—' | undefined;
  automationCount: number | '—' | undefined;
}

/**
 * The three counts are gathered in one object and passed to the cells as they are.
 */
export function SpaceSummary({ space, name, ...counts }: SpaceSummaryProps) {
  const { t } = useTranslation();
  const location = t(
    isLocalFolderSpace(space) ? 'layout.files-tab-local' : 'layout.files-tab-remote',
  );
  // The name and description take their direction from their own text, which may differ from that
  // of the interface. A description of only spaces counts as none.
  return (
    <section className="flex flex-col gap-6">
      <div className="min-w-0">
        <p
          dir="auto"
          title={name}
          className="w-fit max-w-full truncate font-semibold text-ds-text-page tracking-tight"
        >
          {name}
        </p>
        <p dir="auto" className="w-fit text-ds-ink-muted-default text-ds-text-base">
          {space.description?.trim() || t('layout.no-description')}
        </p>
      </div>
      <dl className="grid grid-cols-1 gap-4 min-[560px]:grid-cols-2 min-[1180px]:grid-cols-3">
        <SpaceStat icon={MessagesSquare} label={t('layout.projects')} value={counts.sessionCount} />
        <SpaceStat icon={ListTodo} label={t('layout.tasks-heading')} value={counts.taskCount} />
        <SpaceStat
          icon={AutomationIcon}
          label={t('layout.triggers')}
          value={counts.automationCount}
        />
        <SpaceStat
          icon={CircleCheck}
          label={t('layout.home-list-status')}
          value={spaceStatusLabel(space.status, t)}
        />
        <SpaceStat icon={MapPin} label={t('layout.home-list-location')} value={location} />
        <SpaceStat
          icon={CalendarDays}
          label={t('layout.home-list-created')}
          value={formatShortDate(space.createdAt) || '—'}
        />
      </dl>
    </section>
  );
}

interface SpaceStatProps {
  icon: LucideIcon;
  label: string;
  /** Undefined while it is loading. */
  value: string | number | undefined;
}

/**
 * The dt has no box of its own ("contents"), so its icon and label are cells of the grid. The icon
 * spans both rows, the label takes the first, and the dd falls into place below the label. Moving
 * any of them changes that layout. Only an undefined value gives the placeholder, so a count of 0
 * is shown as 0.
 */
function SpaceStat({ icon, label, value }: SpaceStatProps) {
  return (
    <div className="grid min-w-0 grid-cols-[auto_minmax(0,1fr)] items-center gap-x-ds-12">
      <dt className="contents text-ds-ink-muted-default text-ds-text-meta">
        <span className="row-span-2 flex size-10 items-center justify-center rounded-field border border-ds-hairline-subtle-default bg-ds-neutral-default-default">
          <IconGlyph icon={icon} />
        </span>
        <span className="truncate">{label}</span>
      </dt>
      <dd
        title={typeof value === 'string' ? value : undefined}
        className="truncate font-semibold text-ds-text-title tabular-nums"
      >
        {value ?? <Placeholder className="my-1 h-4 w-12 rounded-4" />}
      </dd>
    </div>
  );
}
