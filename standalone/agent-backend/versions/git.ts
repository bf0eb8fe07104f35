import { spawn } from 'node:child_process';
import { endGroup } from '../process-group.ts';

export interface GitEnd {
  /** Null when a signal ended it. */
  exitCode: number | null;
  stdout: Buffer;
  stderr: string;
  /** Where more was printed than is kept. */
  cut: Set<'stdout' | 'stderr'>;
}

export interface GitCall {
  input?: string;
  env?: Record<string, string>;
  /** How much of the output is kept, in bytes. */
  limit?: number;
  /** It changes something: it isn't ended because it prints more than is kept. */
  mustFinish?: boolean;
  /** In milliseconds. */
  patience?: number;
}

/** Git is not on this computer, or can't be started. */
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
 * Settings of a repository must not decide what our commands start or change besides: whoever writes
 * in the folder can write them too.
 */
const SETTINGS = [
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
  'fetch.recurseSubmodules=false',
  'push.recurseSubmodules=no',
  'gc.auto=0',
  'maintenance.auto=false',
  'i18n.logOutputEncoding=UTF-8',
  'color.ui=false',
  'column.ui=never',
].flatMap((setting) => ['-c', setting]);

/** What the user's own environment says about connections and places, but not about repositories. */
const KEPT_VARIABLES = /^GIT_(SSH|SSL|HTTP|PROXY|EXEC_PATH|CONFIG_(GLOBAL|SYSTEM|NOSYSTEM)$)/i;

/** Runs git in this folder, without a shell and with nobody to answer its questions. */
export function runGit(
  folder: string,
  argv: string[],
  { input = '', env = {}, limit = MOST_OUTPUT, mustFinish, patience = PATIENCE }: GitCall = {},
): Promise<GitEnd> {
  return new Promise((resolve, reject) => {
    // With -C in place of a working directory: Windows would look for the program there first.
    const child = spawn(
      'git',
      [
        '-C',
        folder,
        '--no-pager',
        '--no-optional-locks',
        '--literal-pathspecs',
        ...SETTINGS,
        ...argv,
      ],
      {
        env: { ...environment(), ...env },
        // Without a terminal nothing that git starts can ask there for a password.
        detached: process.platform !== 'win32',
        windowsHide: true,
      },
    );
    // Asked, not killed: it takes away the locks that it put into the repository.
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
    // It may end before it has read everything.
    child.stdin.on('error', () => {});
    child.stdin.end(input);
  });
}

/** What git printed; anything but success is a `GitFailed`. */
export async function git(folder: string, argv: string[], call?: GitCall): Promise<string> {
  const { exitCode, stdout, stderr, cut } = await runGit(folder, argv, call);
  if (exitCode === 0 && !cut.has('stdout')) return stdout.toString();
  const reason = exitCode === null ? 'it took too long or printed too much' : stderr;
  throw new GitFailed(argv[0] ?? '', stderr || reason);
}

/** The parts of an answer in which each part ends with a zero byte, as names may hold anything else. */
export function parts(output: string): string[] {
  return output.split('\0').slice(0, -1);
}

function environment(): NodeJS.ProcessEnv {
  const kept = Object.entries(process.env).filter(
    ([name]) => !/^GIT_/i.test(name) || KEPT_VARIABLES.test(name),
  );
  return {
    ...Object.fromEntries(kept),
    // Its messages are read here.
    LC_ALL: 'C',
    GIT_TERMINAL_PROMPT: '0',
    GIT_ASKPASS: '',
    SSH_ASKPASS_REQUIRE: 'never',
    GCM_INTERACTIVE: 'never',
    GIT_EDITOR: ':',
    // A repository can make git fetch what it lacks, in the middle of reading.
    GIT_ALLOW_PROTOCOL: '',
  };
}
