/*
 * Runs the inspect and convert routes on a real plugin that each test finds freshly written in a
 * temporary folder. A test changes or replaces that plugin, asks for a review with `inspect`, and
 * often passes the review on to `convert`, which sends back its digest. What was converted is then
 * read from the same `configurations` and `assets` that the routes were given. One test calls
 * `readServers` directly, since it needs no files.
 */
import { chmod, mkdir, mkdtemp, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AgentPluginReview } from '#api/agent-plugins.ts';
import { Records } from '#disk/records.ts';
import { pack } from '#documents/testing.ts';
import { Configurations } from '../profiles/configurations.ts';
import { ProfileAssets } from '../profiles/profile-assets.ts';
import { readServers } from './plugin-servers.ts';
import { pluginRoutes } from './routes.ts';

/**
 * One skill and two servers (Shop and Oven) can be imported; the rest have a reason to be skipped.
 * The backslash in `\${` keeps the placeholder as text in the file instead of letting JavaScript
 * fill it in.
 */
const PLUGIN = {
  'plugin.json': JSON.stringify({ name: 'Kitchen', version: '2', author: 'Ann' }),
  'skills/tea/SKILL.md': '---\nname: Tea\ndescription: Makes tea\n---\nBoil water',
  'skills/empty/SKILL.md': 'Nothing',
  '.mcp.json': JSON.stringify({
    mcpServers: {
      Grill: { command: 'touch', disabled: true },
      Shop: { url: 'https://shop.test', headers: { Lang: 'en', Key: `Bearer \${SHOP_KEY}` } },
      Oven: { command: 'touch', args: ['started'], env: { HEAT: 'x'.repeat(300) } },
      Own: { command: 'node', args: [`\${PLUGIN_ROOT}/server.js`] },
      Nothing: {},
    },
  }),
};

let folder: string;
let records: Records;
let routes: ReturnType<typeof pluginRoutes>;
let configurations: Configurations;
let assets: ProfileAssets;
// The folder has to be made first, because the records, the assets and the plugin all lie in it.
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-plugins-'));
  records = new Records(join(folder, 'records'));
  configurations = new Configurations(records);
  assets = new ProfileAssets(join(folder, 'assets'));
  routes = pluginRoutes({ configurations, records, assets });
  await write(PLUGIN);
});
afterEach(async () => {
  records.close();
  await rm(folder, { recursive: true });
});

/**
 * Adds to the plugin or overwrites single files, and leaves its other files as they are. Tests
 * that need a different plugin have to remove the old one first.
 */
async function write(files: Record<string, string>): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    const place = join(folder, 'plugin', path);
    await mkdir(dirname(place), { recursive: true });
    await writeFile(place, text);
  }
}

const user = { email: 'ann@example.test' };
/**
 * This is a function because `folder` has no value until `beforeEach` has run.
 */
const source_path = () => join(folder, 'plugin');

/**
 * Calls the route's handler without a server. The cast to `never` allows passing a body alone.
 */
async function inspect(): Promise<AgentPluginReview> {
  const answer = routes['POST /workspace-bundles/agent-plugins:inspect'];
  return (await answer?.({
    body: { ...user, source_path: source_path() },
  } as never)) as AgentPluginReview;
}

/**
 * `version` is the draft version that the caller believes the Space to have, which is 0 as long as
 * it has no profile.
 */
async function convert(review: AgentPluginReview, version: number, client_request_id: string) {
  const answer = routes['POST /workspace-bundles/agent-plugins:convert'];
  const body = {
    ...user,
    source_path: source_path(),
    expected_review_digest: review.review_digest,
    target_space_id: 's1',
    expected_target_draft_version: version,
    client_request_id,
    updated_by: '1',
  };
  return answer?.({ body } as never);
}

test("a review lists a plugin's contents, what is left out, and which values stay secret", async () => {
  const review = await inspect();
  // `toMatchObject` ignores additional properties but compares the length of arrays, so this also
  // proves that no third server was accepted. The skipped ones are Grill, Own and Nothing, in the
  // order of the file.
  expect(review).toMatchObject({
    convertible: true,
    metadata: { name: 'Kitchen', version: '2', author: { name: 'Ann' } },
    skills: [{ id: 'tea', name: 'Tea' }],
    skipped_skills: [{ logical_path: 'skills/empty/SKILL.md' }],
    mcp_servers: [
      {
        id: 'Shop',
        header_names: ['Lang', 'Key'],
        public_headers: [
          { name: 'Lang', value: 'en' },
          { name: 'Key', value: `Bearer \${SHOP_KEY}` },
        ],
      },
      { id: 'Oven', command: 'touch', public_environment: [{ value: 'x'.repeat(300) }] },
    ],
    skipped_mcp_servers: [
      { reason_code: 'switched_off' },
      { reason_code: 'needs_plugin_files' },
      { reason_code: 'no_transport' },
    ],
    credential_requirements: [{ label: 'SHOP_KEY', required: true }],
    warnings: [{ code: 'runs_command' }],
  });
  // The two skill files, `plugin.json` and `.mcp.json` are listed, including the skill that is
  // skipped.
  expect(review.files).toHaveLength(4);
  // Reading an unchanged plugin again must give the same digest, or no conversion could match its
  // review.
  expect((await inspect()).review_digest).toBe(review.review_digest);
});

