import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import { literalPattern } from '#api/literal-pattern.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import { say } from '../../../texts/index.ts';
import { foldersOfPrograms, isWindows, userVariables } from '../tools/terminal-environment.ts';
import type { Approval } from '../tools/tool.ts';
import { type ConnectorProgram, isPartOf, plainPath } from './files-run-by-connectors.ts';
import { ignoresOnlyOthers, type TextChange } from './gitignore-changes.ts';
import { isObeyedByName } from './names-programs-obey.ts';

/**
 * Says what writing a file in the agents' folder `root` does. Both must be real paths. Without the `change`, the file may
 * say anything afterwards.
 */
export async function effectOfWriting(
  place: string,
  root: string,
  programs: ConnectorProgram[],
  change?: TextChange,
): Promise<Pick<Approval, 'kind' | 'key' | 'covers'>> {
  const one = {
    key: `write ${place}`,
    covers: say('A yes for the task covers only this file.'),
  };
  const shown = relative(root, place).replaceAll(sep, '/');
  if (!isInside(root, place)) return { kind: 'act', ...one };
  if (await maySteerPrograms(place, shown, change)) {
    const covers = say(
      'Other programs may run or follow this file by themselves. A yes for the task covers only this file.',
    );
    return { kind: 'act', ...one, covers };
  }
  const program = programs.find((program) => isPartOf(program, place));
  if (!program) return { kind: 'write', ...one };
  const { connector: name } = program;
  return {
    kind: 'act',
    key: `change the program of ${name}`,
    covers: say('A yes for the task covers the whole program of the connector {name}.', { name }),
  };
}

/** Hidden files that only say how texts are laid out, or which settings there can be. */
const PLAIN = /^\.(?:editorconfig|env\.example)$/;
/** Where users' programs keep settings, and what starts by itself. */
const IN_HOME = /^(?:library|appdata|vimfiles)\/|^_g?vimrc$/;
/** The folder for documents, which has them on Windows, has other names in other languages. */
const POWERSHELL =
  /^(?!\.\.)(?:[^/]+\/){1,2}(?:windows)?powershell\/(?:(?:[^/]*[_.])?profile\.ps1|modules\/)/;
/** What editors and terminals follow once they open the folder. */
const OPENED = /(^|\/)([^/]+\.code-workspace|mise([./][^/]+)?\.toml)$/;

/**
 * Whether a file may be the settings of a program, which would then do what it says: a hidden one, one
 * that makes its folder a Git directory, or one that starts by itself. `path` is relative to the
 * agents' folder.
 */
async function maySteerPrograms(
  place: string,
  path: string,
  change?: TextChange,
): Promise<boolean> {
  const shown = plainPath(path);
  const name = basename(shown);
  const isPlain = PLAIN.test(name) || (change && (await ignoresOnlyOthers(place, change)));
  // Windows also finds ".git" as "GIT~1".
  if (/(^|\/)(\.(?!$)|git~\d|head$)/.test(isPlain ? dirname(shown) : shown)) return true;
  if (isObeyedByName(name)) return true;
  if (OPENED.test(shown) || (await isPartOfTerminal(place))) return true;
  const home = await realPlace(homedir());
  const inHome = plainPath(relative(home, place).replaceAll(sep, '/'));
  if (POWERSHELL.test(inHome)) return true;
  if (IN_HOME.test(inHome) && shown.endsWith(inHome)) return true;
  if (name === 'config' && existsSync(join(dirname(place), 'HEAD'))) return true;
  return isOfPython(place, shown);
}

/** Whether a file is hidden, or one of those that programs keep in the home folder. Both must be real paths. */
export function belongsToPrograms(place: string, home: string): boolean {
  const path = isInside(home, place) ? relative(home, place) : place;
  const shown = plainPath(path.replaceAll(sep, '/'));
  return /(^|\/)\./.test(shown) || IN_HOME.test(shown) || IN_HOME.test(`${shown}/`);
}

/** Editors and terminals start the Python that a folder has of its own, and it runs parts of its packages each time. */
function isOfPython(place: string, shown: string): boolean {
  if (/(^|\/)(site-packages\/|pyvenv\.cfg$)/.test(shown)) return true;
  // Elsewhere, a project often has a folder "scripts" of its own beside that Python.
  const isProgram = (isWindows ? /(^|\/)scripts\/[^/]+$/ : /(^|\/)bin\/[^/]+$/).test(shown);
  return isProgram && existsSync(join(dirname(dirname(place)), 'pyvenv.cfg'));
}

/** Terminals read these when they open. */
const STARTUP_FILES = [
  ...['.profile', '.bash_profile', '.bash_login', '.bashrc', '.bash_aliases'],
  ...['.zshenv', '.zprofile', '.zshrc', '.zlogin', '.kshrc', '.config/fish/config.fish'],
];

/** Folders whose files they read, too. */
const PARTS = /(^|\/)[^/]*(?:profile|rc|env|login|aliases|functions)\.d\//;

/** Whether the user's terminal finds a program there, or reads the file when it opens. `place` is a real path. */
async function isPartOfTerminal(place: string): Promise<boolean> {
  const folders = foldersOfPrograms(await userVariables()).filter(isAbsolute);
  if ((await Promise.all(folders.map(realPlace))).includes(dirname(place))) return true;
  const home = await realPlace(homedir());
  if (!isInside(home, place)) return false;
  const shown = relative(home, place).replaceAll(sep, '/');
  if (PARTS.test(shown.toLowerCase())) return true;
  const folder = shown.slice(0, -basename(shown).length);
  // As in "source ~/shell/tea.sh" or "for file in ~/shell/*.sh".
  const named = new RegExp(
    `/${literalPattern(shown)}(?![\\w./-])${folder && `|/${literalPattern(folder)}\\*`}`,
  );
  const readsIt = STARTUP_FILES.map(async (name) => {
    const file = join(home, name);
    if ((await realPlace(file)) === place) return true;
    const text = await readFile(file, 'utf8').catch(() => '');
    return named.test(text);
  });
  return (await Promise.all(readsIt)).some(Boolean);
}
