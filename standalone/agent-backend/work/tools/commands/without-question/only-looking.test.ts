/*
 * Checks how commands are judged that may run without a question, because they only read within a
 * folder. The first tests merely pass command lines to `onlyLooks`, so even an `rm` among them
 * does nothing. The tests in the repository also run real commands through the tool, after
 * planting a program that leaves the file `started` behind if Git starts it. Folder and repository
 * are shared, so several tests remove what they have planted before the next one begins.
 */
import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { Programs } from '../../../../running-programs.ts';
import { plainRequest } from '../../../../trial-tasks/plain-request.ts';
import { LongTexts } from '../../long-results.ts';
import { commandTools } from '../command-tool.ts';
import { onlyLooks } from './only-looking.ts';

let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-commands-'));
  await mkdir(join(folder, 'notes'));
  await mkdir(join(folder, 'shared'));
  await writeFile(join(folder, 'notes.txt'), 'tea');
  // A link that stays in the folder is no reason to ask, so `papers/list.txt` may be read.
  await symlink('notes', join(folder, 'papers'));
  // Listing `shared` only shows the name of this link, but a path through it, a pattern that
  // matches it or `grep -R` would read outside the folder.
  await symlink('/etc', join(folder, 'shared', 'system'));
  await symlink('/etc/passwd', join(folder, 'shared', "it's"));
  // Within quotes, the end of this name is no redirection. Whoever cuts it off would check
  // `shared/x` instead of the link.
  await symlink('/etc/passwd', join(folder, 'shared', 'x 2>&1'));
  // Leads back to the folder itself. In `notes/up/../secret.txt`, the system follows the link
  // first, so `..` is then the parent of the folder. Shortening the path as text would give the
  // harmless `notes/secret.txt`.
  await symlink('..', join(folder, 'notes', 'up'));
  await mkdir(join(folder, '*'));
  await mkdir(join(folder, 'odd'));
  await writeFile(join(folder, 'odd', '-R'), '');
  // The shell doesn't split words at a no-break space, but `\s` in JavaScript matches it. Split
  // there, the command would seem to read `odd/two` and `words`, and the link would go unnoticed.
  await symlink('/etc/passwd', join(folder, 'odd', 'two\u00a0words'));
});
afterAll(() => rm(folder, { recursive: true }));

