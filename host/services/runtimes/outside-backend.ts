import { createHash } from 'node:crypto';
import { access, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Folders } from '#host/folders.ts';
import type { Program } from '#host/services/backend/index.ts';

const isWindows = process.platform === 'win32';

type RuntimeFolders = Pick<Folders, 'programs' | 'runtimes'>;

/** One thing that must be there before an outside backend can start. */
export interface Step {
  isDone(): Promise<boolean>;
  program: Program;
  /** After the program has ended well. */
  finish?(): Promise<void>;
}

interface OutsideBackend {
  folders: RuntimeFolders;
  /** A Python project with `uv.lock` and `main.py`. */
  folder: string;
  /** Where the install scripts are. */
  scripts: string;
  /** Where they download from, in place of the publishers' own site. */
  site?: string;
}

/** What starts the backend of a Python project, once its environment is there. */
export function outsideBackendProgram(folders: RuntimeFolders, folder: string): Program {
  return { command: environmentPython(folders), parameters: [join(folder, 'main.py')], folder };
}

/** In the order in which they need each other. */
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

/** Keeps all that uv installs within the application's own folders. */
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
  // Names that begin with a dot are downloads that may have been cut off.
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
