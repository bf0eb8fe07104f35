/*
 * Checks `takeInstanceLock` both between real processes, which run a small bundled program, and
 * within the test process itself. The program is bundled once, while the folder to lock is new for
 * every test. Children report what happened to them as JSON lines on standard output, which the
 * tests read one by one. They are also collected in a shared list, so that none outlives its test.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { build } from 'esbuild';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { takeInstanceLock } from './single-instance.ts';

/**
 * The loop spins until the given time, so that processes started with the same one race for the
 * lock. The interval keeps the first instance alive, since the lock alone doesn't.
 */
const program = `
  import { takeInstanceLock } from './single-instance.ts';
  const say = (message) => console.log(JSON.stringify(message));
  const [folder, startAt] = process.argv.slice(2);
  while (Date.now() < Number(startAt));
  try {
    const lock = await takeInstanceLock(folder, (argv) => {
      say({ heard: argv });
      return true;
    });
    say(lock ? 'first' : 'second');
    if (lock) setInterval(() => {}, 1000);
  } catch (error) {
    say(error.name + ': ' + error.message);
  }
`;

let built: string;
let folder: string;
let running: ChildProcess[] = [];

beforeAll(async () => {
  built = mkdtempSync(join(tmpdir(), 'instance-program-'));
  await build({
    stdin: { contents: program, resolveDir: import.meta.dirname },
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile: join(built, 'program.mjs'),
  });
});
afterAll(() => rmSync(built, { recursive: true }));

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'instance-'));
});
afterEach(async () => {
  await Promise.all(running.map(kill));
  running = [];
  rmSync(folder, { recursive: true });
});

/**
 * With 0, the program doesn't wait. Each call of `says` takes the next line, and fails if the
 * output has ended.
 */
function start(startAt = 0, ...more: string[]) {
  const child = spawn(process.execPath, [
    join(built, 'program.mjs'),
    folder,
    String(startAt),
    ...more,
  ]);
  running.push(child);
  const lines = createInterface(child.stdout)[Symbol.asyncIterator]();
  const says = async () => JSON.parse((await lines.next()).value);
  return { child, says };
}

async function kill(child: ChildProcess) {
  // The exit event comes only once, so waiting for it after the child has ended would never
  // finish.
  if (child.exitCode !== null || child.signalCode !== null) return;
  child.kill('SIGKILL');
  await once(child, 'exit');
}

test('a second instance passes its arguments on to the first', async () => {
  const first = start();
  expect(await first.says()).toBe('first');
  const second = start(0, 'quelix://oauth?code=ä "1"', '--enable-devtools');
  expect(await second.says()).toBe('second');
  expect(await first.says()).toEqual({
    heard: [folder, '0', 'quelix://oauth?code=ä "1"', '--enable-devtools'],
  });
});

test('of several instances started at once after a crash, exactly one is the first', async () => {
  for (let round = 0; round < 12; round++) {
    const startAt = Date.now() + 150;
    const all = Array.from({ length: 4 }, () => start(startAt));
    const roles = await Promise.all(all.map(({ says }) => says()));
    // A 'heard' instead of 'first' would mean that the lock answered before its caller had it.
    expect(roles.toSorted()).toEqual(['first', 'second', 'second', 'second']);
    // Killed processes leave claim and socket behind, so each round after the first starts with a
    // dead holder.
    await Promise.all(all.map(({ child }) => kill(child)));
  }
});

test('the user is told if the first instance hangs', async () => {
  const first = start();
  expect(await first.says()).toBe('first');
  // A stopped process keeps its socket, so connecting still works, but no answer comes within the
  // five seconds allowed.
  first.child.kill('SIGSTOP');
  expect(await start().says()).toMatch(/^DesktopError: .*isn't responding/);
});

test('a released lock is free at once, even in a folder whose path is too long for a socket', async () => {
  // These names take 120 and 60 bytes in UTF-8, while a socket path may have 100.
  const deep = join(folder, 'ü'.repeat(60), 'b'.repeat(60));
  const first = await takeInstanceLock(deep, () => true);
  expect(first).not.toBeNull();
  expect(await takeInstanceLock(deep, () => true)).toBeNull();
  await first?.release();
  const next = await takeInstanceLock(deep, () => true);
  expect(next).not.toBeNull();
  await next?.release();
});

test('an instance started while the first one is ending takes over, however long that takes', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  let asked = 0;
  const ending = await takeInstanceLock(folder, () => {
    // Only the clock jumps; timers stay real. Two refusals already move it by 30 seconds, past the
    // first deadline of 20, so reaching the fourth shows that each refusal renews the deadline.
    vi.setSystemTime(Date.now() + 15_000);
    asked += 1;
    if (asked === 4) void ending?.release();
    return false;
  });
  const lock = await takeInstanceLock(folder, () => true);
  vi.useRealTimers();
  expect(lock).not.toBeNull();
  await lock?.release();
});

test('nobody else can connect, and anything but a list of arguments is ignored', async () => {
  const heard: string[][] = [];
  const lock = await takeInstanceLock(folder, (argv) => heard.push(argv) > 0);
  const place = join(folder, 'instance');
  expect(statSync(place).mode & 0o777).toBe(0o700);

  // `statSync` follows links, so this may also find a numbered claim, which leads to the same
  // socket.
  const socket = readdirSync(place).find((name) => statSync(join(place, name)).isSocket());
  const endless = 'x'.repeat(2 * 1024 * 1024);
  // An object, a list with a number in it, text that isn't JSON, and 2 MiB without a line end,
  // where 1 MiB is the limit.
  for (const message of ['{"length":1}\n', '["a",1]\n', 'quelix://\n', endless]) {
    const connection = connect(join(place, socket ?? ''));
    connection.on('error', () => {});
    connection.write(message);
    let answer = '';
    connection.on('data', (text) => {
      answer += text;
    });
    await new Promise((resolve) => connection.on('close', resolve));
    expect(answer).toBe('');
  }
  expect(heard).toEqual([]);
  await lock?.release();
});
