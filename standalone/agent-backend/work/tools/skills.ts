/*
 * Offers the given skills as a single tool, which finds a skill by what the model calls it and
 * returns its text with its folder.
 */
import { dirname } from 'node:path';
import type { SkillSummary } from '#api/skills.ts';
import { readText } from '../../library/skills.ts';
import { createTool, type Tool } from './tool.ts';

export function skillTools(skills: SkillSummary[]): Record<string, Tool> {
  return {
    use_skill: createTool('use_skill', {
      label: ({ name }) => ({ kit: 'Skill Toolkit', method: 'load skill', input: name }),
      async use({ name: given }) {
        const name = given.replace(/^#/, '');
        // A name goes before a folder's name, even if the skill with that folder comes earlier in
        // the list.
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
