import type { SkillConfig, SkillSummary, User } from '#api/backend.ts';
import type { Records } from '#disk/records.ts';
import { Skills } from './skills.ts';

/** The skills that the user lets this agent use. Those without settings are for everybody. */
export async function findEnabledSkills(
  { folder, records }: { folder: string; records: Records },
  { email, user_id }: User,
  agent: string,
): Promise<SkillSummary[]> {
  const configs = records.table<SkillConfig>('skill_configs');
  const [name = ''] = email.split('@');
  const config = configs.get(`user_${asId(String(user_id))}`) ?? configs.get(asId(name));
  const all = await new Skills(folder).all();
  return all.filter((skill) => {
    const settings = config?.skills[skill.name];
    if (!settings) return true;
    const { isGlobal, selectedAgents } = settings.scope;
    return (
      settings.enabled && (isGlobal || selectedAgents.some((one) => plain(one) === plain(agent)))
    );
  });
}

/** As the page names users in the settings of skills. */
function asId(text: string): string {
  return text.replace(/[\\/*?:"<>|\s]/g, '_').replace(/^\.+|\.+$/g, '');
}

/** An agent is listed by its type or by the name that the user reads. */
function plain(agent: string): string {
  return agent.toLowerCase().replace(/[\s_]+/g, ' ');
}
