/*
 * Draws four totals of the skill library as a description list. They are counted from all entries
 * in each render that isn't loading, and go to four tiles that differ only in icon, label and
 * number. While entries are still to come, the same tiles stand there with a dash.
 */
import { Blocks, Bot, FolderOpen, type LucideIcon, ToggleRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { type SkillLibraryEntry, skillLibraryStats } from '../library/library-entries.ts';

interface SkillLibraryOverviewProps {
  entries: SkillLibraryEntry[];
  /** Some are still to come. The overview has its place already, so that the list below stays in its own. */
  isLoading: boolean;
}

/** Totals over the whole library, whatever the list shows of it. */
export function SkillLibraryOverview({ entries, isLoading }: SkillLibraryOverviewProps) {
  const { t } = useTranslation();
  // Null makes each value below undefined, so no total is shown that would still grow as more
  // profiles arrive.
  const stats = isLoading ? null : skillLibraryStats(entries);
  return (
    <section aria-label={t('agents.library-overview')}>
      <dl className="grid grid-cols-2 min-[1180px]:grid-cols-4 gap-ds-12">
        <SkillOverviewStat
          icon={Blocks}
          label={t('agents.library-dashboard-total')}
          value={stats?.total}
        />
        <SkillOverviewStat
          icon={ToggleRight}
          label={t('agents.library-dashboard-enabled')}
          value={stats?.enabled}
        />
        <SkillOverviewStat
          icon={FolderOpen}
          label={t('agents.library-dashboard-spaces')}
          value={stats?.spaces}
        />
        <SkillOverviewStat
          icon={Bot}
          label={t('agents.library-dashboard-selected')}
          value={stats?.selectedAgents}
        />
      </dl>
    </section>
  );
}

interface SkillOverviewStatProps {
  icon: LucideIcon;
  label: string;
  /** Undefined while it isn't known. */
  value: number | undefined;
}

/**
 * Zero is a known total and is formatted like any other; only undefined gives the dash. A mere
 * test for truth would make an empty library look like one that is still loading.
 */
function SkillOverviewStat({ icon, label, value }: SkillOverviewStatProps) {
  return (
    <div className="flex items-center gap-ds-12 rounded-card bg-ds-neutral-default-default p-ds-12">
      <dt className="flex min-w-0 flex-1 items-center gap-ds-12 text-ds-ink-muted-default text-ds-text-meta">
        <IconGlyph icon={icon} />
        <span className="truncate">{label}</span>
      </dt>
      <dd className="font-semibold text-ds-text-title tabular-nums">
        {value === undefined ? '—' : formatNumber(value)}
      </dd>
    </div>
  );
}
