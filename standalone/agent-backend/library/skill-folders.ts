import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { splitFrontMatter } from '#api/skill-markdown.ts';
import type { AccountId } from '#api/user.ts';
import { accountFolderName } from '#disk/folder-names.ts';
import type { Table } from '#disk/records.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { isMainFile, MAIN_FILE } from './find-skills.ts';

/** Whose a skill in the common folder is. */
export interface SkillOwner {
  /** In the form in which names are compared. */
  folder: string;
  account: string;
}

export interface SkillFolder {
  path: string;
  /** Whether the skill comes with the application, for all accounts. */
  isExample: boolean;
}

/**
 * Finds the skills of one account. All accounts have a folder in common, which users also fill by
 * hand: what is new there belongs to whoever is signed in. Skills whose names are taken in it are
 * kept aside.
 */
export class SkillFolders {
  private readonly aside: string;

  constructor(
    readonly common: string,
    private readonly owners: Table<SkillOwner>,
    private readonly account: AccountId,
  ) {
    this.aside = join(common, '.accounts', accountFolderName(account));
  }

  async names(): Promise<string[]> {
    const [common, aside] = await Promise.all([namesIn(this.common), namesIn(this.aside)]);
    // Another account may use the name of a skill that was deleted by hand.
    const taken = new Set(common?.map(plain));
    if (common) this.owners.removeWhere(({ folder }) => !taken.has(folder));
    return [...new Set([...(common ?? []), ...(aside ?? [])])].filter(isName);
  }

  /** Returns null if the account has no such skill. */
  async find(name: string): Promise<SkillFolder | null> {
    if (!isName(name)) throw new Refused(422, say('This is no name of a skill'));
    const path = join(this.common, name);
    const holder = await this.holderOf(name);
    if (holder === 'account') return { path, isExample: false };
    const aside = join(this.aside, name);
    if (await isFolder(aside)) return { path: aside, isExample: false };
    return holder === 'everybody' ? { path, isExample: true } : null;
  }

  /** Returns where the account's skill is or, if there is none, will be. */
  async reserve(name: string): Promise<string> {
    const found = await this.find(name);
    if (found && !found.isExample) return found.path;
    if ((await this.holderOf(name)) !== 'nobody') return join(this.aside, name);
    this.claim(name);
    return join(this.common, name);
  }

  private async holderOf(name: string): Promise<'account' | 'others' | 'everybody' | 'nobody'> {
    const owner = this.owners.get(plain(name))?.account;
    if (owner !== undefined && owner !== this.account) return 'others';
    const path = join(this.common, name);
    if (!(await isFolder(path))) return 'nobody';
    if (owner === undefined) {
      if (await isExample(path)) return 'everybody';
      this.claim(name);
    }
    return 'account';
  }

  private claim(name: string): void {
    const folder = plain(name);
    if (this.account !== null) this.owners.put(folder, { folder, account: this.account });
  }
}

/** Skills made elsewhere may spell the file's name in another case. */
export async function findMainFile(folder: string): Promise<string | null> {
  const names = (await namesIn(folder)) ?? [];
  const name = names.includes(MAIN_FILE) ? MAIN_FILE : names.find(isMainFile);
  return name ? join(folder, name) : null;
}

async function isExample(folder: string): Promise<boolean> {
  const path = await findMainFile(folder);
  const text = path && (await readFile(path, 'utf8').catch(() => ''));
  return /^example:[^\S\n]*true\s*$/m.test(splitFrontMatter(text || '').frontmatter ?? '');
}

/** Paths are no names, and hidden folders are still being written. */
function isName(name: string): boolean {
  return name !== '' && !name.startsWith('.') && !/[\\/]/.test(name);
}

/** Some file systems don't tell such names apart. */
function plain(name: string): string {
  return name.normalize('NFC').toLowerCase();
}

function namesIn(folder: string): Promise<string[] | null> {
  return readdir(folder).catch(() => null);
}

async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => null))?.isDirectory() ?? false;
}
