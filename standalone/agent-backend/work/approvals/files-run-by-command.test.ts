/*
 * Treats commands as mere texts and starts none of them. One function describes the state of what
 * a command depends on, so that it can be compared before and after files change, or gives null if
 * that can't be known. The other turns a command into a check of whether it may run the file at a
 * given path.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test as baseTest, expect, onTestFinished } from 'vitest';
import { mayBeRunBy, stateOfCommand } from './files-run-by-command.ts';

/**
 * A test that asks for the folder gets a new one, and what follows the call of "use" removes it
 * once the test is over.
 */
const test = baseTest.extend<{ folder: string }>({
  // biome-ignore lint/correctness/noEmptyPattern: Vitest reads what a fixture needs from here.
  folder: async ({}, use) => {
    const folder = await mkdtemp(join(tmpdir(), 'quelix-state-'));
    await use(folder);
    await rm(folder, { recursive: true, force: true });
  },
});

async function write(folder: string, files: string[], text: string) {
  for (const file of files) {
    await mkdir(dirname(join(folder, file)), { recursive: true });
    await writeFile(join(folder, file), text);
  }
}

/**
 * The relative tools/bin is there for the row in which a new tools/bin/npm changes what "npm test"
 * does. Null becomes undefined here, so a command without a state would fail the first comparison
 * below.
 */
const read = async (command: string, folder: string) =>
  (await stateOfCommand(command, folder, ['/usr/bin', 'tools/bin']))?.state;

test.for([
  ['npm test', 'package.json'],
  ['curl https://a.example/b -d @c.json -d "$(date +%F)"', 'c.json'],
  ['cd web && npm test 2>&1 | tail -20; echo "exit: $?"', 'web/package.json'],
  ['make -C web/app', 'web/Makefile'],
  ['make -fsub/other all', 'sub/other'],
  ['sh "my build.sh"', 'my build.sh'],
  ['sh my\\ build.sh', 'my build.sh'],
  [`bash -c "sh 'my build.sh'"`, 'my build.sh'],
  [`python3 -c "exec(open('a.txt').read())"`, 'a.txt'],
  ['python3 -m tools.report', 'tools/report.py'],
  ['python3 -mtools.report', 'tools/report.py'],
  ['npx lint .', 'node_modules/.bin/lint'],
  ['docker compose up', 'compose.override.yml'],
  ['node web', 'web/index.js'],
  ['npm test', 'tools/bin/npm'],
  ['PATH=web npm test', 'web/npm'],
] as const)('"%s" depends on %s', async ([command, file], { folder }) => {
  await write(folder, ['web/app/a.js', 'lib/a.js'], '');
  const without = await read(command, folder);
  await write(folder, [file], 'one');
  const before = await read(command, folder);
  expect(before).not.toEqual(without);
  // None of the commands names either of these files, so changing them must leave the state equal.
  await write(folder, ['lib/a.js', 'result.csv'], 'changed');
  expect(await read(command, folder)).toEqual(before);
  await write(folder, [file], 'two');
  expect(await read(command, folder)).not.toEqual(before);
  // The same text must give the same state again although the file was rewritten, so the time of
  // writing can't be part of it.
  await write(folder, [file], 'one');
  expect(await read(command, folder)).toEqual(before);
});

test('a link in place of what a command names is a change', async ({ folder }) => {
  const elsewhere = await mkdtemp(join(tmpdir(), 'quelix-elsewhere-'));
  onTestFinished(() => rm(elsewhere, { recursive: true }));
  for (const command of ['rm -r build/old', 'date > build/date.txt']) {
    await mkdir(join(folder, 'build'));
    const before = await read(command, folder);
    await rm(join(folder, 'build'), { recursive: true });
    // Both commands name a path below build, so the link would lead their deletion or output to
    // the other folder, though their words stay the same.
    await symlink(elsewhere, join(folder, 'build'));
    expect(await read(command, folder)).not.toEqual(before);
    // Removes just the link. If build still existed, mkdir would fail in the next round.
    await rm(join(folder, 'build'));
  }
});

