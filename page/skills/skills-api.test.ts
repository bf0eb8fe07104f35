/*
 * Checks that an import repeated after a lost answer doesn't report the skills it added itself as
 * conflicts.
 */
import { expect, test } from 'vitest';
import { startServices } from '#page/testing/services.ts';
import { importSkillArchive } from './skills-api.ts';

test.each([
  [
    'only those that were there before',
    ['Tea', 'Cake'],
    [{ folderName: 'Cake', skillName: 'Cake' }],
  ],
  ['nothing if all are new', ['Tea'], undefined],
])('after a lost answer, an import asks about %s', async (_, names, conflicts) => {
  let isAdded = false;
  startServices({
    'GET /skills': { success: true, skills: [{ name: 'Cake', skillDirName: 'Cake' }] },
    'POST /skills/import': () => {
      // The first attempt is recorded and then fails like a broken connection, so the repeat finds
      // its own skills in the way.
      if (isAdded) {
        const found = names.map((name) => ({ folderName: name, skillName: name }));
        return { success: false, conflicts: found };
      }
      isAdded = true;
      throw new TypeError('Failed to fetch');
    },
  });
  const outcome = await importSkillArchive(new Uint8Array());
  // toEqual ignores undefined properties, so a plain success also matches.
  expect(outcome).toEqual({ success: conflicts === undefined, conflicts });
});
