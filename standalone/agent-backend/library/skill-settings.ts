import { sanitizeUserIdPart } from '#api/skill-names.ts';
import type { SkillConfig, SkillSettings, SkillSummary, SkillUser } from '#api/skills.ts';
import type { User } from '#api/user.ts';
import type { Records } from '#disk/records.ts';
import { requiredText } from '../../http/routes.ts';

/** Which skills each user has enabled, and for which agents. */
export class SkillSwitches {
  private readonly configs;

  constructor(records: Records) {
    this.configs = records.table<SkillConfig>('skill_configs');
  }

  /** Also finds settings that were stored under the user's former id. */
  of(user: Partial<SkillUser>): SkillConfig {
    const former = user.legacy_user_id ? this.configs.get(user.legacy_user_id) : undefined;
    return this.configs.get(requiredText(user, 'user_id')) ?? former ?? { skills: {} };
  }

  /** Skills without settings are enabled for everyone. */
  begin(user: SkillUser, skills: SkillSummary[]): SkillConfig {
    const known = this.of(user).skills;
    const added = skills.filter(({ name }) => !Object.hasOwn(known, name));
    const scope = { isGlobal: true, selectedAgents: [] };
    const addedAt = Date.now();
    return this.configs.put(user.user_id, {
      skills: {
        ...Object.fromEntries(
          added.map(({ name, isExample }) => [name, { enabled: true, scope, addedAt, isExample }]),
        ),
        ...known,
      },
    });
  }

  change(user: Partial<SkillUser>, name: string, settings: SkillSettings | null): void {
    const others = Object.entries(this.of(user).skills).filter(([other]) => other !== name);
    const now = settings ? [...others, [name, settings] as const] : others;
    this.configs.put(requiredText(user, 'user_id'), { skills: Object.fromEntries(now) });
  }

  /** The skills that this agent may use in the user's tasks. */
  enabled(skills: SkillSummary[], { email, user_id }: User, agent: string): SkillSummary[] {
    const [name = ''] = email.split('@');
    const id = sanitizeUserIdPart(user_id);
    const legacyId = sanitizeUserIdPart(name);
    const config =
      (id && this.configs.get(`user_${id}`)) || (legacyId && this.configs.get(legacyId));
    const settings = new Map(Object.entries(config ? config.skills : {}));
    return skills.filter((skill) => {
      const { enabled = true, scope } = settings.get(skill.name) ?? {};
      const isForAgent =
        !scope || scope.isGlobal || scope.selectedAgents.some((one) => plain(one) === plain(agent));
      return enabled && isForAgent;
    });
  }
}

/** Agents are listed by their type or by the name that the user sees. */
function plain(agent: string): string {
  return agent.toLowerCase().replace(/[\s_]+/g, ' ');
}
