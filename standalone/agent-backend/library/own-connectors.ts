import { isDeepStrictEqual } from 'node:util';
import type { McpServer } from '#api/backend.ts';
import { normalizeConnectorArgs } from '#api/connectors.ts';
import { isRecord } from '#api/json.ts';
import { createTurns } from '#api/turns.ts';
import type { AccountId } from '#api/user.ts';
import { setDamagedAside } from '#disk/damaged-copy.ts';
import { readTextIfAny, writeWholeFile } from '#disk/whole-file.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';

/** A server with our own notes, which never leave the file. */
interface Entry extends McpServer {
  quelix?: {
    account: string;
    /** Only present if another account's server had taken it as its key. */
    name?: string;
  };
}

/** Other programs and the user may have written null. */
type Entries = Record<string, Entry | null>;

interface ConnectorsFile {
  mcpServers: Entries;
}

/**
 * The MCP servers that users have added. One file has those of all accounts, and other programs may
 * also write it. Servers without an owner belong to the first account that is signed in after they
 * were added.
 */
export class OwnConnectors {
  private readonly inTurn = createTurns();

  constructor(private readonly file: string) {}

  /**
   * Returns those that are switched on. Tasks continue without connectors if the user has broken the file.
   */
  async forTask(account: AccountId): Promise<Record<string, McpServer>> {
    try {
      const servers = Object.entries(await this.of(account));
      return Object.fromEntries(servers.filter(([, { disabled }]) => disabled !== true));
    } catch (error) {
      console.error('The connectors could not be read:', error);
      return {};
    }
  }

  of(account: AccountId): Promise<Record<string, McpServer>> {
    return this.inTurn(async () => {
      const { mcpServers } = await this.open(account);
      const servers = [...keysOf(account, mcpServers)].map(
        ([name, key]) => [name, toServer(mcpServers[key])] as const,
      );
      return Object.fromEntries(servers);
    });
  }

  /** Without a server, removes the one with this name. Returns false if nothing has changed. */
  change(account: AccountId, name: string, server: McpServer | null): Promise<boolean> {
    return this.inTurn(async () => {
      const content = await this.open(account);
      const { mcpServers } = content;
      const known = keysOf(account, mcpServers).get(name);
      const before = known === undefined ? null : toServer(mcpServers[known]);
      const after = server && toServer(server);
      if (!before && !after) throw new Refused(404, say('There is no such connector'));
      if (isDeepStrictEqual(before, after)) return false;
      const key = known ?? freeKey(name, mcpServers);
      if (after) {
        const quelix = account === null ? undefined : { account, ...(key !== name && { name }) };
        // A changed connector keeps its position.
        mcpServers[key] = { ...after, quelix };
      } else delete mcpServers[key];
      await this.write(content);
      return true;
    });
  }

  private async open(account: AccountId): Promise<ConnectorsFile> {
    const content = parseConnectors(await this.read());
    if (!content) {
      const mistake = '{path} is damaged or has a mistake in it. Correct it, or delete it.';
      throw new Refused(422, say(mistake, { path: this.file }));
    }
    const { mcpServers } = content;
    const unowned = Object.entries(mcpServers).filter(([, entry]) => !ownerOf(entry));
    if (account !== null && unowned.length > 0) {
      for (const [key, entry] of unowned) mcpServers[key] = { ...entry, quelix: { account } };
      await this.write(content);
    }
    return content;
  }

  private async read(): Promise<string> {
    const text = (await readTextIfAny(this.file)) ?? '';
    // From a power cut. Other mistakes are the user's, who may be editing the file.
    const isDamaged = text.includes('\0');
    if (isDamaged) setDamagedAside(this.file);
    return isDamaged || !text.trim() ? '{}' : text;
  }

  private async write(content: ConnectorsFile): Promise<void> {
    await writeWholeFile(this.file, `${JSON.stringify(content, null, 2)}\n`);
  }
}

/** Returns null if there is a mistake in the text. */
function parseConnectors(text: string): ConnectorsFile | null {
  let content: unknown;
  try {
    // Some editors begin each file with a mark.
    content = JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch {
    return null;
  }
  if (!isRecord(content)) return null;
  const mcpServers = content.mcpServers ?? {};
  return isRecord(mcpServers) ? { ...content, mcpServers: mcpServers as Entries } : null;
}

function ownerOf(entry: Entry | null): AccountId {
  return entry?.quelix?.account ?? null;
}

/** Returns the keys of the account's servers, by name. */
function keysOf(account: AccountId, entries: Entries): Map<string, string> {
  const own = Object.entries(entries).filter(([, entry]) => ownerOf(entry) === account);
  return new Map(own.map(([key, entry]) => [entry?.quelix?.name ?? key, key]));
}

function freeKey(name: string, entries: Entries): string {
  let key = name;
  for (let number = 2; Object.hasOwn(entries, key); number++) key = `${name}-${number}`;
  return key;
}

function toServer(entry: Entry | null | undefined): McpServer {
  const { quelix: _, ...server } = Object(entry) as Entry;
  return server.args === undefined
    ? server
    : { ...server, args: normalizeConnectorArgs(server.args) };
}
