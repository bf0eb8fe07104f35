import { expect, test } from 'vitest';
import { fitSkills } from './context-window.ts';

test('a model with a small context window still knows the names of all skills', () => {
  const skills = Array.from({ length: 300 }, (_, number) => ({
    name: `Tea ${number}`,
    skillDirName: `tea-${number}`,
    description: 'Makes tea. '.repeat(50),
    path: '',
    isExample: false,
  }));
  const fitted = fitSkills(skills, 16_000);
  expect(fitted.map(({ name }) => name)).toEqual(skills.map(({ name }) => name));
  expect(fitted[0]?.description).toMatch(/^Makes tea.*…$/);
  expect(JSON.stringify(fitted.map(({ description }) => description)).length).toBeLessThan(12_000);
  expect(fitSkills(skills, null)).toBe(skills);
  expect(fitSkills(skills.slice(0, 9), 16_000)).toEqual(skills.slice(0, 9));
});
