/*
 * Lets the user give a skill to all agents or to chosen ones. The boxes and the label follow the
 * scope of the skill record, and no choice is kept here: each click builds a complete new scope
 * and passes it to updateGlobal of the skills context. Agent names are normalized on both sides,
 * so that stored selections and menu options can be compared as strings.
 */
import { ChevronDown } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useWorkerList } from '#page/foundation/account/worker-list.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import { AGENT_TYPE_OPTIONS, normalizeAgentType } from '#page/kit/components/agent-catalogue.tsx';
import { FOCUS_RING_CLASS, joinClassNames } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { Tag } from '#page/kit/components/tag.tsx';
import type { SkillRecord } from '../skills-store.ts';
import { useAgentAccessText } from './skill-tags.tsx';
import { useSkills } from './skills-context.ts';

/** Shows who may use a skill, and lets the user choose. */
export function SkillAgentAccessMenu({ skill }: { skill: SkillRecord }) {
  const { t } = useTranslation();
  const { loading, pendingIds, updateGlobal } = useSkills();
  const workers = useWorkerList();
  const { isGlobal } = skill.scope;
  // Two spellings of one agent become one value here, so the label doesn't count it twice.
  const selected = new Set(skill.scope.selectedAgents.map(normalizeAgentType));
  const label = useAgentAccessText({ allAgents: isGlobal, agentCount: selected.size });
  const isBusy = loading || pendingIds.has(skill.id);

  // Both fields are sent together. Ticking "all agents" clears the single choices, and unticking
  // it leaves an empty list, which means no agent until one is ticked.
  const choose = (allAgents: boolean, agents: string[]) =>
    void updateGlobal(skill, { scope: { isGlobal: allAgents, selectedAgents: agents } });

  // Works out the selection after one box changes. With all agents allowed, every box looks
  // ticked, so the start is the full list of options: of A, B and C, unticking B leaves A and C.
  // Otherwise it starts from the stored selection: with A chosen, ticking C gives A and C. The
  // agent is removed before it is added, so it can't occur twice.
  function choiceOf(agent: string, isChosen: boolean): string[] {
    const now = isGlobal ? buildAgentOptions(workers).map(({ value }) => value) : [...selected];
    const others = now.filter((one) => one !== agent);
    return isChosen ? [...others, agent] : others;
  }
  // Shared by all boxes. Cancelling the select event keeps the menu open in the way of Radix
  // menus, so several agents can be changed in a row.
  const item = { disabled: isBusy, onSelect: (event: Event) => event.preventDefault() };
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={isBusy}>
        <Tag asChild size="sm" emphasis="subtle">
          <button
            type="button"
            aria-label={t('common.label-value', {
              label: t('agents.library-agent-access', { name: skill.name }),
              value: label,
            })}
            className={joinClassNames(
              'cursor-pointer hover:bg-ds-neutral-default-hover disabled:cursor-default disabled:opacity-50',
              FOCUS_RING_CLASS,
            )}
          >
            {label}
            <ChevronDown aria-hidden className="size-icon-xs" />
          </button>
        </Tag>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuLabel>{t('agents.select-agent-access')}</DropdownMenuLabel>
        <DropdownMenuCheckboxItem
          {...item}
          checked={isGlobal}
          onCheckedChange={(isChecked) => choose(isChecked, [])}
        >
          {t('agents.all-agents')}
        </DropdownMenuCheckboxItem>
        <DropdownMenuSeparator />
        {buildAgentOptions(workers).map(({ value, label: name }) => (
          <DropdownMenuCheckboxItem
            key={value}
            {...item}
            checked={isGlobal || selected.has(value)}
            onCheckedChange={(isChecked) => choose(false, choiceOf(value, isChecked))}
          >
            {name}
          </DropdownMenuCheckboxItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** The agents that come with the application, then the user's own. */
function buildAgentOptions(workers: OwnWorker[]): { value: string; label: string }[] {
  // The cast widens the ids to plain strings, since the names of the user's own agents are added
  // to the same list.
  const options = AGENT_TYPE_OPTIONS.filter(({ id }) => id !== 'social_media_agent').map(
    ({ id, name }) => ({ value: id as string, label: name }),
  );
  // Each name is compared with the list as it grows, so neither a built-in type nor two workers
  // with the same normalized name appear twice. Keys and ticks in the menu rely on these values
  // being distinct.
  for (const type of workers.map(({ name }) => normalizeAgentType(name))) {
    const isListed = options.some(({ value }) => value === type);
    if (!isListed) options.push({ value: type, label: type });
  }
  return options;
}
