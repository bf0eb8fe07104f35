import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { bundleBackend } from './backend-process.ts';
import { Chat } from './chat.ts';
import { CERTIFICATE, openCompanyNetwork } from './company-network.ts';
import { textOf } from './model/conversation.ts';
import { startModelServer } from './model/model-server.ts';
import { call, say } from './model/recording.ts';
import { startOutsideServices } from './outside-stand-in.ts';

let program: Awaited<ReturnType<typeof bundleBackend>>;
beforeAll(async () => {
  program = await bundleBackend();
});
afterAll(() => program?.remove());

const endings: (() => unknown)[] = [];
let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-company-'));
});
afterEach(async () => {
  vi.unstubAllEnvs();
  for (const end of endings.splice(0).reverse()) await end();
  await rm(folder, { recursive: true, maxRetries: 10 });
});

test.each([
  ['https://models.company.test', 'HTTPS_PROXY'],
  ['http://models.company.test:8080', 'https_proxy'],
])('agents work in a company network, with the model at %s', async (site, variable) => {
  const outside = await startOutsideServices();
  endings.push(outside.close);
  const models = await startModelServer();
  endings.push(models.close);
  const model = new URL(
    models.play('model', [
      call('search_web', { query: 'milk' }),
      call('board__querit_search', { query: 'milk' }),
      call('run_command', { command: 'git push origin main', purpose: 'Hand in the work' }),
      say('Done'),
    ]),
  );
  const services = Number(new URL(outside.env.QUELIX_EXA_URL).port);
  const network = await openCompanyNetwork(
    {
      'mcp.querit.ai': services,
      'board.company.test': services,
      'models.company.test': Number(model.port),
    },
    folder,
  );
  endings.push(network.close);

  const certificate = join(folder, 'company.pem');
  await writeFile(certificate, CERTIFICATE.cert);
  vi.stubEnv(variable, network.proxy);
  vi.stubEnv(
    variable.replace(/https/i, (text) => text.slice(0, -1)),
    network.proxy,
  );
  vi.stubEnv('NODE_EXTRA_CA_CERTS', certificate);
  // Git otherwise uses the system's authorities, which a test can't change.
  vi.stubEnv('GIT_SSL_CAINFO', certificate);
  const work = join(folder, 'work');
  const git = (...argv: string[]) => execFileSync('git', argv, { encoding: 'utf8' });
  git('init', '--quiet', '--bare', join(folder, 'tea.git'));
  git('init', '--quiet', '--initial-branch=main', work);
  const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@company.test'];
  git('-C', work, ...author, 'commit', '--quiet', '--allow-empty', '--message=Brew');
  git('-C', work, 'remote', 'add', 'origin', 'https://git.company.test/tea.git');

  const backend = await program.start(join(folder, 'backend'));
  endings.push(backend.kill);
  const chat = new Chat(
    backend.address,
    {
      api_url: site + model.pathname,
      space_root_path: work,
      search_config: { QUERIT_ENABLED: 'true' },
      installed_mcp: { mcpServers: { board: { url: 'https://board.company.test/mcp' } } },
    },
    { reply: () => '', allows: () => true },
  );
  endings.push(() => chat.close());

  expect(await chat.ask('Hand in the work')).toEqual({ step: 'end', text: 'Done' });
  const told = models
    .requestsTo('model')
    .at(-1)
    ?.messages.filter(({ role }) => role === 'tool');
  expect(told?.map(textOf)).toEqual([
    'Milk\nhttps://milk.test',
    expect.stringContaining('https://milk.test'),
    expect.stringContaining('main -> main'),
  ]);
  expect(git('-C', join(folder, 'tea.git'), 'log', '--format=%s', 'main')).toBe('Brew\n');
  expect(network.asked.filter((request) => /127\.0\.0\.1|localhost/.test(request))).toEqual([]);
});
