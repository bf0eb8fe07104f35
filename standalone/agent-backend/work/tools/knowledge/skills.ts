import { dirname } from 'node:path';
import type { SkillSummary } from '#api/skills.ts';
import { readText } from '../../../library/skills.ts';
import { createTool, type Tool } from '../tool.ts';

export function skillTools(skills: SkillSummary[]): Record<string, Tool> {
  return {
    use_skill: createTool('use_skill', {
      label: ({ name }) => ({
        kit: 'Skill Toolkit',
        method: 'load skill',
        // The page lists the skills that were used, and knows their names by the quotes.
        input: `"${withoutSign(name)}"`,
      }),
      async use({ name: given }) {
        const name = withoutSign(given);
        const skill =
          skills.find((one) => one.name === name) ??
          skills.find(({ skillDirName }) => skillDirName === name);
        if (!skill) throw new Error(`There is no skill ${name}.`);
        const text = await readText(skill.path);
        return `${text}\n\nThe skill's own files are in ${dirname(skill.path)}`;
      },
    }),
  };
}

/** Briefings and users write "#" before the names of skills. */
function withoutSign(name: string): string {
  return name.replace(/^#/, '');
}
