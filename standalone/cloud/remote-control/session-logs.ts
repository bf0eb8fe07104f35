import type { RunRecord } from '#api/backend.ts';
import type { CloudRunEvent, RemoteSnapshot } from '#api/remote-control.ts';
import type { RunEvent } from '#api/run-stream.ts';
import type { DeletedWork, JournalFrame, JournalRequest } from '#api/session-journals.ts';
import type { PageSocket, Subscription } from '../sockets.ts';

const MOST_EVENTS = 10_000;
/** In characters of JSON. */
const MOST_CHARACTERS = 32 * 1024 * 1024;
/** How long a device that opens a link waits for the history from a slow backend. */
const HISTORY_LIMIT_MS = 2000;

interface SessionLog {
  owner: number;
  projectId: string;
  /** Oldest first, with consecutive cursors. */
  events: { event: CloudRunEvent; length: number }[];
  length: number;
  cursor: number;
  isCut: boolean;
  runs: Map<string, RunRecord>;
  lastSequence: Map<string, number>;
  /** Resolves when the earlier events are known. */
  history: Promise<void>;
  endHistory(): void;
}

interface Backend {
  owner: number;
  /** The ids of the deleted sessions and tasks that it knows of. */
  told: Set<string>;
}

interface Surroundings {
  deletedBy(owner: number): Omit<DeletedWork, 'user_id'>;
  /** A single event was added. */
  onEvent(projectId: string, event: CloudRunEvent): void;
  /** Many events were added at once. */
  onHistory(projectId: string): void;
}

/**
 * What happens in sessions that are followed through a link, as their owners' agent backends report
 * it. Kept only in memory, because the backends have it on disk.
 */
export class SessionLogs {
  private readonly logs = new Map<string, SessionLog>();
  private readonly backends = new Map<PageSocket, Backend>();

  constructor(private readonly surroundings: Surroundings) {}

  /** Call this when one of the user's backends has connected. */
  connect(owner: number, socket: PageSocket): Subscription {
    const backend = { owner, told: new Set<string>() };
    this.backends.set(socket, backend);
    // It may have been away when they were deleted.
    this.tellDeleted(socket, backend);
    for (const log of this.logs.values()) {
      if (log.owner === owner) request(socket, { type: 'follow', project_id: log.projectId });
    }
    return {
      receive: (frame) => this.take(owner, frame as JournalFrame),
      closed: () => void this.backends.delete(socket),
    };
  }

  /** Makes the backends delete what they keep of deleted sessions and tasks. */
  workDeleted(): void {
    for (const [socket, backend] of this.backends) this.tellDeleted(socket, backend);
  }

  follow(owner: number, projectId: string): void {
    if (this.logs.has(projectId)) return;
    let endHistory = () => {};
    const history = new Promise<void>((resolve) => {
      endHistory = resolve;
    });
    setTimeout(endHistory, HISTORY_LIMIT_MS).unref();
    this.logs.set(projectId, {
      owner,
      projectId,
      history,
      endHistory,
      events: [],
      length: 0,
      // Higher than before a restart, so that pages that were open then notice that they missed
      // something.
      cursor: Date.now(),
      isCut: false,
      runs: new Map(),
      lastSequence: new Map(),
    });
    const own = this.backendsOf(owner);
    if (own.length === 0) endHistory();
    for (const backend of own) request(backend, { type: 'follow', project_id: projectId });
  }

  leave(projectId: string): void {
    const log = this.logs.get(projectId);
    if (!log) return;
    this.logs.delete(projectId);
    for (const backend of this.backendsOf(log.owner)) {
      request(backend, { type: 'leave', project_id: projectId });
    }
  }

  forget(): void {
    for (const projectId of [...this.logs.keys()]) this.leave(projectId);
  }

  hasRun(projectId: string, runId: unknown): boolean {
    return this.logs.get(projectId)?.lastSequence.has(String(runId)) ?? false;
  }

  cursorOf(projectId: string): number {
    return this.logs.get(projectId)?.cursor ?? 0;
  }

  async eventsAfter(projectId: string, cursor: number, limit: number) {
    const log = this.logs.get(projectId);
    await log?.history;
    const events = log?.events ?? [];
    const unread = events.filter(({ event }) => event.cloud_cursor > cursor);
    const items = unread.slice(0, limit).map(({ event }) => event);
    return {
      items,
      next_cursor: items.at(-1)?.cloud_cursor ?? cursor,
      current_cursor: log?.cursor ?? 0,
      has_more: unread.length > items.length,
    };
  }

  async snapshot(projectId: string, limit: number): Promise<RemoteSnapshot> {
    const log = this.logs.get(projectId);
    await log?.history;
    const recent = log?.events.slice(-limit) ?? [];
    return {
      project_id: projectId,
      current_cursor: log?.cursor ?? 0,
      runs: [...(log?.runs.values() ?? [])].map(describeRun),
      recent_events: recent.map(({ event }) => event),
      events_truncated: log !== undefined && (log.isCut || recent.length < log.events.length),
    };
  }

  private take(owner: number, frame: JournalFrame): void {
    const log = this.logs.get(frame.type === 'event' ? frame.event.project_id : frame.project_id);
    if (log?.owner !== owner) return;
    if (frame.type === 'event') {
      const event = add(log, frame.event);
      if (event) this.surroundings.onEvent(log.projectId, event);
      return;
    }
    for (const run of frame.runs) log.runs.set(run.run_id, run);
    log.isCut ||= frame.is_cut;
    for (const event of frame.events) add(log, event);
    if (!frame.is_last) return;
    log.endHistory();
    this.surroundings.onHistory(log.projectId);
  }

  private tellDeleted(socket: PageSocket, { owner, told }: Backend): void {
    const deleted = this.surroundings.deletedBy(owner);
    const project_ids = deleted.project_ids.filter((id) => !told.has(id));
    const run_ids = deleted.run_ids.filter((id) => !told.has(id));
    for (const id of [...project_ids, ...run_ids]) told.add(id);
    if (project_ids.length + run_ids.length === 0) return;
    request(socket, { type: 'forget', user_id: owner, project_ids, run_ids });
  }

  private backendsOf(owner: number): PageSocket[] {
    return [...this.backends].flatMap(([socket, its]) => (its.owner === owner ? socket : []));
  }
}

/** Returns null if the event is already known. A backend that reconnects sends everything again. */
function add(log: SessionLog, event: RunEvent): CloudRunEvent | null {
  const { run_id, sequence } = event;
  if (sequence <= (log.lastSequence.get(run_id) ?? 0)) return null;
  log.lastSequence.set(run_id, sequence);
  log.cursor += 1;
  const added = { ...event, cloud_cursor: log.cursor };
  const { length } = JSON.stringify(event);
  log.events.push({ event: added, length });
  log.length += length;
  if (log.events.length > MOST_EVENTS || log.length > MOST_CHARACTERS) shorten(log);
  return added;
}

/** Removes a tenth at once, so that this isn't necessary for every further event. */
function shorten(log: SessionLog): void {
  const dropped = log.events.splice(0, Math.ceil(log.events.length / 10));
  for (const { length } of dropped) log.length -= length;
  log.isCut = true;
}

function describeRun(run: RunRecord): RemoteSnapshot['runs'][number] {
  const { run_id, status, version, updated_at, origin } = run;
  return {
    run_id,
    status,
    origin,
    run_version: version,
    expected_next_run_sequence: version + 1,
    updated_at: new Date(updated_at * 1000).toISOString(),
  };
}

function request(backend: PageSocket, frame: JournalRequest): void {
  backend.send(frame);
}
