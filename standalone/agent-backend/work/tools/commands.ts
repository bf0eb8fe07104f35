import { readdir } from 'node:fs/promises';
import { delimiter, dirname, join, resolve } from 'node:path';
import { isInside, realPlace } from '#disk/inside.ts';
import { say } from '../../../texts/index.ts';
import type { ProgramsOfRun } from '../../programs.ts';
import type { LongTexts } from './long-text.ts';
import { runCommand } from './shell.ts';
import { shortLine } from './short-line.ts';
import { createTool, type Tool } from './tool.ts';
import { userVariables } from './user-shell.ts';

const TIME_LIMIT_S = 600;
/** What stands below the output, besides the path of the file with all of it. */
const LONGEST_END = 300;

interface Surroundings {
  folder: string;
  /** Added to the user's environment. */
  variables: Record<string, string>;
  programs: ProgramsOfRun;
  longTexts: LongTexts;
}

export function commandTools(place: Surroundings): Record<string, Tool> {
  const { folder, variables, programs, longTexts } = place;
  const environment = userVariables().then((users) => ({ ...users, ...variables }));
  return {
    run_command: createTool('run_command', {
      label: ({ command, purpose }) => ({
        kit: 'Terminal Toolkit',
        method: 'shell exec',
        // The first line is what the user sees of it at first, as in the question about it.
        input: [shortLine(purpose), command].filter(Boolean).join('\n'),
        noted: command,
      }),
      async approval({ command, purpose }) {
        if (await onlyLooks(command, folder, environment.then(foldersOfPrograms))) return null;
        return {
          kind: 'act',
          title: say('Run a command'),
          question: say('Run this command?'),
          details: command,
          purpose: shortLine(purpose),
          target: folder,
          key: `run ${command}`,
          covers: say('A yes for the task covers only this command.'),
          command,
          reachesRemote: REMOTE.test(command.replace(/["'\\]/g, '')),
        };
      },
      async use({ command, timeout_seconds = TIME_LIMIT_S }, { signal, print, longest }) {
        const end = await runCommand({
          command,
          folder,
          variables: await environment,
          programs,
          signal,
          limitMs: timeout_seconds * 1000,
          longest: longest && Math.max(1, longest - longTexts.folder.length - LONGEST_END),
          onOutput: print,
        });
        const parts = [end.output.trimEnd() || say('(no output)')];
        if (end.longOutput !== null) {
          const path = await longTexts.save(end.longOutput);
          parts.push(say('All of the output is in {path}', { path }));
        }
        const code = end.exitCode?.toString() ?? say('none, it was ended by a signal');
        parts.push(
          end.isOutOfTime
            ? say('Ended after {count} seconds.', { count: timeout_seconds })
            : say('Exit code: {code}', { code }),
        );
        const text = parts.join('\n\n');
        return end.exitCode === 0 ? text : { text, hasFailed: true };
      },
    }),
  };
}

/** Where the shell looks for programs. Relative paths start in the folder that it works in. */
function foldersOfPrograms({ PATH = process.env.PATH ?? '' }: NodeJS.ProcessEnv): string[] {
  return PATH.split(delimiter);
}

/**
 * Git commands that transfer versions to or from other places, and attempts to allow them. Git itself
 * refuses those in scripts.
 */
const REMOTE = /\bgit\b[^\n;|&]*\s(push|pull|fetch|clone|ls-remote)\b|GIT_ALLOW_PROTOCOL/;

/** Commands that only read, with their allowed options. None of these follows links or names a file. */
const LOOKING = new Map([
  ['cat', /^-[Abens]+$/],
  ['cmp', /^-[bls]+$/],
  ['cut', /^-[bcdfs][\d\s,:-]*$/],
  ['df', /^-[Thik]+$/],
  ['dir', /^-[1AFRSadhlrt]+$/],
  ['du', /^-[achks]+$|^-d\d*$/],
  ['echo', /^-[en]+$/],
  ['file', /^-[bi]+$/],
  ['grep', /^-[ABCEFHPcehilnorsvwx]+\d*$|^--(color|include|exclude|exclude-dir)(=[^/]*)?$/],
  ['head', /^-[cnq]?\d*$/],
  ['ls', /^-[1AFRSadhlrt]+$/],
  ['pwd', /^$/],
  ['stat', /^$/],
  ['tail', /^-[cnq]?\d*$/],
  ['tr', /^-[cds]+$/],
  ['wc', /^-[Lclmw]+$/],
]);
/**
 * On Windows, the shell looks for all others in the folder first, and for these two if their name is in
 * quotes. It takes "," and "=" for spaces.
 */
const LOOKING_ON_WINDOWS = /^(dir|echo)(\s[^|',=]*)?$/;
/** These can redirect, substitute or lead out of the folder, in some shells even within quotes. */
const POWERFUL = /[<>`$&;\n\r\\~%^]/;
const PLAIN = /^(?:[\p{L}\p{M}\d \t_.,:=+@/*?[\]-]|'[^']*'|"[^"]*")+$/u;
const WORD = /(?:[^\s'"]|'[^']*'|"[^"]*")+/g;

/**
 * Returns whether a command only reads inside the folder. False if that isn't certain. The shell finds
 * its programs in `programFolders`.
 */
export async function onlyLooks(
  command: string,
  folder: string,
  programFolders: Promise<string[]>,
  platform = process.platform,
): Promise<boolean> {
  if (POWERFUL.test(command)) return false;
  if (platform === 'win32' && !LOOKING_ON_WINDOWS.test(command)) return false;
  const root = await realPlace(folder);
  const programs = new Set<string>();
  const checks = command.split('|').map(async (part) => {
    if (!PLAIN.test(part)) return false;
    const [program = '', ...rest] = (part.match(WORD) ?? []).map((word) =>
      word.replace(/(['"])(.*?)\1/g, '$2'),
    );
    const options = LOOKING.get(program);
    if (!options) return false;
    programs.add(program);
    const isHarmless = (word: string) =>
      word.startsWith('-') ? options.test(word) : staysInside(root, word);
    return (await Promise.all(rest.map(isHarmless))).every(Boolean);
  });
  if (!(await Promise.all(checks)).every(Boolean)) return false;
  const inside = await filesInside(root, await programFolders);
  // Agents may have written them. Some disks don't tell "LS" from "ls".
  return !inside.some((file) => programs.has(file.toLowerCase()));
}

/** Returns the names of the files in those of the folders that are inside `root`. */
async function filesInside(root: string, folders: string[]): Promise<string[]> {
  const places = await Promise.all(folders.map((folder) => realPlace(resolve(root, folder))));
  const inside = places.filter((place) => isInside(root, place));
  return (await Promise.all(inside.map((place) => readdir(place).catch(() => [])))).flat();
}

const PATTERN = /[*?[]/;

/** Whether a word can't lead out of the folder if it is a path, not even through a link. */
async function staysInside(root: string, word: string): Promise<boolean> {
  // After a link, ".." leads to somewhere else. In some shells, ".*" finds it, too.
  if (/\.\.|(^|\/)\.[*?[]/.test(word)) return false;
  const path = resolve(root, word);
  const paths = [path];
  if (PATTERN.test(word)) {
    const parent = dirname(path);
    const entries = await readdir(parent, { withFileTypes: true }).catch(() => []);
    // Commands would take a file named "-R" for an option.
    const hasOption = entries.some(({ name }) => name.startsWith('-'));
    if (hasOption || PATTERN.test(dirname(word))) return false;
    const links = entries.filter((entry) => entry.isSymbolicLink());
    paths.push(parent, ...links.map(({ name }) => join(parent, name)));
  }
  return (await Promise.all(paths.map(realPlace))).every((place) => isInside(root, place));
}