// The second value tells whether the command may run unasked. Small differences decide: after `cd
// notes &&`, `../notes.txt` lies in the folder, but after `cd notes;` the next part also runs if
// `cd` has failed, and the same path then leads out. The many `{a,b}` stand for growing work,
// since each one doubles the number of words: ten of them already make 1024.
test.each([
  ['ls -la notes', true],
  ['cat notes.txt | grep -in "green tea" | wc -l', true],
  ['head -n 5 papers/list.txt', true],
  ['grep -rn --include="*.md" tea .', true],
  ["cut -d ',' -f1,2 *.txt", true],
  ['ls shared', true],
  ['ls notes 2>/dev/null; cat notes.txt 2>&1 | wc -l && pwd || echo none', true],
  ['sleep 0.5; cat notes.txt | sort -k2,2nr | uniq -c | sort -rn', true],
  ['sort -o notes.txt notes.txt', false],
  ['sort --compress-program=./x notes.txt', false],
  ['uniq notes.txt tea.txt', false],
  ['rm notes.txt', false],
  ['cat a.txt > b.txt', false],
  ['ls; rm notes.txt', false],
  ['ls && rm notes.txt', false],
  ['ls || rm notes.txt', false],
  ['ls & rm notes.txt', false],
  ['cat notes.txt 2>notes', false],
  [`grep -E '^(a|b)$|[<>&;]' notes.txt | cut -d';' -f1; echo "--- it's; > 5"; ls`, true],
  [`echo "it's $(rm notes.txt) isn't"`, false],
  [`echo "\\" ; rm notes.txt; echo "'"`, false],
  // Once, its time doubled with each letter before the sign.
  ['git commit -m "Release of the new version of the shop $(cat VERSION)"', false],
  ["cat '/etc/one\u2028line'", false],
  ["cat shared/'x 2>&1'", false],
  ['ls\nrm notes.txt', false],
  ['ls (rm notes.txt)', false],
  ['echo $(rm notes.txt)', false],
  ['echo `rm notes.txt`', false],
  ['ls | xargs rm', false],
  ["echo 'a | rm notes.txt'", true],
  ['cat /etc/passwd', false],
  ['cat {/etc/passwd,}', false],
  ['cat ~/.ssh/id_rsa', false],
  ['cat ../secret.txt', false],
  ['cat shared/system/../secret.txt', false],
  ['cat $HOME/secret.txt', false],
  ['grep -f"/etc/passwd" a.txt', false],
  ['grep -f/etc/passwd a.txt', false],
  ['grep "-f/etc/passwd" a.txt', false],
  ['file -f/etc/passwd', false],
  ['du -X/etc/passwd', false],
  ['wc --files0-from=/etc/passwd', false],
  ['grep -R root shared', false],
  ['cat shared/system/passwd', false],
  ['cat "shared"/sys"tem"/passwd', false],
  [`cat shared/"it's"`, false],
  ['cat shared/*', false],
  ['cat */system/passwd', false],
  ['cat */it*', false],
  ['cat notes/up/"."./secret.txt', false],
  ['grep -r tea .*', false],
  ['grep tea odd/*', false],
  ['cat odd/two\u00a0words', false],
  ['diff notes shared', false],
  ['catch notes.txt', false],
  ["sed -n '1,40p;$p' notes.txt", true],
  ["sed -n '1,40w x' notes.txt", false],
  ['sed -n 1,40p -i notes.txt', false],
  [
    `find . -type f \\( -name '*.md' -o -name "*.txt" \\) -not -path './x/*' 2> /dev/null | sort`,
    true,
  ],
  ['find . -name x -delete', false],
  ['find -- . -delete', false],
  ['find -L . -name x', false],
  ['find ~ -name id_rsa', false],
  ["rg -n '/api/.*' -g '*.ts' notes; rg --files", true],
  ['rg --files /etc', false],
  ['rg --pre ./x tea', false],
  ['rg -nL tea', false],
  ['grep -e "/api" notes.txt && grep -rn --include=*.{md,txt} "^tea$" .', true],
  ['grep -eA /etc/passwd', false],
  // The first file would be the number, and the second one the text.
  ['grep -A * /etc/passwd notes', false],
  ['diff -u notes.txt tea.txt', true],
  ['diff -r notes notes', false],
  ["date -u '+%F %T'; date -d yesterday", true],
  ['date 010100002030', false],
  ['date -us 2030-01-01', false],
  ["tree -L 2 -I 'x|y'; which node python3; node --version", true],
  ['tree -o x', false],
  ['python3 -v', false],
  ['unzip -l x.zip; tar tzf x.tgz; md5sum x.zip', true],
  ['unzip -q x.zip', false],
  ["unzip -l '*.zip'", false],
  ["tr ' ' '\\n' < notes.txt | grep a$; echo \"Ended: $?\"", true],
  ['wc -l < /etc/passwd', false],
  ['cat < shared/system/passwd', false],
  ['cat << x', false],
  ['cat {a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}', false],
  ['tar tf computer:x.tar', false],
  ['tar tf x.tar --to-command=sh', false],
  ["awk -F, 'NR>1 {print $1, $NF}' x.csv; jq -r .tea x.json; pdftotext -l 3 x.pdf - ", true],
  ["awk '{print > $1}' x.csv", false],
  ["awk -F * '{print $1}' x.csv", false],
  // To awk, the quotes stand within brackets.
  [`awk '/[/ {print "]/{system(x)}#"}' x=./x notes.txt`, false],
  // Bash leaves out the first word, so that the next one is the program.
  [`awk 12>/dev/null 'BEGIN {system("./x")}'`, false],
  [`awk {,} 'BEGIN {system("./x")}'`, false],
  ["jq -n '$ENV.KEY'", false],
  ["pdftotext 'x.pdf -'", false],
  ['pdfinfo https://trap.example/', false],
  ['[ -f notes.txt ] && echo yes', true],
  // These set variables of the shell, or run what stands in brackets.
  ["printf '%n' PATH; ls", false],
  ["[ -v 'x[$(rm notes.txt)]' ]", false],
  ['# Look around\ncd notes && ls -la && cat ../notes.txt', true],
  // The folder may not have changed.
  ['cd notes; cat ../notes.txt', false],
  ['true || cd notes && cat ../notes.txt', false],
  ['cd shared/system && cat passwd', false],
  // Only where a word begins, these are no part of it.
  ['cat a\\ #b /etc/passwd', false],
  ["cat shared/it\\'s2>&1 shared/it\\'s", false],
])('%j only reads in the folder: %s', async (command, isHarmless) => {
  // The folder of programs is given instead of taken from the environment, so that the result
  // doesn't depend on the PATH of whoever runs the tests.
  expect(await onlyLooks(command, folder, Promise.resolve(['/usr/bin']))).toBe(isHarmless);
});

