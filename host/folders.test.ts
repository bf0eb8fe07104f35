import { expect, test } from 'vitest';
import { safeId, userFolderName } from '#disk/folder-names.ts';
import { findFolders } from './folders.ts';

test.each([
  ['linux', {}, '/home/ann/.config/quelix'],
  ['linux', { XDG_CONFIG_HOME: '/cfg' }, '/cfg/quelix'],
  ['darwin', { XDG_CONFIG_HOME: '/cfg' }, '/home/ann/Library/Application Support/Quelix'],
  ['win32', { APPDATA: 'C:\\Roaming' }, 'C:\\Roaming\\Quelix'],
] as const)('user data on %s with %o', (platform, env, expected) => {
  const machine = { platform, env, home: '/home/ann' };
  expect(findFolders(machine).userData).toBe(expected);
  expect(findFolders({ ...machine, userDataFolder: '/elsewhere' }).userData).toBe('/elsewhere');
});

test("tasks are stored in their project, or directly in the user's folder", () => {
  const folders = findFolders({ platform: 'linux', env: {}, home: '/h' });
  expect(folders.taskFolder('a.b@x.org', 't-1', 'p_1')).toBe('/h/quelix/a_b/project_p_1/task_t-1');
  expect(folders.taskFolder('a.b@x.org', '../t')).toBe('/h/quelix/a_b/task_t');
  expect(folders.taskLog('a.b@x.org', 't/1')).toBe('/h/.quelix/a_b/task_t1');
  expect(() => folders.taskFolder('a@x.org', 't', '')).toThrow();
  expect(() => folders.taskFolder('a@x.org', '..', 'p')).toThrow();
});

test.each([
  ['ann@example.com', 'ann'],
  ['ann.b.lee@example.com', 'ann_b.lee'],
  ['..@example.com', '_.'],
  ['../../etc@example.com', '_._.._etc'],
  ['C:\\x@example.com', 'C__x'],
  ['a b\tc\0d\n@example.com', 'a_b_c_d_'],
  ['<>:"/\\|?*', '_________'],
  ['юля+1@example.com', 'юля+1'],
])('%j has the folder %j', (email, expected) => {
  expect(userFolderName(email)).toBe(expected);
});

test.each(['', '@example.com'])('%j names no folder', (email) => {
  expect(() => userFolderName(email)).toThrow();
});

test.each([
  ['7f3a-b_1', '7f3a-b_1'],
  ['a/b', 'ab'],
  ['../../x', 'x'],
  ['x\0.\\y', 'xy'],
])('the id %j becomes %j', (id, expected) => {
  expect(safeId(id)).toBe(expected);
});

test.each(['', '..', '/', ' ', 'ж'])('nothing is left of the id %j', (id) => {
  expect(() => safeId(id)).toThrow();
});
