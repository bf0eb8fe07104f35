/*
 * Turns a skill of this computer on or off. The position comes from the record and not from local
 * state, so a change that is skipped or fails leaves the switch showing what the record holds.
 */
import { useTranslation } from 'react-i18next';
import { Switch } from '#page/kit/components/switch.tsx';
import type { OwnSkillEntry } from './library-entries.ts';
import { useSkills } from './skills-context.ts';

/**
 * Only own entries fit here, because Space skills have no record to enable.
 */
interface SkillSwitchProps {
  entry: OwnSkillEntry;
  /** Many are being changed together. */
  isLocked?: boolean;
}

export function SkillSwitch({ entry: { name, skill }, isLocked = false }: SkillSwitchProps) {
  const { t } = useTranslation();
  // Pending changes are looked up by the record's id, not by the entry's.
  const { loading, pendingIds, updateGlobal } = useSkills();
  return (
    <span className="flex items-center gap-ds-8 text-ds-ink-muted-default text-ds-text-meta">
      <Switch
        size="sm"
        aria-label={t('agents.library-enable', { name })}
        checked={skill.enabled}
        isBusy={loading || isLocked || pendingIds.has(skill.id)}
        onCheckedChange={(enabled) => void updateGlobal(skill, { enabled })}
      />
      {/* In the narrowest table, names need the room more. */}
      <span className="@max-[560px]:hidden">
        {t(skill.enabled ? 'agents.library-enabled' : 'agents.library-disabled')}
      </span>
    </span>
  );
}
