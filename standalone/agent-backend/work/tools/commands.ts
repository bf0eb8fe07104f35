import { say } from '../../../texts/index.ts';
import type { ProgramsOfRun } from '../../programs.ts';
import { runCommand } from './shell.ts';
import { createTool, type Tool } from './tool.ts';
import { userVariables } from './user-shell.ts';

const TIME_LIMIT_S = 600;

interface Surroundings {
  folder: string;
  /** Added to the user's environment. */
  variables: Record<string, string>;
  programs: ProgramsOfRun;
}

export function commandTools({ folder, variables, programs }: Surroundings): Record<string, Tool> {
  const surroundings = userVariables();
  return {
    run_command: createTool('run_command', {
      label: ({ command }) => ({ kit: 'Terminal Toolkit', method: 'shell exec', input: command }),
      approval: async ({ command }) => ({
        title: say('Run a command'),
        question: `${say('Run this command?')}\n\n${command}`,
        target: folder,
        key: `run ${command}`,
        changesSomething: true,
        isRoutine: onlyLooks(command),
        reachesRemote: REMOTE.test(command),
      }),
      async use({ command, timeout_seconds = TIME_LIMIT_S }, { signal, print }) {
        const end = await runCommand({
          command,
          folder,
          variables: { ...(await surroundings), ...variables },
          programs,
          signal,
          limitMs: timeout_seconds * 1000,
          onOutput: print,
        });
        const output = end.output.trimEnd() || say('(no output)');
        if (end.isOutOfTime)
          return `${output}\n\n${say('Ended after {count} seconds.', { count: timeout_seconds })}`;
        const code = end.exitCode?.toString() ?? say('none, it was ended by a signal');
        return `${output}\n\n${say('Exit code: {code}', { code })}`;
      },
    }),
  };
}

/** Git commands that transfer versions to or from other places. */
const REMOTE = /\bgit\b[^\n;|&]*\s(push|pull|fetch|clone|ls-remote)\b/;
const LOOKING = /^\s*(ls|dir|cat|head|tail|wc|grep|pwd|file|stat|du|df|cut|tr|diff|cmp|echo)(\s|$)/;

/** Returns whether a command only reads inside the folder. False if that isn't certain. */
export function onlyLooks(command: string): boolean {
  // These characters can redirect, substitute or lead out of the folder.
  if (/[<>`$&;\n\r\\~%^]|\.\.|(^|[\s'"=:])\//.test(command)) return false;
  return command.split('|').every((part) => LOOKING.test(part));
}