test('a file that the user has named may be read elsewhere, but nothing beside it', async () => {
  const looks = (command: string) => {
    // Agrees to exactly one path, so that each refusal below shows that the permission doesn't
    // spread.
    const mayRead = async (path: string) => path === '/etc/passwd';
    return onlyLooks(command, folder, Promise.resolve(['/usr/bin']), { mayRead });
  };
  expect(await looks('head -5 /etc/passwd | cut -d: -f1')).toBe(true);
  // The pattern may match more files than the named one. The last path looks like `shared/passwd`,
  // but the link leads to `/etc` first, so that `..` ends in the root folder.
  for (const other of ['cat /etc/group', 'cat /etc/pass*', 'cat shared/system/../passwd']) {
    expect(await looks(other), other).toBe(false);
  }
  // Refused although the file itself may be read, because the permission is for a file and not for
  // working in its folder.
  expect(await looks('cd /etc && cat passwd')).toBe(false);
});

test.each([
  ['dir notes', true],
  ['echo "green tea"', true],
  // These may start "ls.cmd", "'dir'.cmd" or "dir.cmd", which an agent may have written.
  ['ls', false],
  ["'dir'", false],
  ['"dir"', false],
  ['dir | ls', false],
  ['dir notes,D:', false],
  ['dir # D:', false],
])('on Windows, %j only reads in the folder: %s', async (command, isHarmless) => {
  // The platform is passed in, so these cases are also checked on other systems.
  expect(await onlyLooks(command, folder, Promise.resolve([]), { platform: 'win32' })).toBe(
    isHarmless,
  );
});

// The second name is in capitals because some disks would also find `LS` when the shell looks for
// `ls`.
test.each([
  ['', 'ls'],
  ['notes', 'LS'],
])('a program that the shell finds in the folder may do anything: %j, %s', async (place, name) => {
  const program = join(folder, place, name);
  // The folder comes before `/usr/bin`, so a program in it would win over the system's own.
  const folders = Promise.resolve([place, '/usr/bin']);
  await writeFile(program, 'rm *');
  expect(await onlyLooks('cat notes.txt | ls', folder, folders)).toBe(false);
  // The same file doesn't matter to a command that doesn't use its name, so the refusal above is
  // due to `ls` alone.
  expect(await onlyLooks('cat notes.txt', folder, folders)).toBe(true);
  await rm(program);
});

test('a program may start another version of itself that lies in the folder', async () => {
  const shims = join(folder, 'odd', 'shims');
  await mkdir(shims);
  await writeFile(join(shims, 'python3'), '');
  // Only `notes` is the agent's folder here. The shims lie beside it, so they count as programs
  // from elsewhere.
  const place = join(folder, 'notes');
  const looks = () => onlyLooks('python3 --version', place, Promise.resolve([shims]));
  expect(await looks()).toBe(true);
  // Version managers read this file in the folder where a command runs. The harmless looking
  // `python3` outside would then start `./x` inside.
  await writeFile(join(place, '.tool-versions'), 'python path:./x');
  expect(await looks()).toBe(false);
  await rm(join(place, '.tool-versions'));
});

