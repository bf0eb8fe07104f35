/*
 * Shows one skill of the library with its actions, its agent access and its files. The entry is
 * looked up by id in the shared skills state at each render, so the page follows changes there and
 * falls back to a message when the entry isn't found. A skill from a space has no switch here and
 * shows its agent access in a different way from the user's own skills.
 */
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { DetailHeader } from '#page/kit/components/detail-header.tsx';
import { SkillActionsMenu } from '../library/skill-actions-menu.tsx';
import { SkillAgentAccessMenu } from '../library/skill-agent-access-menu.tsx';
import { SkillSwitch } from '../library/skill-switch.tsx';
import { SkillKindBadge, SpaceAgentAccess } from '../library/skill-tags.tsx';
import { useSkills } from '../library/skills-context.ts';
import { SkillFilesPanel } from './skill-files-panel.tsx';

export interface SkillDetailPageProps {
  /** Of a library entry, which may have gone. */
  skillId: string;
  onNavigateHome: () => void;
  onNavigateToSkills: () => void;
}

export default function SkillDetailPage({
  skillId,
  onNavigateHome,
  onNavigateToSkills,
}: SkillDetailPageProps) {
  const { t } = useTranslation();
  // Both counters are part of the file panel's key, so a change of either mounts the panel anew
  // and an own skill's files are listed again.
  const { entries, refreshKey, previewGeneration } = useSkills();
  // Undefined while the library is still loading as well as after the entry has gone. MissingSkill
  // tells the two apart.
  const entry = entries.find(({ id }) => id === skillId);

  return (
    <div className="flex min-h-0 w-full flex-1 flex-col">
      <DetailHeader
        onHome={onNavigateHome}
        segments={[
          { label: t('agents.skills'), onClick: onNavigateToSkills },
          { label: entry?.name ?? t('agents.library-title') },
        ]}
        itemId={entry?.id}
        actions={
          entry && (
            <>
              {entry.kind !== 'space' && <SkillSwitch entry={entry} />}
              <SkillActionsMenu entry={entry} />
            </>
          )
        }
      />
      {entry ? (
        <>
          <div className="flex shrink-0 items-center gap-ds-8 px-ds-16 py-ds-8">
            <SkillKindBadge kind={entry.kind} />
            {entry.kind === 'space' ? (
              <SpaceAgentAccess entry={entry} />
            ) : (
              <SkillAgentAccessMenu skill={entry.skill} />
            )}
          </div>
          <SkillFilesPanel key={`${entry.id}:${refreshKey}:${previewGeneration}`} entry={entry} />
        </>
      ) : (
        <MissingSkill />
      )}
    </div>
  );
}

/**
 * Offers a retry only when neither the skills nor the profiles are loading, and keeps it disabled
 * as long as some entry is pending.
 */
function MissingSkill() {
  const { t } = useTranslation();
  const { loading, profilesLoading, pendingIds, refresh } = useSkills();
  const isLoading = loading || profilesLoading;
  return (
    <div
      role="status"
      className="flex flex-1 flex-col items-center justify-center gap-ds-12 p-6 text-ds-ink-muted-default text-ds-text-base"
    >
      <p>{t(isLoading ? 'agents.library-loading' : 'agents.library-not-found')}</p>
      {!isLoading && (
        <Button variant="secondary" size="sm" disabled={pendingIds.size > 0} onClick={refresh}>
          {t('agents.library-retry')}
        </Button>
      )}
    </div>
  );
}
