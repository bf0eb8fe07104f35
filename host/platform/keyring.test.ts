/*
 * Runs the cipher against a real keyring in a private session and checks the search for the
 * Windows runtime separately. A bundled program seals or opens one text per process, and `run`
 * calls it from a bash script on a new message bus. Sessions within one test share `home`, so a
 * key stored by the first is there for the second, while the next test starts with an empty
 * folder.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { lacksCppRuntime } from './keyring.ts';

// A real keyring on a message bus of its own, so that the user's keyring can't be reached.
const messageBus = 'dbus-run-session';
/**
 * `error` is set when a tool can't be started, so a missing tool skips the tests instead of
 * failing them.
 */
const hasKeyring =
  process.platform === 'linux' &&
  [messageBus, 'gnome-keyring-daemon'].every(
    (tool) => spawnSync(tool, ['--version']).error === undefined,
  );

/**
 * A failed `decrypt` throws at the top level, so the process ends with an error status that a
 * script can test with `||`.
 */
const program = `
  import { openSecretCipher } from './keyring.ts';
  const [task, text] = process.argv.slice(2);
  const cipher = await openSecretCipher();
  console.log(cipher ? cipher[task](text) : 'no keyring');
`;

let built: string;
let home: string;

beforeAll(async () => {
  // Inside the project, so that the keyring's library is found.
  built = mkdtempSync(join(import.meta.dirname, '../../node_modules/.keyring-test-'));
  await build({
    stdin: { contents: program, resolveDir: import.meta.dirname },
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
    outfile: join(built, 'program.mjs'),
  });
});
afterAll(() => rmSync(built, { recursive: true, maxRetries: 10 }));

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'keyring-'));
});
afterEach(() => rmSync(home, { recursive: true, maxRetries: 10 }));

/**
 * The daemon prints to stderr, because `run` returns each line of stdout as a result. `-n` keeps a
 * line break out of the password.
 */
const unlock = 'echo -n password | gnome-keyring-daemon --unlock --components=secrets >&2';

const END_WITH_SCRIPT = `trap 'kill $(jobs -p) 2>/dev/null' EXIT`;
const CIPHER = 'cipher() { "$NODE" "$PROGRAM" "$@"; }';

/** Runs a script after `keyring` has started one; `cipher` seals and opens texts. */
function run(keyring: string, script: string): string[] {
  // Without a display, no request to unlock the keyring can open on the screen of whoever runs the
  // tests.
  const { DISPLAY: _, WAYLAND_DISPLAY: __, ...inherited } = process.env;
  const env = {
    ...inherited,
    HOME: home,
    XDG_DATA_HOME: join(home, 'data'),
    XDG_RUNTIME_DIR: home,
    NODE: process.execPath,
    PROGRAM: join(built, 'program.mjs'),
  };
  // Throws when the script's last command fails, so a script that expects a failure has to handle
  // it itself.
  const output = execFileSync(
    messageBus,
    ['--', 'bash', '-c', [END_WITH_SCRIPT, CIPHER, keyring, script].join('\n')],
    { env, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] },
  );
  return output.trim().split('\n');
}

describe.skipIf(!hasKeyring)('the keyring', () => {
  test('creates one key for simultaneous starts, and keeps it for the next session', () => {
    // Each start is a process of its own, and all four may find no key yet. Random nonces make the
    // results differ even under one key, and four times "no keyring" would count as one. If a
    // start had used another key, its text wouldn't open in the second session. The order of
    // output is left to chance, hence the sorting.
    const sealed = run(unlock, 'for i in 1 2 3 4; do cipher encrypt "gehéim $i" & done; wait');
    expect(new Set(sealed).size).toBe(4);
    const opened = run(unlock, sealed.map((text) => `cipher decrypt ${text}`).join('\n'));
    expect(opened.toSorted()).toEqual(['gehéim 1', 'gehéim 2', 'gehéim 3', 'gehéim 4']);
  });

  test('a secret that was changed is refused', () => {
    // Changes the third character from the end. Nonce, tag and "secret" are 12 + 16 + 6 = 34
    // bytes, so the last two characters hold a single byte and some unused bits, where a change
    // could go unnoticed. The third from the end is used in full.
    const opened = run(
      unlock,
      `sealed=$(cipher encrypt secret)
       last=\${sealed: -3:1}; [ "$last" = A ] && other=B || other=A
       cipher decrypt "\${sealed:0:-3}$other\${sealed: -2}" || echo refused`,
    );
    expect(opened).toEqual(['refused']);
  });

  test.each([
    ['absent', ''],
    ['locked', 'gnome-keyring-daemon --start --components=secrets >&2'],
  ])('is unavailable while it is %s', (_state, keyring) => {
    // Stores a key first, so that the second session meets a keyring that exists but can't be
    // read.
    run(unlock, 'cipher encrypt secret');
    expect(run(keyring, 'cipher encrypt secret')).toEqual(['no keyring']);
  });

  test('a keyring without a password that is a readable file is refused', () => {
    const folder = join(home, 'data', 'keyrings');
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'default'), 'login');
    // The key can be stored in this keyring, but it then stands legibly in the file, where the
    // cipher's own search finds it.
    writeFileSync(join(folder, 'login.keyring'), '[keyring]\ndisplay-name=Login\n');
    const start = 'gnome-keyring-daemon --start --components=secrets >&2';
    expect(run(start, 'cipher encrypt secret')).toEqual(['no keyring']);
  });
});

test('only Windows needs the C++ runtime, and only if it is not installed', () => {
  const lacks = (platform: NodeJS.Platform) => lacksCppRuntime(platform, { SystemRoot: home });
  expect([lacks('linux'), lacks('win32')]).toEqual([false, true]);
  mkdirSync(join(home, 'System32'));
  writeFileSync(join(home, 'System32', 'vcruntime140.dll'), '');
  expect(lacks('win32')).toBe(false);
});
