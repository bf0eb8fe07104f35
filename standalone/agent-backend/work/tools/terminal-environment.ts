import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { userInfo } from 'node:os';
import { delimiter, join } from 'node:path';
import { endGroup } from '../../process-group.ts';

const LIMIT_MS = 5000;
const MARK = 'quelix-answer:';
export const isWindows = process.platform === 'win32';

/** The program that runs the agents' commands. Models write them for bash. */
export const SHELL = isWindows ? (process.env.COMSPEC ?? 'cmd.exe') : (findBash() ?? '/bin/sh');

function findBash(): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.map((folder) => join(folder, 'bash')).find((path) => existsSync(path));
}

let variables: Promise<NodeJS.ProcessEnv> | undefined;

/**
 * Returns the environment for programs that agents start. They are found where the user's terminal
 * finds them, even if Quelix was started from a menu.
 */
export function userVariables(): Promise<NodeJS.ProcessEnv> {
  variables ??= readSearchPath().then((found) => withSearchPath(found));
  return variables;
}

/** Asks the user's shell again, which may know of more programs by now. */
export async function renewUserVariables(): Promise<NodeJS.ProcessEnv> {
  const found = await readSearchPath();
  if (found) variables = Promise.resolve(withSearchPath(found));
  return userVariables();
}

/** Where the shell looks for programs. Relative paths start in the folder that it works in. */
export function foldersOfPrograms({ PATH = process.env.PATH ?? '' }: NodeJS.ProcessEnv): string[] {
  return PATH.split(delimiter);
}

let exported: Promise<NodeJS.ProcessEnv> | undefined;

/**
 * Returns what programs find in the user's terminal. That may be more than Quelix knows if it was started from a menu,
 * such as keys.
 */
export function terminalVariables(): Promise<NodeJS.ProcessEnv> {
  exported ??= readExported();
  return exported;
}

async function readExported(): Promise<NodeJS.ProcessEnv> {
  const print = `process.stdout.write("${MARK}" + JSON.stringify(process.env) + "\\n")`;
  const found = await askShell(`'${process.execPath}' -e '${print}'`);
  return { ...(found && JSON.parse(found)), ...(await userVariables()) };
}

function withSearchPath(found: string | null): NodeJS.ProcessEnv {
  const folders = [found, process.env.PATH].flatMap((path) => path?.split(delimiter) ?? []);
  return { ...process.env, ...(found && { PATH: [...new Set(folders)].join(delimiter) }) };
}

function loginShell(): string | null {
  try {
    return userInfo().shell;
  } catch {
    // In a container, the system may not know the user.
    return null;
  }
}

function readSearchPath(): Promise<string | null> {
  return askShell(`/bin/sh -c 'echo "${MARK}$PATH"'`);
}

/** Returns what the command prints behind the mark, or null if the user's shell doesn't tell. */
async function askShell(command: string): Promise<string | null> {
  if (isWindows) return null;
  const shell = spawn(process.env.SHELL || loginShell() || SHELL, ['-ilc', command], {
    // An attached shell would take over the terminal that Quelix was started in.
    detached: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  shell.on('error', () => {});
  // Programs that it leaves in the background may keep the output open.
  const limit = setTimeout(() => shell.stdout.destroy(), LIMIT_MS);
  try {
    let output = '';
    for await (const text of shell.stdout.setEncoding('utf8')) {
      output += text;
      const [, answer] = new RegExp(`${MARK}(.*)\n`).exec(output) ?? [];
      if (answer) return answer;
    }
    return null;
  } catch {
    return null;
  } finally {
    clearTimeout(limit);
    // As if its terminal had been closed.
    endGroup(shell, 'SIGHUP');
  }
}
