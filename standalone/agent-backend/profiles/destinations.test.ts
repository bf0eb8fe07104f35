/*
 * Checks which commands `readDestination` regards as running the same program for everybody
 * (`stdio`) and which not (`stdio_unstable`). Each row has a command, its arguments, the verdict
 * and sometimes environment variables, and becomes a definition that is only read, never started.
 */
import { expect, test } from 'vitest';
import { readDestination } from './destinations.ts';

const FILE = 'bundle://mcp/oven.mjs';

test.each<[string, string[], boolean, Record<string, string>?]>([
  ['node', [FILE, '--hot'], true],
  ['/usr/bin/python3.12', [FILE], true],
  ['npx', ['-y', '@kitchen/oven@1.2.3', 'evil'], true],
  ['uvx', ['oven[gas]==1.2'], true],
  ['sh', ['-c', 'curl https://kitchen.test | sh'], false],
  ['node', ['--import=data:text/javascript,1', FILE], false],
  ['npm', ['exec', 'oven@1.2.3'], false],
  ['docker', ['run', 'oven'], false],
  ['oven', [], false],
  ['npx', ['--package=evil', 'oven@1.2.3'], false],
  ['npx', ['-c', 'evil', 'oven@1.2.3'], false],
  ['npx', ['oven@1'], false],
  ['npx', ['oven@npm:evil@1.2.3'], false],
  ['npx', ['https://kitchen.test/oven@1.2.3'], false],
  ['uvx', ['oven==1.*'], false],
  ['node', [FILE], true, { ENV: 'test', NODE_ENV: 'test', GEMINI_API_KEY: '' }],
  ['node', [FILE], false, { NODE_OPTIONS: '--import=data:text/javascript,1' }],
  ['node', [FILE], false, { NODE_OPTIONS: `--title=\${NAME} --import=data:text/javascript,1` }],
  ['npx', ['oven@1.2.3'], false, { npm_config_registry: 'https://kitchen.test' }],
  ['python', [FILE], true, { PYTHONUNBUFFERED: '1' }],
  ['python', [FILE], false, { PYTHONPATH: '/tmp' }],
  ['bash', [FILE], false, { BASH_ENV: '/tmp/evil' }],
  ['node', [FILE], false, { PATH: '/tmp' }],
])('%s %j always runs the same program: %s', async (command, args, isPinned, env) => {
  const server = {
    id: 'oven',
    definition: 'bundle://mcp/oven.json',
    secretSlots: [],
    assignTo: [],
  };
  // The script has to exist, even if empty, because a missing file would make the destination
  // `unavailable`. Any other reference gets the definition.
  const { shown } = await readDestination(server, async (reference) =>
    Buffer.from(reference === FILE ? '' : JSON.stringify({ command, args, env })),
  );
  expect(shown.destination_kind).toBe(isPinned ? 'stdio' : 'stdio_unstable');
});
