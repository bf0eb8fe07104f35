/*
 * Renders the strip above the Spaces, with a greeting on one side and four labelled figures on the
 * other. The greeting joins the part of the day with a name derived from the user's account, and
 * stands alone when there is no name. The count of Spaces comes from the caller and the other
 * three figures from hooks; whichever is undefined shows a dash until it is known.
 */
import { Blocks, Brain, LayoutGrid, type LucideIcon, Plug } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useConnectorCount } from '#page/connectors/index.ts';
import { useAuthStore } from '#page/foundation/account/auth-store.ts';
import { formatNumber } from '#page/foundation/texts/formats.ts';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { useSkillCount } from '#page/skills/index.ts';
import { dayTime, displayNameFromAccount } from './greeting.ts';
import { useMemoryLeft } from './use-memory-left.ts';

/** Greets the user and counts what they have. */
export function HomeHubOverview({ spaceCount }: { spaceCount?: number }) {
  const { t } = useTranslation();
  // The selector returns a string, so other changes in the store don't render this again. An empty
  // username falls through to the email, as || passes over empty text.
  const name = useAuthStore(({ username, email }) =>
    displayNameFromAccount(username || email || ''),
  );
  // The local hour is read while rendering. No timer renders again at 12 or 17, so the greeting
  // changes with the next render.
  const greeting = t(`layout.greeting-${dayTime(new Date().getHours())}`);
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-8 gap-y-4">
      <div className="min-w-0">
        <p dir="auto" className="w-fit max-w-full truncate font-semibold text-ds-text-body-large">
          {name ? t('layout.greeting-with-name', { greeting, name }) : greeting}
        </p>
        <p className="text-ds-ink-muted-default text-ds-text-meta">
          {t('layout.home-spaces-description')}
        </p>
      </div>
      <dl className="grid grid-cols-2 gap-x-8 gap-y-3 min-[900px]:grid-cols-[repeat(4,auto)]">
        <Stat icon={LayoutGrid} label={t('layout.spaces')} value={spaceCount} />
        <Stat icon={Plug} label={t('setting.connectors')} value={useConnectorCount()} />
        <Stat icon={Blocks} label={t('agents.skills')} value={useSkillCount()} />
        <Stat icon={Brain} label={t('layout.memory-left')} value={useMemoryLeft()} />
      </dl>
    </div>
  );
}

interface StatProps {
  icon: LucideIcon;
  label: string;
  /** Undefined while it isn't known. */
  value: number | undefined;
}

/**
 * Only undefined becomes a dash, so a count of 0 still shows as a figure.
 */
function Stat({ icon, label, value }: StatProps) {
  return (
    <div className="grid min-w-0 grid-cols-[auto_minmax(0,1fr)] items-center gap-x-ds-8">
      <dt className="contents text-ds-ink-muted-default text-ds-text-meta">
        <IconGlyph icon={icon} className="row-span-2" />
        <span className="truncate">{label}</span>
      </dt>
      <dd className="truncate font-semibold text-ds-text-base tabular-nums">
        {value === undefined ? '—' : formatNumber(value)}
      </dd>
    </div>
  );
}
