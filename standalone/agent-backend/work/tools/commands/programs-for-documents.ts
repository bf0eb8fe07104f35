import { execFile } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, isAbsolute, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { renewUserVariables, userVariables } from '../terminal-environment.ts';

const PATIENCE_MS = 5000;
/** By the names with which scripts import them. */
const PACKAGES = ['openpyxl', 'docx', 'pptx', 'pypdf', 'reportlab', 'pandas', 'matplotlib', 'PIL'];
const FIND_PACKAGES = `from importlib.util import find_spec
print(*(name for name in ${JSON.stringify(PACKAGES)} if find_spec(name)))`;
/** Installers of LibreOffice leave the search path as it is. */
const OFFICE_PLACES = [
  '/Applications/LibreOffice.app/Contents/MacOS/soffice',
  'C:\\Program Files\\LibreOffice\\program\\soffice.exe',
];
/** One of them has the programs for which macOS otherwise has only placeholders. */
const APPLE_TOOLS = ['/Library/Developer/CommandLineTools', '/Applications/Xcode.app'];

/** A task waits no longer for news of its programs. */
const NEWS_MS = 300;

let line: Promise<string> | undefined;
let news: Promise<unknown> | undefined;

/** Tells agents in a line which programs for documents there are, so that they needn't look. */
export async function describePrograms(): Promise<string> {
  line ??= userVariables().then((variables) => lookForPrograms(variables));
  await Promise.race([news, sleep(NEWS_MS, null, { ref: false })]);
  return line;
}

/** Call this when a task is being prepared: the user, or the last task, may have installed something. */
export function lookForNewPrograms(): void {
  if (!line) {
    // Whoever needs the line learns of a failure.
    describePrograms().catch(() => {});
    return;
  }
  const known = userVariables();
  // The user's shell may take long to start, and rarely names new places. No task waits for that.
  const renewed = renewUserVariables();
  const look = async (variables: NodeJS.ProcessEnv) => {
    line = Promise.resolve(await lookForPrograms(variables));
  };
  const looking = known.then(look);
  news = looking;
  void looking.then(async () => {
    const variables = await renewed;
    if (variables.PATH !== (await known).PATH) await look(variables);
  });
}

export async function lookForPrograms(
  variables: NodeJS.ProcessEnv,
  platform = process.platform,
): Promise<string> {
  const folders = (variables.PATH ?? variables.Path ?? '').split(delimiter).filter(isAbsolute);
  const find = (name: string) =>
    folders
      .map((folder) => join(folder, platform === 'win32' ? `${name}.exe` : name))
      .find((path) => isProgram(path, platform));
  const name = platform === 'win32' ? 'python' : 'python3';
  const python = find(name);
  const packages = python ? await findPackages(python, variables) : [];
  const office = find('soffice') ? 'soffice' : OFFICE_PLACES.find((path) => existsSync(path));
  const all = [
    python ? `${name} (${describePackages(packages)})` : `no ${name}`,
    find('node') ? 'node' : 'no node',
    office ? `LibreOffice (${office})` : 'no LibreOffice',
  ];
  return `Programs for documents: ${all.join(', ')}.`;
}

function describePackages(found: string[]): string {
  const missing = PACKAGES.filter((name) => !found.includes(name));
  const parts = [
    found.length > 0 && `with ${found.join(', ')}`,
    missing.length > 0 && `without ${missing.join(', ')}`,
  ];
  return parts.filter(Boolean).join('; ');
}

/** Placeholders open a window that offers an installation. */
function isProgram(path: string, platform: NodeJS.Platform): boolean {
  if (platform === 'darwin' && path === '/usr/bin/python3') return APPLE_TOOLS.some(existsSync);
  try {
    const stats = statSync(path);
    // The placeholders of Windows are empty.
    return stats.isFile() && stats.size > 0;
  } catch {
    return false;
  }
}

function findPackages(python: string, env: NodeJS.ProcessEnv): Promise<string[]> {
  return new Promise((resolve) => {
    const options = { cwd: homedir(), env, timeout: PATIENCE_MS, windowsHide: true };
    execFile(python, ['-c', FIND_PACKAGES], options, (_, output) =>
      resolve(output.split(/\s+/).filter(Boolean)),
    );
  });
}