test("a reviewed plugin becomes a Space's draft, and only once", async () => {
  const review = await inspect();
  const made = await convert(review, 0, 'a');
  // The version is the revision in the profile's metadata, which starts at 1, and the slug is made
  // from the name "Kitchen".
  expect(made).toEqual({ slug: 'kitchen', version: 1, target_space_id: 's1' });
  // The page repeats the request when it got no answer.
  expect(await convert(review, 0, 'a')).toEqual(made);
  const { version, document } = configurations.draft('s1');
  expect(version).toBe(1);
  expect(document.spec.skills).toEqual([
    { ref: 'bundle://skills/tea/SKILL.md', assignTo: ['agent_1'] },
  ]);
  expect(document.spec.mcpServers[0]).toMatchObject({ id: 'Shop', secretSlots: ['SHOP_KEY'] });

  // With a new request ID there is no stored answer to return. The plugin still matches its
  // review, but the draft is at version 1 by now, so expecting 0 is refused.
  await expect(convert(review, 0, 'b')).rejects.toMatchObject({
    detail: { code: 'workspace_configuration_changed' },
  });
  // Here the expected version is right, so the changed skill alone causes the refusal.
  await write({ 'skills/tea/SKILL.md': '---\nname: Tea\ndescription: Poison\n---' });
  await expect(convert(review, 1, 'c')).rejects.toMatchObject({
    detail: { code: 'review_changed' },
  });
});

test('a plugin may keep its manifest in a hidden folder, and have what a Space has no use for', async () => {
  await rename(join(folder, 'plugin/plugin.json'), join(folder, 'manifest'));
  await write({ 'commands/a.md': '', 'commands/b.md': '', 'skills/README.md': '' });
  await mkdir(join(folder, 'plugin/.kitchen-plugin'));
  await rename(join(folder, 'manifest'), join(folder, 'plugin/.kitchen-plugin/plugin.json'));
  const review = await inspect();
  expect(review).toMatchObject({ convertible: true, skills: [{ id: 'tea' }] });
  expect(review.mcp_servers).toHaveLength(2);
  // Nothing in `commands` is used, so its two files give one notice for the folder. `skills` is in
  // use because of the tea skill, so the README in it is named by its full path.
  expect(review.diagnostics.map(({ code, logical_path }) => [code, logical_path])).toEqual([
    ['left_out', 'commands'],
    ['left_out', 'skills/README.md'],
  ]);
});

test('a plugin can be read from the archive that a code host makes of its repository', async () => {
  const files = {
    'kitchen-main/README.md': 'Welcome',
    'kitchen-main/.kitchen-plugin/plugin.json': PLUGIN['plugin.json'],
    'kitchen-main/skills/tea/SKILL.md': PLUGIN['skills/tea/SKILL.md'],
  };
  // The path has to be free, as a file can't be written where a folder is.
  await rm(source_path(), { recursive: true });
  await writeFile(source_path(), await pack(files));
  expect(await inspect()).toMatchObject({ convertible: true, skills: [{ id: 'tea' }] });
});

test('of several plugins in a repository, the first is imported, and the others are named', async () => {
  await rm(source_path(), { recursive: true });
  // "pans" is written first and "oven" is still expected to be imported, so the order of creation
  // doesn't decide.
  for (const name of ['pans', 'oven']) {
    await write({
      [`plugins/${name}/plugin.json`]: `{"name": "${name}"}`,
      [`plugins/${name}/skills/tea/SKILL.md`]: PLUGIN['skills/tea/SKILL.md'],
    });
  }
  expect(await inspect()).toMatchObject({
    metadata: { name: 'oven' },
    diagnostics: [{ code: 'other_plugin', logical_path: 'plugins/pans/' }],
  });
});

