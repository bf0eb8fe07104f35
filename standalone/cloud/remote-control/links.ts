import { createHash, randomBytes, randomUUID } from 'node:crypto';
import type { NewRemoteControlSession } from '#api/remote-control.ts';
import type { Records } from '#disk/records.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { isSameSecret } from '../../http/same-secret.ts';
import type { Account } from '../accounts.ts';
import { unattended } from '../unattended.ts';

/** Lets another device follow and control one session on a desktop. */
export interface Link {
  id: string;
  owner: number;
  /** The id of the desktop's installation. */
  desktop: string;
  space_id: string;
  /** Null until the first message creates the session. */
  project_id: string | null;
  brain_session_id: string | null;
  title: string;
  /** Only a hash is stored, so that the records don't reveal the link. */
  tokenHash: string;
  /** In epoch milliseconds. */
  expiresAt: number;
}

const DAY_MS = 24 * 60 * 60_000;
const LONGEST_LIFE_MS = 7 * DAY_MS;

export class Links {
  private readonly table;
  private readonly timers = new Map<string, NodeJS.Timeout>();

  constructor(
    records: Records,
    /** Called when a link was revoked or has expired. */
    private readonly onEnd: (link: Link) => void,
  ) {
    this.table = records.table<Link>('remote_links');
  }

  /** Call this when the records were replaced. */
  resume(): void {
    this.close();
    for (const link of this.table.all()) this.watch(link);
  }

  all(): Link[] {
    return this.table.all();
  }

  create(owner: Account, given: NewRemoteControlSession): { link: Link; token: string } {
    const token = randomBytes(32).toString('base64url');
    const link: Link = {
      id: randomUUID(),
      owner: owner.id,
      desktop: given.desktop_instance_id ?? '',
      space_id: requiredText(given, 'space_id'),
      project_id: given.project_id ?? null,
      brain_session_id: given.brain_session_id ?? null,
      title: requiredText(given, 'title'),
      tokenHash: hashOf(token),
      expiresAt: Date.now() + DAY_MS,
    };
    this.put(link);
    return { link, token };
  }

  /** Returns null if the token is wrong or the link has ended. */
  find(id: string, token: string): Link | null {
    const link = this.table.get(id);
    const isValid = link && isSameSecret(link.tokenHash, hashOf(token));
    return isValid && link.expiresAt > Date.now() ? link : null;
  }

  extend(link: Link, seconds: number): Link {
    if (!(seconds > 0)) throw new Refused(422, 'extend_seconds must be positive');
    const expiresAt = Math.min(link.expiresAt + seconds * 1000, Date.now() + LONGEST_LIFE_MS);
    return this.put({ ...link, expiresAt });
  }

  setProject(link: Link, project_id: string): Link {
    return this.put({ ...link, project_id });
  }

  end(link: Link): void {
    clearTimeout(this.timers.get(link.id));
    this.timers.delete(link.id);
    this.table.remove(link.id);
    this.onEnd(link);
  }

  close(): void {
    for (const timer of this.timers.values()) clearTimeout(timer);
    this.timers.clear();
  }

  private put(link: Link): Link {
    this.watch(link);
    return this.table.put(link.id, link);
  }

  private watch(link: Link): void {
    clearTimeout(this.timers.get(link.id));
    const end = unattended(() => this.end(this.table.get(link.id) ?? link));
    const timer = setTimeout(end, Math.max(0, link.expiresAt - Date.now()));
    this.timers.set(link.id, timer.unref());
  }
}

function hashOf(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}
