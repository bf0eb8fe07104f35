export { toSkillDirName } from './skill-names.ts';
export { createSkillsReader } from './skills-at-start.ts';
export { forgetSkills, useSkillsStore } from './skills-store.ts';
