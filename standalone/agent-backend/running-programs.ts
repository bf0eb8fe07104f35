import type { ChildProcess } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import type { ChatRunRequest } from '#api/backend.ts';
import type { AccountId } from '#api/user.ts';
import { accountOf } from './account.ts';
import { endGroup, isGroupThere } from './process-group.ts';

/** Every program that an agent starts has this environment variable, and so do those it starts. */
const MARK = 'QUELIX_STARTED_FOR';
const CHECK_MS = 5000;

interface Origin {
  /** The user's folder, because other backends may be running. */
  home: string;
  account: AccountId;
  session: string;
  run: string;
}

/** The programs that the agents of one run start. */
export interface ProgramsOfRun {
  /** They need these environment variables. */
  variables: Record<string, string>;
  /** Call this with each one. It must lead its own process group. */
  add(leader: ChildProcess): void;
}

/**
 * The programs that agents have started. Some go on in the background, such as a server, and end with
 * their session at the latest.
 */
export class Programs {
  /** By the id of their process group. */
  private readonly groups = new Map<number, { leader: ChildProcess; origin: Origin }>();

  constructor(private readonly home: string) {
    // The last backend may have been killed before it could do this.
    this.end();
  }

  /** Environment variables for programs that several sessions use. They end with the backend. */
  get sharedVariables(): Record<string, string> {
    return { [MARK]: JSON.stringify({ home: this.home }) };
  }

  of(request: ChatRunRequest): ProgramsOfRun {
    const { project_id: session, run_id: run } = request;
    const origin = { home: this.home, account: accountOf(request), session, run };
    return {
      variables: { [MARK]: JSON.stringify(origin) },
      add: (leader) => this.add(leader, origin),
    };
  }

  /** Ends the programs of an account, a session or a run; without any of them, all programs. */
  end(whose: Partial<Omit<Origin, 'home'>> = {}): void {
    const wanted = Object.entries({ ...whose, home: this.home });
    const isTheirs = (origin: Origin) =>
      wanted.every(([key, value]) => origin[key as keyof Origin] === value);
    for (const [id, { leader, origin }] of this.groups) {
      if (!isTheirs(origin)) continue;
      this.groups.delete(id);
      endGroup(leader, 'SIGKILL');
    }
    for (const { id, origin } of markedProcesses()) {
      if (isTheirs(origin)) endProcess(id);
    }
  }

  private add(leader: ChildProcess, origin: Origin): void {
    const { pid: id } = leader;
    if (id === undefined) return;
    this.groups.set(id, { leader, origin });
    // Later, another program's group may get the same id.
    const check = setInterval(() => {
      if (this.groups.has(id) && isGroupThere(leader)) return;
      clearInterval(check);
      this.groups.delete(id);
    }, CHECK_MS);
    check.unref();
  }
}

/** Finds also those that have left their process group. Only Linux tells. */
function markedProcesses(): { id: number; origin: Origin }[] {
  if (process.platform !== 'linux') return [];
  return readdirSync('/proc').flatMap((name) => {
    const id = Number(name);
    if (!id || id === process.pid) return [];
    try {
      const variables = readFileSync(`/proc/${id}/environ`, 'utf8').split('\0');
      const mark = variables.find((one) => one.startsWith(`${MARK}=`));
      return mark ? [{ id, origin: JSON.parse(mark.slice(MARK.length + 1)) }] : [];
    } catch {
      // It has ended, or belongs to somebody else.
      return [];
    }
  });
}

function endProcess(id: number): void {
  try {
    process.kill(id, 'SIGKILL');
  } catch {
    // It has already ended.
  }
}
