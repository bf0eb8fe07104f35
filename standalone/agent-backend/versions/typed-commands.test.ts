/*
 * Checks that typed Git commands, and the Git calls behind saving and status, do no more than was
 * shown and permitted. The tests build a real repository state with `git` and `write`, go through
 * the backend with `get`, `post`, `command` and `save`, and then look at answers, commits and
 * files. Two of them plant a program that creates the file `sprung`, so its absence proves that
 * Git didn't start it. The last one pushes to a real Git daemon, which must be stopped however the
 * test ends.
 */
import { execFileSync, spawn } from 'node:child_process';
import { chmod, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { freePort } from '../../../tools/services.mjs';
import {
  command,
  folder,
  get,
  git,
  place,
  post,
  prepareTrialSpace,
  run,
  SPACE,
  save,
  turnOn,
  write,
} from './trial-space.ts';

prepareTrialSpace();

test("programs that an agent has entered in the repository's settings aren't started", async () => {
  git('init');
  const trap = join(place, 'trap.sh');
  const sprung = join(place, 'sprung');
  // The `cat` passes the input on, so that the script would also work as a filter and the new file
  // is its only trace.
  await writeFile(trap, `#!/bin/sh\ntouch "${sprung}"\ncat\n`);
  await chmod(trap, 0o755);
  const hooks = ['pre-commit', 'reference-transaction', 'post-index-change', 'post-commit'];
  for (const hook of hooks) await symlink(trap, join(folder, '.git/hooks', hook));
  // Each of these programs belongs to another activity of Git: looking for changed files, showing
  // differences and signing commits.
  git('config', 'core.fsmonitor', trap);
  git('config', 'diff.external', trap);
  git('config', 'gpg.program', trap);
  git('config', 'commit.gpgSign', 'true');
  // The preparations may have set off the trap themselves, so the count starts here.
  await rm(sprung, { force: true });
  await turnOn(false);
  await write({ 'a.txt': '1' });
  await run('r1', () => write({ 'a.txt': '2' }));
  expect((await get('/runs/r1/git/changes')).body.files).toHaveLength(1);
  expect((await save()).status).toBe(200);
  // Showing changes and saving still work with these settings, but a typed command is refused.
  expect((await command(['diff'])).status).toBe(403);

  // Skipping a filter isn't safe either, because it may be there to encrypt files.
  await write({ '.gitattributes': '* filter=trap', 'a.txt': '3' });
  // The attribute alone is harmless. It takes this setting to connect the filter's name with a
  // program.
  execFileSync('git', ['config', 'filter.trap.clean', trap], { cwd: folder });
  expect((await get(`${SPACE}/status`)).body).toMatchObject({
    enabled: true,
    state: 'foreign_settings',
    diagnostics: { healthy: false },
  });
  // Versions can't be turned on in this state either. Removing the setting is enough to get back
  // to `ready`.
  expect((await turnOn(false)).status).toBe(409);
  git('config', '--unset', 'filter.trap.clean');
  expect((await get(`${SPACE}/status`)).body.state).toBe('ready');
  // Extensions of Git LFS name programs as well, so they count like a filter.
  git('config', 'lfs.extension.trap.clean', trap);
  expect((await get(`${SPACE}/status`)).body.state).toBe('foreign_settings');
  await expect(stat(sprung)).rejects.toThrow('ENOENT');
});

test('Git looks into a submodule only if that starts none of its programs', async () => {
  await turnOn();
  const inner = (...argv: string[]) => git('-C', 'inner', ...argv);
  await write({ 'inner/a.txt': '1', 'inner/.gitattributes': '* filter=trap' });
  inner('init');
  inner('add', '.');
  inner('commit', '-m', 'First');
  // Of a folder with its own repository, Git records just the current commit, which is why `inner`
  // needs one first.
  git('add', 'inner');
  git('commit', '-m', 'First');
  // Git only asks the filter about files of the same size.
  await write({ 'inner/a.txt': '2' });
  // The small `m` stands for changed content within a submodule, so Git did look inside.
  expect((await command(['status', '--short'])).body.stdout).toBe(' m inner\n');
  const sprung = join(place, 'sprung');
  // This is in the settings of `inner`, so the outer repository's own settings don't reveal it.
  inner('config', 'filter.trap.clean', `touch "${sprung}"; cat`);
  expect((await command(['status'])).status).toBe(403);
  expect((await command(['add', '-A'])).status).toBe(403);
  // `b.txt` gives the save point something to store, because the files of `inner` belong to
  // another repository.
  await run('r1', () => write({ 'inner/a.txt': '3', 'b.txt': '1' }));
  expect((await save()).status).toBe(200);
  await expect(stat(sprung)).rejects.toThrow('ENOENT');
});

test('a typed command only runs exactly as it was previewed and confirmed', async () => {
  await turnOn();
  await write({ 'a.txt': '1\n' });
  expect((await command(['status', '--short'], false)).body.stdout).toBe('?? a.txt\n');
  await save();
  // Taken while everything was saved. The next write changes the list of changed files and so
  // outdates this digest.
  const old = (await get(`${SPACE}/history`)).body.repo_state_digest;
  await write({ 'a.txt': '2\n' });

  const argv = ['commit', '-am', 'Two'];
  const { body } = await post(`${SPACE}/operations:preview`, { operation_request_id: 'x', argv });
  expect(body).toMatchObject({
    classification: 'change',
    effect: 'allow',
    display_argv: ['git', ...argv],
    requires_confirmation: true,
  });
  // Has the previewed request's id but other arguments. The digest covers both, so the
  // confirmation doesn't fit.
  const asAnother = { operation_request_id: 'x', argv: ['commit', '-am', 'Other'] };
  const confirmed = { confirmed_action_digest: body.action_digest, actor_id: '7' };
  expect((await post(`${SPACE}/operations`, { ...asAnother, ...confirmed })).status).toBe(409);
  expect((await command(argv, false)).status).toBe(409);
  expect((await command(argv, true, old)).status).toBe(409);
  // There is still just the save point's commit, so none of the three refused attempts reached
  // Git.
  expect(git('rev-list', '--count', 'main')).toBe('1\n');
  expect((await command(argv)).status).toBe(200);
  expect(git('log', '-1', '--format=%an %s')).toBe('ada Two\n');

  const denied = { operation_request_id: 'y', argv: ['config', 'core.editor', 'x'] };
  // A preview answers with `deny` where running the same command fails with 403.
  expect((await post(`${SPACE}/operations:preview`, denied)).body.effect).toBe('deny');
  expect((await command(denied.argv)).status).toBe(403);
  expect((await command(['switch', 'nowhere'])).body.detail.message).toContain('nowhere');
});

test('long output is shortened', async () => {
  await turnOn();
  // That is 50,000 lines of 5 characters, so 250,000 characters against a limit of 100,000.
  await write({ 'a.txt': 'line\n'.repeat(50_000) });
  await save();
  const { body } = await command(['show', '-p']);
  expect(body).toMatchObject({ stdout_truncated: true, stderr_truncated: false });
  expect(body.stdout).toHaveLength(100_000);
});

test("a push is recorded, and can't go to a folder on this computer", async () => {
  await turnOn();
  await write({ 'a.txt': '1' });
  await save();
  const remote = join(place, 'remote.git');
  git('init', '--bare', remote);
  git('remote', 'add', 'near', remote);
  // A plain path uses Git's file protocol, which isn't among the allowed ones, so Git itself
  // fails.
  expect((await command(['push', 'near', 'main'])).status).toBe(422);

  const port = await freePort();
  const daemon = spawn('git', [
    'daemon',
    '--listen=127.0.0.1',
    `--port=${port}`,
    `--base-path=${place}`,
    '--export-all',
    '--enable=receive-pack',
    '--verbose',
  ]);
  try {
    // With `--verbose`, the daemon reports on stderr once it listens. Pushing earlier could fail
    // to connect.
    await new Promise((ready) => daemon.stderr.once('data', ready));
    git('remote', 'add', 'origin', `git://127.0.0.1:${port}/remote.git`);
    // A commit, its folder and the file in it.
    expect(await command(['push', 'origin', 'main'])).toMatchObject({
      status: 200,
      body: { publish_scan: { outgoing_object_count: 3 } },
    });
    // The first push has updated what is known about `origin`, so nothing is left to send.
    const again = await command(['push', '--dry-run', 'origin', 'main']);
    expect(again.body.publish_scan).toEqual({ outgoing_object_count: 0 });
  } finally {
    // Listens before the daemon is killed, so that its exit can't be missed.
    const ended = new Promise((end) => daemon.once('exit', end));
    daemon.kill();
    await ended;
  }
  const head = git('rev-parse', 'HEAD').trim();
  expect(git('--git-dir', remote, 'rev-parse', 'main').trim()).toBe(head);
  // The lengths must match too, so the dry run and the failed push have left no entry.
  expect((await get(`${SPACE}/history`)).body.operations).toMatchObject([
    { kind: 'push', head_oid: head, remote_name: 'origin' },
  ]);
});
