import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { chooseTests } from './choose-tests.mjs';

test('source files stand for the tests that import them, all else for tests with that name', async () => {
  const root = await realpath(await mkdtemp(join(tmpdir(), 'quelix-choose-tests-')));
  onTestFinished(() => rm(root, { recursive: true }));
  const files = {
    'kettle/heat.ts': 'export const heat = 100;',
    'kettle/lid.ts': 'export const lid = true;',
    'tea/tea.ts': "export { heat } from '../kettle/heat.ts';",
    'tea/tea.test.ts': "import './tea.ts';",
    'tea/cup.test.ts': '',
  };
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(root, name)), { recursive: true });
    await writeFile(join(root, name), content);
  }

  const importing = ['tea/tea.test.ts'];
  const cases = {
    'kettle/heat.ts': { importing },
    './kettle': { importing },
    [join(root, 'tea/tea.ts')]: { importing },
    './kettle/lid.ts': { notImported: ['kettle/lid.ts'] },
    './tea/cup.test.ts': { names: ['tea/cup.test.ts'] },
    tea: { names: ['tea'] },
    cup: { names: ['cup'] },
    saucer: { names: ['saucer'] },
  };
  const nothing = { names: [], importing: [], notImported: [] };
  for (const [given, chosen] of Object.entries(cases)) {
    expect(await chooseTests(root, [given]), given).toEqual({ ...nothing, ...chosen });
  }
  expect(await chooseTests(root, ['cup', 'kettle/lid.ts', 'tea/tea.ts'])).toEqual({
    names: ['cup'],
    importing,
    notImported: ['kettle/lid.ts'],
  });
});