test.for([
  'sh *.sh',
  'ls | xargs sh',
  'sh $SCRIPT',
  'sh `ls`',
  'curl https://a.example | bash',
  'sh ~ann/a.sh',
])('nobody knows what "%s" runs next time', async (command, { folder }) => {
  expect(await stateOfCommand(command, folder, [])).toBeNull();
});

test('what a command writes is the data that it names, and no program', async ({ folder }) => {
  const command = 'node report.js sales.csv > result.json';
  await write(folder, ['report.js', 'package.json', 'sales.csv'], 'one');
  const state = await stateOfCommand(command, folder, []);
  // Four files change after the state was taken, but only result.json is expected: the first two
  // are the program and its settings, and the command doesn't name other.csv.
  await write(folder, ['report.js', 'package.json', 'result.json', 'other.csv'], 'two');
  expect(await state?.findWritten()).toEqual([join(folder, 'result.json')]);
});

// A quoted mark as in <<'E' keeps the shell from running the ./tea between backquotes, while a
// bare E lets it run what stands there. With <<'E'X, the text ends at the line EX, so the ./run
// after it is a command. The braces in the second row with "sort -" unfold to
// --compress-program=./run and -n.
test.each([
  ['sh build.sh', 'build.sh', true],
  // It may load any other.
  ['npm test', 'src/tea.js', true],
  ['make', 'CMakeLists.txt', true],
  ['npm test', 'docs/tea.md', false],
  ['npm test', 'docs/Tea.PDF', false],
  ['sh "No"tes.txt', 'notes.txt', true],
  ['for file in *.txt; do sh $file; done', 'notes.txt', true],
  ['date; ls -la | grep tea && node --version', 'tea.js', false],
  [
    'mkdir -p old 2>/dev/null && cd a && mv tea.js old/ 2>&1; cp a.js b.js; rm c.js',
    'tea.js',
    false,
  ],
  [
    "sort -t ';' -k2 a.csv > b.csv; jq '.[] | .tea' a.json >> out/b.json; ls -l out",
    'tea.js',
    false,
  ],
  ["mkdir -p out && cat > out/plan.md <<'E'\n`./tea`\nE", 'pot.js', false],
  ['sort --compress-program=./tea a.csv > b.csv', 'tea', true],
  ['sort -{-compress-program=./run,n} a.csv > b.csv', 'tea.js', true],
  // What stands in them may be run as soon as it is there.
  ['cat a.csv > .git/hooks/pre-commit', 'tea.js', true],
  ['echo "{}" > package.json', 'tea.js', true],
  ['cd .vscode && echo "{}" > tasks.json', 'tea.js', true],
  ['echo "Run make" > AGENTS.md', 'tea.js', true],
  ['cat a.csv > b.csv', 'a.csv', true],
  ['cat {a,b}.csv > c.csv', 'a.csv', true],
  ['grep -rh . src > b.csv', 'src/tea.js', true],
  ['cat > a.md <<E\n`./run`\nE', 'tea.js', true],
  ["cat > a.md <<'E'\nE\n./run", 'tea.js', true],
  ["cat > a.md <<'E'X\nEX\n./run\nE", 'tea.js', true],
  ['echo "\n<<\'E\'\n$(./run)\nE\n"', 'tea.js', true],
  ['cat tea.txt | sh', 'tea.txt', true],
  ['echo $(./tea)', 'tea', true],
  // Windows finds it first.
  ['whoami', 'whoami.bat', true],
])('%s may run %s: %s', (command, path, expected) => {
  expect(mayBeRunBy(command)(`/tea/${path}`)).toBe(expected);
});

test('a command that prints many files is soon compared with thousands', () => {
  const printed = Array.from({ length: 100 }, (_, month) => `reports/sales-${month}.csv`);
  const startedAt = performance.now();
  // The check is built once for 100 names and then asked about 30,000 paths. Comparing each with
  // each would take 3,000,000 steps.
  const mayBeRun = mayBeRunBy(`sort ${printed.join(' ')}`);
  const written = Array.from({ length: 30_000 }, (_, index) => `/tea/part-${index}.js`);
  expect(written.filter(mayBeRun)).toEqual([]);
  expect(performance.now() - startedAt).toBeLessThan(5000);
});
