import { Blocks, Bot, FolderOpen, type LucideIcon, ToggleRight } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { type SkillLibraryEntry, skillLibraryStats } from '../library/library-entries.ts';

/** Totals over the whole library, whatever the list shows of it. */
export function SkillLibraryOverview({ entries }: { entries: SkillLibraryEntry[] }) {
  const { t } = useTranslation();
  const { total, enabled, spaces, selectedAgents } = skillLibraryStats(entries);
  return (
    <section aria-label={t('agents.library-overview')}>
      <dl className="grid grid-cols-2 min-[1180px]:grid-cols-4 gap-ds-12">
        <SkillOverviewStat
          icon={Blocks}
          label={t('agents.library-dashboard-total')}
          value={total}
        />
        <SkillOverviewStat
          icon={ToggleRight}
          label={t('agents.library-dashboard-enabled')}
          value={enabled}
        />
        <SkillOverviewStat
          icon={FolderOpen}
          label={t('agents.library-dashboard-spaces')}
          value={spaces}
        />
        <SkillOverviewStat
          icon={Bot}
          label={t('agents.library-dashboard-selected')}
          value={selectedAgents}
        />
      </dl>
    </section>
  );
}

interface SkillOverviewStatProps {
  icon: LucideIcon;
  label: string;
  value: number;
}

function SkillOverviewStat({ icon, label, value }: SkillOverviewStatProps) {
  return (
    <div className="flex items-center gap-ds-12 rounded-card bg-ds-neutral-default-default p-ds-12">
      <dt className="flex min-w-0 flex-1 items-center gap-ds-12 text-ds-ink-muted-default text-ds-text-meta">
        <IconGlyph icon={icon} />
        <span className="truncate">{label}</span>
      </dt>
      <dd className="font-semibold text-ds-text-title tabular-nums">{formatNumber(value)}</dd>
    </div>
  );
}