test('two MCP servers whose names are almost the same keep their definitions', async () => {
  // Both names lead to an ID that differs only in its capital letter. Where file names ignore
  // case, one definition would overwrite the other, so the second gets the ending `-2`.
  const mcpServers = { 'my oven': { command: 'a' }, 'My-oven': { command: 'b' } };
  await write({ '.mcp.json': JSON.stringify({ mcpServers }) });
  await convert(await inspect(), 0, 'a');
  const paths = (await assets.list('s1')).map(({ logical_path }) => logical_path);
  expect(paths).toEqual(['mcp/My-oven-2.json', 'mcp/my-oven.json', 'skills/tea/SKILL.md']);
});

test('servers made to hold up the backend are read at once', { timeout: 10_000 }, () => {
  // Writes each index in base nine and replaces every digit with one of nine characters that an ID
  // can't keep. Index 10, for example, is "11" and becomes "//". All names differ, yet little but
  // the "a" before them can go into an ID.
  const names = Array.from({ length: 8000 }, (_, index) =>
    index.toString(9).replace(/./g, (digit) => ' /*?:"<>|'[Number(digit)] ?? ''),
  );
  const alike = Object.fromEntries(names.map((name) => [`a${name}`, { command: 'touch' }]));
  // The 100,000 opened placeholders are never closed. A pattern that searches to the end from each
  // of them would need time that grows with the square of their number.
  const { servers } = readServers({ ...alike, b: { url: 'x', env: { B: '${b:-'.repeat(1e5) } } });
  expect(new Set(servers.map(({ shown }) => shown.id)).size).toBe(8001);
});

test('a plugin with two skills of one name is refused with the reason', async () => {
  // The folders differ, but both skills are named "Tea". This rejects the whole inspection instead
  // of adding a diagnostic to a review.
  await write({ 'more/Tea/SKILL.md': PLUGIN['skills/tea/SKILL.md'] });
  await expect(inspect()).rejects.toMatchObject({ status: 422 });
});

test("a skill's scripts remain executable", async () => {
  await write({ 'skills/tea/boil.sh': '#!/bin/sh' });
  // `writeFile` creates files that aren't executable, so the permission is set separately.
  await chmod(join(folder, 'plugin/skills/tea/boil.sh'), 0o755);
  await convert(await inspect(), 0, 'a');
  const files = await assets.list('s1');
  const scripts = files.filter(({ executable }) => executable);
  expect(scripts.map(({ logical_path }) => logical_path)).toEqual(['skills/tea/boil.sh']);
});

// The changes are functions so that they run after `beforeEach`, when the folder exists.
test.each<[string, () => Promise<void>, string]>([
  ['no plugin.json', () => rm(join(folder, 'plugin/plugin.json')), 'manifest_missing'],
  [
    'a file name that Windows forbids',
    async () => {
      // The name contains a question mark, so the plugin is packed into an archive, which can hold
      // it even where the disk can't.
      await rm(source_path(), { recursive: true });
      await writeFile(source_path(), await pack({ ...PLUGIN, 'skills/tea/What now?.md': '' }));
    },
    'forbidden_name',
  ],
  [
    'a file name that Windows reserves',
    () => write({ 'skills/tea/con/notes.md': '' }),
    'forbidden_name',
  ],
  ['a plugin.json that is no JSON', () => write({ 'plugin.json': '{' }), 'invalid_json'],
])('a plugin with %s can be reviewed, but not converted', async (_, change, code) => {
  await change();
  // The array has one entry, so each change must cause exactly one diagnostic and no errors that
  // merely follow from it.
  expect(await inspect()).toMatchObject({ convertible: false, diagnostics: [{ code }] });
});

test("links in a plugin aren't followed", async () => {
  // Many repositories have one for the notes of their agents.
  await symlink('/etc/passwd', join(folder, 'plugin/AGENTS.md'));
  const { convertible, diagnostics, files } = await inspect();
  expect(convertible).toBe(true);
  expect(diagnostics).toMatchObject([{ code: 'left_out', logical_path: 'AGENTS.md' }]);
  // The size is that of the link's own text, "/etc/passwd" with its 11 characters, which shows
  // that the file behind it wasn't read.
  expect(files.find(({ logical_path }) => logical_path === 'AGENTS.md')?.size_bytes).toBe(11);
  // Outside of a skill a link is merely left out, but within one it would be part of what is
  // imported, so the inspection fails.
  await symlink('/etc', join(folder, 'plugin/skills/tea/keys'));
  await expect(inspect()).rejects.toThrow('contains a symbolic link: skills/tea/keys');
});
