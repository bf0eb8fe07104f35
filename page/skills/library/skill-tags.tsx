/*
 * Small labels for where a skill comes from and which agents may use it. The wording for access is
 * shared: the tag of a Space skill and the access menu of an own skill both reduce their data to
 * "all agents" or a count and let useAgentAccessText choose the text.
 */
import { useTranslation } from 'react-i18next';
import { joinList } from '#page/foundation/texts/formats.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { Tag } from '#page/kit/components/tag.tsx';
import type { SkillKind, SpaceSkillEntry } from './library-entries.ts';

/**
 * The record type demands colours for each new kind. The trailing `!` makes them win over those of
 * the badge variant.
 */
const KIND_CLASSES: Record<SkillKind, string> = {
  builtin: 'bg-violet-100! text-violet-800! dark:bg-violet-950! dark:text-violet-200!',
  global: 'bg-blue-100! text-blue-800! dark:bg-blue-950! dark:text-blue-200!',
  space: 'bg-teal-100! text-teal-800! dark:bg-teal-950! dark:text-teal-200!',
};

/** Where a skill comes from. */
export function SkillKindBadge({ kind }: { kind: SkillKind }) {
  const { t } = useTranslation();
  // The key is built from the kind, so each kind needs a translation such as
  // `agents.library-filter-builtin`.
  const text = t(`agents.library-filter-${kind}`);
  return (
    <Badge
      variant="secondary"
      size="sm"
      title={text}
      className={joinClassNames('max-w-full', KIND_CLASSES[kind])}
    >
      <span className="truncate">{text}</span>
    </Badge>
  );
}

interface AgentAccess {
  allAgents: boolean;
  agentCount: number;
}

/** How many agents of its Space may use a skill. */
export function SpaceAgentAccess({ entry: { assignTo } }: { entry: SpaceSkillEntry }) {
  // In a profile, an empty list means all agents, unlike an empty selection on an own skill. A
  // repeated agent counts once.
  const text = useAgentAccessText({
    allAgents: assignTo.length === 0,
    agentCount: new Set(assignTo).size,
  });
  return <Tag size="sm" emphasis="subtle" title={joinList(assignTo) || undefined} text={text} />;
}

export function useAgentAccessText({ allAgents, agentCount }: AgentAccess): string {
  const { t } = useTranslation();
  // Comes first because the count is 0 both when all agents are allowed and when none are.
  if (allAgents) return t('agents.all-agents');
  return agentCount > 0
    ? t('agents.library-agent-count', { count: agentCount })
    : t('agents.library-no-agents');
}
