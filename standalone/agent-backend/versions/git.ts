import { spawn } from 'node:child_process';
import { endGroup } from '../process-group.ts';

export interface GitEnd {
  /** Null if a signal ended it. */
  exitCode: number | null;
  stdout: Buffer;
  stderr: string;
  /** Which outputs exceeded the limit and are incomplete. */
  cut: Set<'stdout' | 'stderr'>;
}

export interface GitCall {
  input?: string;
  env?: Record<string, string>;
  /** How many bytes of each output are kept. */
  limit?: number;
  /**
   * Set this for commands that change something. Others are ended when their output exceeds the
   * limit.
   */
  mustFinish?: boolean;
  /** In milliseconds. */
  patience?: number;
}

/** Git isn't installed, or can't be started. */
export class GitMissing extends Error {}

export class GitFailed extends Error {
  constructor(
    readonly command: string,
    readonly stderr: string,
  ) {
    super(`git ${command} failed: ${stderr.trim()}`);
  }
}

const MOST_OUTPUT = 64_000_000;
const PATIENCE = 5 * 60_000;

/**
 * Overrides settings that could make our commands fail, start programs or change other files. Anyone
 * who can write to the folder can also change those of the repository.
 */
const SETTINGS = [
  'init.defaultBranch=main',
  // Otherwise one file with mixed line ends could keep all others from being stored.
  'core.safecrlf=warn',
  'core.hooksPath=/dev/null',
  'core.fsmonitor=false',
  'core.quotePath=false',
  'core.splitIndex=false',
  'safe.bareRepository=explicit',
  'commit.gpgSign=false',
  'tag.gpgSign=false',
  'push.gpgSign=false',
  'log.showSignature=false',
  'submodule.recurse=false',
  // Otherwise Git would look into them with their own settings, even into some that are long gone.
  'diff.submodule=short',
  'fetch.recurseSubmodules=false',
  'push.recurseSubmodules=no',
  'gc.auto=0',
  'maintenance.auto=false',
  'i18n.logOutputEncoding=UTF-8',
  'color.ui=false',
  'column.ui=never',
];

/** The same for a Git that a command starts, as environment variables. */
export const CAREFUL_GIT: Record<string, string> = {
  ...Object.fromEntries(
    SETTINGS.flatMap((setting, index) => {
      const [name = '', value = ''] = setting.split('=');
      return [
        [`GIT_CONFIG_KEY_${index}`, name],
        [`GIT_CONFIG_VALUE_${index}`, value],
      ];
    }),
  ),
  GIT_CONFIG_COUNT: String(SETTINGS.length),
  GIT_OPTIONAL_LOCKS: '0',
  GIT_ALLOW_PROTOCOL: '',
};

/**
 * The user's variables for connections and Git's own folders, but not those that select a
 * repository.
 */
const KEPT_VARIABLES = /^GIT_(SSH|SSL|HTTP|PROXY|EXEC_PATH|CONFIG_(GLOBAL|SYSTEM|NOSYSTEM)$)/i;

/** This command refuses the option `--literal-pathspecs`, which all others get. */
export const CHECK_IGNORE = ['--no-literal-pathspecs', 'check-ignore'];

/** Runs Git in this folder, without a shell and without any way to ask questions. */
export function runGit(
  folder: string,
  argv: string[],
  { input = '', env = {}, limit = MOST_OUTPUT, mustFinish, patience = PATIENCE }: GitCall = {},
): Promise<GitEnd> {
  return new Promise((resolve, reject) => {
    // The folder is passed with -C, because Windows would look for the program in the working
    // directory first.
    const child = spawn(
      'git',
      [
        '-C',
        folder,
        '--no-pager',
        '--no-optional-locks',
        '--literal-pathspecs',
        ...SETTINGS.flatMap((setting) => ['-c', setting]),
        ...argv,
      ],
      {
        env: { ...environment(), ...env },
        // Without a terminal, nothing that Git starts can ask for a password there.
        detached: process.platform !== 'win32',
        windowsHide: true,
      },
    );
    // SIGTERM lets Git remove its lock files from the repository.
    const end = () => endGroup(child, 'SIGTERM');
    const timer = setTimeout(end, patience);

    const output = { stdout: [] as Buffer[], stderr: [] as Buffer[] };
    const cut: GitEnd['cut'] = new Set();
    for (const name of ['stdout', 'stderr'] as const) {
      let room = limit;
      child[name].on('data', (part: Buffer) => {
        output[name].push(part.subarray(0, room));
        if (part.length > room) {
          cut.add(name);
          if (!mustFinish) end();
        }
        room = Math.max(0, room - part.length);
      });
    }
    child.on('error', (error) => {
      clearTimeout(timer);
      reject(new GitMissing(`Git can't be started: ${error.message}`));
    });
    child.on('close', (exitCode) => {
      clearTimeout(timer);
      resolve({
        exitCode,
        stdout: Buffer.concat(output.stdout),
        stderr: Buffer.concat(output.stderr).toString(),
        cut,
      });
    });
    // Git may end before it has read everything.
    child.stdin.on('error', () => {});
    child.stdin.end(input);
  });
}

/** Returns what Git printed. Throws `GitFailed` if it didn't succeed. */
export async function git(folder: string, argv: string[], call?: GitCall): Promise<string> {
  const { exitCode, stdout, stderr, cut } = await runGit(folder, argv, call);
  if (exitCode === 0 && !cut.has('stdout')) return stdout.toString();
  const reason = exitCode === null ? 'it took too long or printed too much' : stderr;
  throw new GitFailed(argv[0] ?? '', stderr || reason);
}

/** Splits output at zero bytes, the only characters that names can't contain. */
export function parts(output: string): string[] {
  return output.split('\0').slice(0, -1);
}

/** Returns the input for commands that read names with `-z`. */
export function toInput(names: string[]): string {
  return names.map((name) => `${name}\0`).join('');
}

function environment(): NodeJS.ProcessEnv {
  const kept = Object.entries(process.env).filter(
    ([name]) => !/^GIT_/i.test(name) || KEPT_VARIABLES.test(name),
  );
  return {
    ...Object.fromEntries(kept),
    // Other languages would change the messages that this program recognises.
    LC_ALL: 'C',
    GIT_TERMINAL_PROMPT: '0',
    GIT_ASKPASS: '',
    SSH_ASKPASS_REQUIRE: 'never',
    GCM_INTERACTIVE: 'never',
    GIT_EDITOR: ':',
    // Some repositories make Git download missing objects even while it is only reading.
    GIT_ALLOW_PROTOCOL: '',
  };
}
