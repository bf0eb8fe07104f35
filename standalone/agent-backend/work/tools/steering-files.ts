import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, relative, sep } from 'node:path';
import { isInside, realPlace } from '#disk/inside.ts';
import { say } from '../../../texts/index.ts';
import { type ConnectorProgram, isPartOf } from './connector-programs.ts';
import type { Approval } from './tool.ts';

/** Says what writing a file in the agents' folder `root` does. Both must be real paths. */
export async function effectOfWriting(
  place: string,
  root: string,
  programs: ConnectorProgram[],
): Promise<Pick<Approval, 'kind' | 'key' | 'covers'>> {
  const one = {
    key: `write ${place}`,
    covers: say('A yes for the task covers only this file.'),
  };
  const shown = relative(root, place).replaceAll(sep, '/');
  if (!isInside(root, place) || (await maySteerPrograms(place, shown)))
    return { kind: 'act', ...one };
  const program = programs.find((program) => isPartOf(program, place));
  if (!program) return { kind: 'write', ...one };
  const { connector: name } = program;
  return {
    kind: 'act',
    key: `change the program of ${name}`,
    covers: say('A yes for the task covers the whole program of the connector {name}.', { name }),
  };
}

/** Where users' programs keep settings, and what starts by itself. Windows leaves out dots and blanks at the end. */
const IN_HOME = /^(?:library|appdata|vimfiles)[. ]*\/|^_g?vimrc[. ]*$/i;
/** The folder for documents, which has them on Windows, has other names in other languages. */
const POWERSHELL =
  /^(?!\.\.)(?:[^/]+\/){1,2}(?:windows)?powershell[. ]*\/(?:(?:[^/]*[_.])?profile\.ps1|modules[. ]*\/)/i;

/**
 * Whether a file may be the settings of a program, which would then do what it says: a hidden one, or
 * one that makes its folder a Git directory. `shown` is its path in the agents' folder.
 */
async function maySteerPrograms(place: string, shown: string): Promise<boolean> {
  // Windows also finds ".git" as "GIT~1", and leaves out dots and blanks at the end.
  if (/(^|\/)(\.|git~\d|head[. ]*$)/i.test(shown)) return true;
  const inHome = relative(await realPlace(homedir()), place).replaceAll(sep, '/');
  if (POWERSHELL.test(inHome)) return true;
  if (IN_HOME.test(inHome) && shown.endsWith(inHome)) return true;
  return /(^|\/)config[. ]*$/i.test(shown) && existsSync(join(dirname(place), 'HEAD'));
}
