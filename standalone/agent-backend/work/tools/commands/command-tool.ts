import { stat } from 'node:fs/promises';
import { isInside } from '#disk/inside.ts';
import { say } from '../../../../texts/index.ts';
import type { ProgramsOfRun } from '../../../running-programs.ts';
import { programsInSettings } from '../../../versions/repository.ts';
import { LINK, mayBeRunBy, stateOfCommand } from '../../approvals/files-run-by-command.ts';
import type { ConnectorProgram } from '../../approvals/files-run-by-connectors.ts';
import { isNamedBy } from '../../approvals/files-user-named.ts';
import type { UserWords } from '../../said/user-words.ts';
import type { LongTexts } from '../long-results.ts';
import { readCommands } from '../shell-words.ts';
import { shortLine } from '../shorten.ts';
import { foldersOfPrograms, isWindows, userVariables } from '../terminal-environment.ts';
import { type Approval, createTool, inOne, type LastingState, type Tool } from '../tool.ts';
import { runCommand } from './run-in-shell.ts';
import { arrangementOf } from './without-question/copying-and-moving.ts';
import { CAREFUL, onlyLooks } from './without-question/only-looking.ts';

const TIME_LIMIT_S = 600;
const ANY_SCRIPT = 'any.sh';
/** What stands below the output, besides the path of the file with all of it. */
const LONGEST_END = 300;

interface Surroundings {
  folder: string;
  /** Added to the user's environment. */
  variables: Record<string, string>;
  programs: ProgramsOfRun;
  longTexts: LongTexts;
  /** What the user's connectors run here. */
  connectorPrograms?: ConnectorProgram[];
  /** Whether the user can allow a command for later tasks. Only then it matters what it would run. */
  canAllowForLong?: boolean;
  /** Says which files outside the folder the user has named. */
  user?: Pick<UserWords, 'messages'>;
}

export function commandTools(place: Surroundings): Record<string, Tool> {
  const { folder, variables, programs, longTexts, canAllowForLong = true } = place;
  const environment = userVariables().then((users) => ({ ...users, ...variables }));
  /** The calls that only look around, or put files elsewhere. */
  const harmless = new WeakSet<object>();
  async function mayRead(path: string): Promise<boolean> {
    // Looking there could already tell something to another computer.
    if (isWindows || !place.user) return false;
    // In a folder, programs would also find what is hidden.
    const isFile = (await stat(path).catch(() => null))?.isFile() === true;
    return isFile && (await isNamedBy(place.user, path));
  }
  return {
    run_command: createTool('run_command', {
      label: ({ command, purpose }) => ({
        kit: 'Terminal Toolkit',
        method: 'shell exec',
        // The first line is what the user sees of it at first, as in the question about it.
        input: [shortLine(purpose), command].filter(Boolean).join('\n'),
        noted: command,
      }),
      async approval(input) {
        const { command, purpose } = input;
        const programFolders = environment.then(foldersOfPrograms);
        if (await onlyLooks(command, folder, programFolders, { mayRead })) {
          harmless.add(input);
          return null;
        }
        const surroundings = { folder, programFolders, programs: place.connectorPrograms ?? [] };
        const arrangement = await arrangementOf(command, surroundings);
        const state =
          canAllowForLong && !arrangement
            ? await stateOfCommand(command, folder, await programFolders)
            : null;
        const asked: Approval = {
          kind: 'act',
          title: say('Run a command'),
          question: say('Run this command?'),
          details: command,
          about: () => whatCommandHides(command, folder, state?.state),
          purpose: shortLine(purpose),
          target: folder,
          key: `run ${command}`,
          covers: mayBeRunBy(command)(ANY_SCRIPT)
            ? say(
                '"Allow for this task" allows exactly this command again, even if files that it uses change.',
              )
            : say('A yes for the task covers only this command.'),
          lasting: state ?? undefined,
          command,
          reachesRemote: reachesRemote(command),
        };
        if (!arrangement) return asked;
        harmless.add(input);
        const { places, moves } = arrangement;
        return inOne(
          places.map((target) => ({
            ...asked,
            kind: 'write',
            target,
            writesFile: true,
            ...(!moves && { ownFile: 'new' }),
          })),
        );
      },
      async use(input, { signal, print, longest }) {
        const { command, timeout_seconds = TIME_LIMIT_S } = input;
        const end = await runCommand({
          command,
          folder,
          variables: { ...(await environment), ...(harmless.has(input) && CAREFUL) },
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

/** Returns where links lead out of the folder, and which programs Git would start. */
async function whatCommandHides(
  command: string,
  folder: string,
  { folder: root = '', ...files }: LastingState = {},
): Promise<string> {
  const links = Object.entries(files).flatMap(([path, place]) =>
    path.endsWith(LINK) && !isInside(root, place) ? `${path} ${place}` : [],
  );
  const programs = /\bgit\b/.test(command) ? await programsInSettings(folder) : '';
  return [...links, ...(programs ? [`Git's settings here:\n${programs}`] : [])].join('\n');
}

/** These transfer nothing, whatever their messages and files are called. */
const LOCAL = /^git (?:add|commit|stash|tag)(?: |$)/;
/** What follows `git` if it transfers versions to or from other places. */
const TRANSFERS =
  /\s(?:push|pull|fetch|clone|ls-remote|remote\s+(?:update|show|prune)|submodule\s+(?:add|update))\b/;

/**
 * Whether a command may transfer versions to or from other places, or tries to allow that. Git itself refuses it in
 * scripts.
 */
function reachesRemote(command: string): boolean {
  const read = isWindows ? null : readCommands(command);
  const all = read?.map(({ words }) => words.map(({ text }) => text).join(' '));
  const others = all?.filter((one) => !LOCAL.test(one)).join('\n') ?? command;
  const plain = others.replace(/\\\r?\n/g, ' ').replace(/["'\\]/g, '');
  if (plain.includes('GIT_ALLOW_PROTOCOL')) return true;
  return plain.split(/[\n;|&]/).some((part) => {
    const [, ...behindGit] = part.split(/\bgit\b/);
    return TRANSFERS.test(behindGit.join(' '));
  });
}