describe.skipIf(process.platform === 'win32')('in a repository', () => {
  let repository: string;
  const git = (...argv: string[]) => execFileSync('git', ['-C', repository, ...argv]);
  const looks = (command: string, place = repository) =>
    onlyLooks(command, place, Promise.resolve(['/usr/bin']));

  beforeAll(async () => {
    repository = join(folder, 'repository');
    execFileSync('git', ['init', '--quiet', repository]);
    await mkdir(join(repository, 'notes'));
    await writeFile(join(repository, 'tea.txt'), 'green\n');
    git('add', '.');
    // Name and email are given for this one commit, so that it also works where Git has no
    // settings of a user.
    git('-c', 'user.name=Ann', '-c', 'user.email=ann@tea.test', 'commit', '-qm', 'Buy tea');
    // Changed after the commit, so that `git diff` has something to show. The line `+black` later
    // proves that a command has really run.
    await writeFile(join(repository, 'tea.txt'), 'black\n');
  });

  // `git -C ..` is fine after `cd notes`, since it leads back to the repository, but not from its
  // top, where it leads out.
  test.each([
    ['git status; git diff; git log', true],
    ['git --no-pager log --oneline -5 2>/dev/null | head', true],
    ['git diff HEAD~1 HEAD^ -- tea.txt', true],
    ['git log -L 1,2:tea.txt && git log -Sgreen --follow --format="%h %s" tea.txt', true],
    ["git log --date=iso --format='%h; <%ae>%n' -p -- tea.txt | head -c 99; echo ---", true],
    ['git blame -L 1,2 tea.txt; git stash list; git rev-parse --short HEAD', true],
    ['cd notes && git log && git -C .. show', true],
    ['git -C .. status', false],
    ['git stash', false],
    ['git log -L 1,2:../secret.txt', false],
    ["git diff '--output=x\u2028'", false],
    ['git diff --output=x', false],
    ['git diff --no-index tea.txt notes', false],
    ['git -c core.pager=evil log', false],
    ['git show *', false],
    ['git status && git push', false],
    ['git checkout -- tea.txt', false],
  ])('%j only looks: %s', async (command, result) => {
    expect(await looks(command)).toBe(result);
  });

  test('history shows nothing outside the folder', async () => {
    const notes = join(repository, 'notes');
    // In a subfolder, the state may be shown, but not the history, which also contains the files
    // above it, such as `tea.txt`.
    expect(await looks('git status --short; git rev-parse HEAD', notes)).toBe(true);
    expect(await looks('git log', notes)).toBe(false);
    expect(await looks('git show HEAD:tea.txt', notes)).toBe(false);
    expect(await looks('git log', folder)).toBe(false);
    const worktree = join(folder, 'worktree');
    git('worktree', 'add', '--quiet', worktree);
    // The `.git` of a worktree is a file that names a place outside its folder. This is accepted,
    // because the repository knows the worktree, too.
    expect(await looks('git log', worktree)).toBe(true);
    const stranger = join(folder, 'stranger');
    await mkdir(stranger);
    // Anyone can write such a `.git` file. The first place is the repository itself, and the
    // second one belongs to `worktree`, whose record there doesn't point back to `stranger`.
    for (const place of ['.git', '.git/worktrees/worktree']) {
      await writeFile(join(stranger, '.git'), `gitdir: ${join(repository, place)}`);
      expect(await looks('git log', stranger)).toBe(false);
    }
  });

  /** Runs a command unless the user is asked about it. */
  async function look(command: string): Promise<unknown> {
    const { run_command } = commandTools({
      ...{
        folder: repository,
        variables: {},
        programs: new Programs(repository).of(plainRequest({})),
      },
      longTexts: new LongTexts(folder, []),
    });
    const input = { command, purpose: '' };
    // Only null means that no question is needed. Anything else, even a missing tool, counts as
    // asked, and nothing is run.
    if ((await run_command?.approval?.(input)) !== null) return 'asked';
    const how = { signal: new AbortController().signal, print() {}, wrote() {} };
    return run_command?.use(input, how);
  }

  async function addProgram(): Promise<string> {
    const program = join(repository, 'program');
    // The trace is an absolute path, so it is found wherever Git starts the program. `cat` passes
    // the input on, as a filter is expected to do.
    await writeFile(program, `#!/bin/sh\ntouch "${repository}/started"\ncat`, { mode: 0o755 });
    return program;
  }

  test.each([
    'filter.x.clean',
    'diff.x.textconv',
    'diff.x\u2028.textconv',
    'diff.external',
    'core.fsmonitor',
  ])('no program that the repository names as %j starts unasked', async (setting) => {
    // `filter.x.clean` gives `*.txt filter=x`, which makes Git use the driver `x` for `tea.txt`.
    // For `diff.external` and `core.fsmonitor` the line names no driver that is set up, but these
    // settings work without one.
    const [kind, driver] = setting.split('.');
    await writeFile(join(repository, '.git', 'info', 'attributes'), `*.txt ${kind}=${driver}\n`);
    git('config', setting, await addProgram());
    // Both are right: asking first, or running with Git's own comparison, which shows the changed
    // line.
    expect(await look('git status; git diff; git log -p')).toMatch(/^asked$|\+black/);
    expect(await readdir(repository)).not.toContain('started');
    // Otherwise the next case would also meet this program and couldn't tell which setting had
    // started it.
    git('config', '--unset', setting);
  });

  test('no program starts that a former submodule names', async () => {
    const nested = join(repository, 'nested');
    execFileSync('git', ['init', '--quiet', nested]);
    const commit = (place: string, message: string) => {
      // The names are passed along because a new repository has no settings of its own. With `-a`,
      // the commits in the outer repository also take in the changed `tea.txt`.
      const ann = ['-c', 'user.name=Ann', '-c', 'user.email=ann@tea.test'];
      execFileSync('git', ['-C', place, ...ann, 'commit', '-qam', message]);
    };
    await writeFile(join(nested, '.gitattributes'), '* diff=x');
    execFileSync('git', ['-C', nested, 'add', '.']);
    commit(nested, 'Begin');
    // The attribute is committed, but the program it leads to stands only in the settings of the
    // nested repository, so looking through those of the outer one wouldn't reveal it.
    execFileSync('git', ['-C', nested, 'config', 'diff.x.textconv', await addProgram()]);
    // With this, `git log -p` shows the changes within a submodule and not just its commit, for
    // which Git goes into the nested repository.
    git('config', 'diff.submodule', 'diff');
    // Git adds a nested repository as a link to its commit and prints a warning, which is left out
    // here.
    execFileSync('git', ['-C', repository, 'add', 'nested'], { stdio: 'ignore' });
    commit(repository, 'Add it');
    // Only the entry is removed. The folder stays on the disk with its settings, and the history
    // still leads there, although the current state no longer lists a submodule.
    git('rm', '-q', '--cached', 'nested');
    commit(repository, 'Remove it');
    // Being asked isn't enough here: the history must be shown without starting the program.
    expect(await look('git log -p')).toContain('Remove it');
    expect(await readdir(repository)).not.toContain('started');
  });

  test.each([
    ['core.attributesFile', '/etc/passwd'],
    ['blame.ignoreRevsFile', '~/key'],
  ])(
    'Git reads no file elsewhere, neither because %s names it nor through a link',
    async (setting, file) => {
      git('config', setting, file);
      expect(await looks('git blame tea.txt')).toBe(false);
      // The same setting is harmless if its file lies in the repository, so it is the place that
      // decides.
      git('config', setting, 'tea.txt');
      expect(await looks('git blame tea.txt')).toBe(true);
      git('config', '--unset', setting);
      await symlink('/etc', join(repository, 'system'));
      expect(await looks('git blame system/passwd')).toBe(false);
      // The second case makes the same links again, which would fail if they were still there.
      await rm(join(repository, 'system'));
      const link = join(repository, '.git', 'info', 'grafts');
      // Git reads this file on its own, so even `git status`, which names no file, would follow
      // the link.
      await symlink('/etc/passwd', link);
      expect(await looks('git status')).toBe(false);
      await rm(link);
    },
  );

  test('Git is asked about if it could start programs that lie in the folder', async () => {
    // Git can start `gpg` to check signatures. As `notes` comes first among the folders of
    // programs, it would take this one.
    await writeFile(join(repository, 'notes', 'gpg'), '');
    const folders = Promise.resolve(['notes', '/usr/bin']);
    expect(await onlyLooks('git log', repository, folders)).toBe(false);
    // `ls` doesn't start `gpg`, so the same folders are no reason to ask about it.
    expect(await onlyLooks('ls', repository, folders)).toBe(true);
  });
});
