import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import { literalPattern } from '#api/literal-pattern.ts';
import { isInside, realPlace } from '#disk/inside.ts';
import { foldersOfPrograms, userVariables } from '../tools/user-shell.ts';

/** Terminals read these when they open. */
const STARTUP_FILES = [
  ...['.profile', '.bash_profile', '.bash_login', '.bashrc', '.bash_aliases'],
  ...['.zshenv', '.zprofile', '.zshrc', '.zlogin', '.kshrc', '.config/fish/config.fish'],
];
/** Folders whose files they read, too. */
const PARTS = /(^|\/)[^/]*(?:profile|rc|env|login|aliases|functions)\.d\//;

/** Whether the user's terminal finds a program there, or reads the file when it opens. `place` is a real path. */
export async function isPartOfTerminal(place: string): Promise<boolean> {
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
