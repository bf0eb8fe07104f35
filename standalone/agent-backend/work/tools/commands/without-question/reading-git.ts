import { readdir, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isInside, realPlace } from '#disk/inside.ts';
import { kindOf } from '../../../../versions/allowed-commands.ts';
import {
  farReachingSettings,
  findRepository,
  type Repository,
} from '../../../../versions/repository.ts';
import type { Word } from '../../shell-words.ts';
import { enter, type Place, staysInside } from './where-they-run.ts';

/** Git's commands that show no text of a repository's other folders. */
const ASKS_FOR_NAMES = /^(status|rev-parse|ls-files|branch( --show-current)?$)/;

/** Whether Git, given these words, shows only what is in the agents' folder, and starts no other program. */
export async function onlyAsksGit(words: Word[], place: Place): Promise<boolean> {
  // The shell could put the names of files in their place, which Git may take for options.
  if (words.some(({ isPattern }) => isPattern)) return false;
  const [option, value, ...rest] = words;
  if (option?.text === '-C' && value) {
    const folder = await enter([value], place);
    return folder !== null && onlyAsksGit(rest, { ...place, folder });
  }
  const texts = words.map(({ text }) => text);
  if (texts.join() === '--version') return true;
  // Its output never goes to a terminal, so there is no pager anyway.
  const asked = texts[0] === '--no-pager' ? texts.slice(1) : texts;
  if (kindOf(asked) !== 'read') return false;
  // `git blame` follows links, even to where the repository has other files.
  const files = asked[0] === 'blame' ? words : [];
  if (!(await Promise.all(files.map((word) => staysInside(word, place)))).every(Boolean)) {
    return false;
  }
  return isHarmlessForGit(place, ASKS_FOR_NAMES.test(asked.join(' ')));
}

/**
 * Whether Git shows only the agents' folder and starts no program of the repository's choice. Anyone who can write to
 * the folder can also change the repository's settings.
 */
async function isHarmlessForGit({ root, folder }: Place, isForNames: boolean): Promise<boolean> {
  try {
    const repository = await findRepository(folder);
    if (!repository) return false;
    const top = join(folder, repository.prefix.replace(/[^/]+/g, '..'));
    if (!isInside(root, top)) {
      if (!isForNames) return false;
    } else if (!(await hasOwnHistory(top, root, repository.gitFolder))) return false;
    if (await mayQuoteOthers(repository, { root, folder: top })) return false;
    return (await farReachingSettings(repository)).length === 0;
  } catch {
    return false;
  }
}

/** Git repeats lines that it doesn't understand in files with these names. */
const QUOTED = /^(core\.attributesfile|blame\.ignorerevsfile)$/;

/** Whether settings or links in the repository make Git read files elsewhere as its own. */
async function mayQuoteOthers(
  { gitFolder, settings }: Repository,
  { root, folder }: Place,
): Promise<boolean> {
  const named = settings.filter(({ name, isLocal }) => isLocal && QUOTED.test(name));
  const isOwn = ({ value }: { value: string }) =>
    !/^[~%]/.test(value) && staysInside({ text: value, isPattern: false }, { root, folder });
  if (!(await Promise.all(named.map(isOwn))).every(Boolean)) return true;
  const shared = await readFile(join(gitFolder, 'commondir'), 'utf8').catch(() => '.');
  const folders = [gitFolder, resolve(gitFolder, shared.trim())].flatMap((one) => [
    one,
    join(one, 'info'),
  ]);
  const entries = folders.map((one) => readdir(one, { withFileTypes: true }).catch(() => []));
  return (await Promise.all(entries)).flat().some((entry) => entry.isSymbolicLink());
}

/** False if a file or link in the repository leads Git to the history of a folder outside. */
async function hasOwnHistory(top: string, root: string, gitFolder: string): Promise<boolean> {
  const placeIn = async (file: string) => {
    const path = await readFile(join(gitFolder, file), 'utf8').catch(() => '');
    return realPlace(resolve(gitFolder, path.trim()));
  };
  const shared = await placeIn('commondir');
  if (isInside(root, shared)) return true;
  // The repository of a further worktree knows where that is.
  const isListed = isInside(shared, await realPlace(gitFolder));
  return isListed && (await placeIn('gitdir')) === join(top, '.git');
}
