import type { ChildProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import type { ChatRunRequest } from '#api/backend.ts';
import type { AccountId } from '#api/user.ts';
import { accountOf } from './account.ts';
import { endGroup, isGroupThere, sendSignal } from './process-group.ts';

/** Every program that an agent starts has this environment variable, and so do those it starts. */
const MARK = 'QUELIX_STARTED_FOR';
const CHECK_MS = 5000;
/** So long a program may clean up before it is ended by force. Git, for example, removes its locks. */
export const CLEANING_MS = 2000;
const FIRST_LOOK_MS = 10;

interface Origin {
  /** The user's folder, because other backends may be running. */
  home: string;
  account: AccountId;
  session: string;
  run: string;
  /** Another one in the same folder was killed, and all of its programs may end. */
  backend: string;
  /**
   * When the run's agents began, by this backend's `performance.now`, which nobody can set back. A run can be
   * resumed while its earlier programs are still ending.
   */
  since: number;
}

type Whose = Partial<Pick<Origin, 'account' | 'session' | 'run'>>;

interface Group {
  leader: ChildProcess;
  origin: Origin;
  cleanUp(): Promise<void>;
}

/** The programs that the agents of one run start. */
export interface ProgramsOfRun {
  /** They need these environment variables. */
  variables: Record<string, string>;
  /**
   * Call this with each one. It must lead its own process group. `cleanUp` removes what it leaves behind when
   * it is ended by force.
   */
  add(leader: ChildProcess, cleanUp?: () => Promise<void>): void;
  /** Ends one of them, with everything in its group. */
  end(leader: ChildProcess): void;
  /** Resolves when all of them are gone that were told to end. Until then, they may still write files. */
  ended(): Promise<void>;
  /** Whether programs run that the session's agents have started, such as a server. */
  areRunning(): boolean;
}

/**
 * The programs that agents have started. Some go on in the background, such as a server, and end with
 * their session at the latest.
 */
export class Programs {
  /** By the id of their process group. */
  private readonly groups = new Map<number, Group>();
  private readonly endings = new Map<Promise<void>, (origin: Origin) => boolean>();
  /** The ids of those that are cleaning up. Asked once more, some would end at once. */
  private readonly asked = new Set<number>();
  private isClosing = false;
  private readonly id = randomUUID();

  /** Resolves when everything has ended that the last backend left running, because it was killed. */
  readonly leftOverEnded: Promise<void>;

  constructor(private readonly home: string) {
    this.leftOverEnded = this.end();
  }

  /** Environment variables for programs that several sessions use. They end with the backend. */
  get sharedVariables(): Record<string, string> {
    const { home, id: backend } = this;
    return { [MARK]: JSON.stringify({ home, backend, since: performance.now() }) };
  }

  of(request: ChatRunRequest): ProgramsOfRun {
    const { project_id: session, run_id: run } = request;
    const { home, id: backend } = this;
    const since = performance.now();
    const origin = { home, account: accountOf(request), session, run, backend, since };
    return {
      variables: { [MARK]: JSON.stringify(origin) },
      add: (leader, cleanUp = async () => {}) => this.add({ leader, origin, cleanUp }),
      end: (leader) => {
        const own = [...this.groups.values()].filter((group) => group.leader === leader);
        const ending = this.endThose(own, () => []);
        void this.track(ending, (one) => one === origin);
      },
      ended: () => this.ended(origin),
      areRunning: () => {
        const isTheirs = this.finder({ account: origin.account, session });
        const groups = [...this.groups.values()];
        return groups.some((group) => isTheirs(group.origin) && isGroupThere(group.leader));
      },
    };
  }

  /**
   * Ends the programs of an account, a session or a run; without any of them, all programs. Resolves when they
   * are gone. Never rejects.
   */
  end(whose: Whose = {}): Promise<void> {
    const isTheirs = this.finder(whose);
    const groups = [...this.groups.values()].filter(({ origin }) => isTheirs(origin));
    const ending = this.endThose(groups, () => markedProcesses(isTheirs));
    return this.track(ending, isTheirs);
  }

  /**
   * Ends all programs when the backend ends. What they were doing counts as interrupted, so nobody learns any
   * more how it ended.
   */
  close(): Promise<void> {
    this.isClosing = true;
    return this.end();
  }

  /** Call this when there is no time left. */
  endByForce(): void {
    const isTheirs = this.finder({});
    for (const { leader } of this.groups.values()) endGroup(leader, 'SIGKILL');
    for (const { id } of markedProcesses(isTheirs)) sendSignal(id, 'SIGKILL');
  }

  private finder(whose: Whose): (origin: Origin) => boolean {
    const now = performance.now();
    const wanted = Object.entries({ ...whose, home: this.home });
    return (origin) =>
      (origin.backend !== this.id || origin.since <= now) &&
      wanted.every(([key, value]) => origin[key as keyof Origin] === value);
  }

  private async track(ending: Promise<void>, isTheirs: (origin: Origin) => boolean): Promise<void> {
    this.endings.set(ending, isTheirs);
    await ending;
    this.endings.delete(ending);
  }

  private async ended(origin: Origin): Promise<void> {
    const own = [...this.endings].filter(([, isTheirs]) => isTheirs(origin));
    await Promise.all(own.map(([ending]) => ending));
    if (this.isClosing) await new Promise(() => {});
  }

  /** `findMarked` also finds those that have left their group. */
  private async endThose(groups: Group[], findMarked: () => MarkedProcess[]): Promise<void> {
    let left = groups.filter(({ leader }) => isGroupThere(leader));
    if (process.platform === 'win32') {
      for (const { leader } of left) endGroup(leader, 'SIGKILL');
    } else {
      await this.endGently(() => {
        left = left.filter(({ leader }) => isGroupThere(leader));
        const ids = left.map(({ leader }) => leader.pid ?? 0);
        const others = findMarked().filter(({ group }) => !ids.includes(group));
        return [...ids.map((id) => -id), ...others.map(({ id }) => id)];
      });
    }
    for (const group of groups) this.forget(group);
    await Promise.all(left.map(({ cleanUp }) => cleanUp()));
  }

  /** `findLeft` returns the ids of those that are still running. */
  private async endGently(findLeft: () => number[]): Promise<void> {
    const asked = findLeft().filter((id) => !this.asked.has(id));
    for (const id of asked) {
      this.asked.add(id);
      sendSignal(id, 'SIGTERM');
    }
    const deadline = performance.now() + CLEANING_MS;
    let pause = FIRST_LOOK_MS;
    let left = findLeft();
    while (left.length > 0 && performance.now() < deadline) {
      await sleep(Math.min(pause, deadline - performance.now()));
      pause *= 2;
      left = findLeft();
    }
    for (const id of left) sendSignal(id, 'SIGKILL');
    for (const id of asked) this.asked.delete(id);
  }

  private add(group: Group): void {
    const { leader } = group;
    const { pid: id } = leader;
    if (id === undefined) return;
    this.groups.set(id, group);
    // Later, another program's group may get the same id.
    const check = setInterval(() => {
      if (this.groups.get(id) === group && isGroupThere(leader)) return;
      clearInterval(check);
      this.forget(group);
    }, CHECK_MS);
    check.unref();
  }

  private forget(group: Group): void {
    const { pid = 0 } = group.leader;
    if (this.groups.get(pid) === group) this.groups.delete(pid);
  }
}

interface MarkedProcess {
  id: number;
  group: number;
}

/** Finds also those that have left their process group. Only Linux tells. */
function markedProcesses(isTheirs: (origin: Origin) => boolean): MarkedProcess[] {
  if (process.platform !== 'linux') return [];
  return readdirSync('/proc').flatMap((name) => {
    const id = Number(name);
    if (!id || id === process.pid) return [];
    try {
      const variables = readFileSync(`/proc/${id}/environ`, 'utf8').split('\0');
      const mark = variables.find((one) => one.startsWith(`${MARK}=`));
      if (!mark || !isTheirs(JSON.parse(mark.slice(MARK.length + 1)))) return [];
      // The program's name, in brackets, may contain spaces.
      const [, , group] =
        readFileSync(`/proc/${id}/stat`, 'utf8').split(') ').at(-1)?.split(' ') ?? [];
      return [{ id, group: Number(group) }];
    } catch {
      // It has ended, or belongs to somebody else.
      return [];
    }
  });
}
