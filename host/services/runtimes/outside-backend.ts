import { createHash } from 'node:crypto';
import { access, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Folders } from '#host/folders.ts';
import type { Program } from '#host/services/backend/index.ts';

const isWindows = process.platform === 'win32';

type RuntimeFolders = Pick<Folders, 'programs' | 'runtimes'>;

/** One of the things that an outside backend needs before it can start. */
export interface Step {
  isDone(): Promise<boolean>;
  program: Program;
  /** Called after the program has succeeded. */
  finish?(): Promise<void>;
}

interface OutsideBackend {
  folders: RuntimeFolders;
  /** A Python project with `uv.lock` and `main.py`. */
  folder: string;
  /** The folder with the install scripts. */
  scripts: string;
  /** Where they download from, instead of the publishers' own sites. */
  site?: string;
}

/** Returns the command that starts a Python backend once its environment is installed. */
export function outsideBackendProgram(folders: RuntimeFolders, folder: string): Program {
  return { command: environmentPython(folders), parameters: [join(folder, 'main.py')], folder };
}

/** In order of their dependencies. */
export function installationSteps({ folders, folder, scripts, site }: OutsideBackend): Step[] {
  const uv = executable(folders.programs, 'uv');
  const lock = join(folder, 'uv.lock');
  const installedLock = join(environmentFolder(folders), 'installed-lock');

  const download = (name: string): Step => ({
    isDone: () => exists(executable(folders.programs, name)),
    program: {
      command: process.execPath,
      parameters: [
        ...[join(scripts, 'install-program.mjs'), name, folders.programs],
        ...(site ? [site] : []),
      ],
    },
  });

  return [
    download('uv'),
    download('bun'),
    {
      isDone: () => hasPython(pythonFolder(folders)),
      program: { command: uv, parameters: ['python', 'install'], folder },
    },
    {
      async isDone() {
        const [wanted, installed] = await Promise.all([
          digestOf(lock),
          readFile(installedLock, 'utf8').catch(() => null),
        ]);
        return installed === wanted && (await exists(environmentPython(folders)));
      },
      program: { command: uv, parameters: ['sync', '--frozen', '--no-dev'], folder },
      finish: async () => writeFile(installedLock, await digestOf(lock)),
    },
  ];
}

/** Makes uv install everything into the application's own folders. */
export function uvEnvironment(folders: RuntimeFolders): NodeJS.ProcessEnv {
  return {
    UV_PYTHON_INSTALL_DIR: pythonFolder(folders),
    UV_PYTHON_PREFERENCE: 'only-managed',
    UV_PYTHON_INSTALL_BIN: '0',
    UV_PYTHON_INSTALL_REGISTRY: '0',
    UV_PROJECT_ENVIRONMENT: environmentFolder(folders),
  };
}

const pythonFolder = ({ runtimes }: RuntimeFolders) => join(runtimes, 'python');
const environmentFolder = ({ runtimes }: RuntimeFolders) => join(runtimes, 'backend');

function environmentPython(folders: RuntimeFolders): string {
  return executable(join(environmentFolder(folders), isWindows ? 'Scripts' : 'bin'), 'python');
}

function executable(folder: string, name: string): string {
  return join(folder, isWindows ? `${name}.exe` : name);
}

async function hasPython(folder: string): Promise<boolean> {
  // Names starting with a dot may be incomplete downloads.
  const names = await readdir(folder).catch(() => []);
  return names.some((name) => !name.startsWith('.'));
}

async function digestOf(file: string): Promise<string> {
  return createHash('sha256')
    .update(await readFile(file))
    .digest('hex');
}

async function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  );
}
