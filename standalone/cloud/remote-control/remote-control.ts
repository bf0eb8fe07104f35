/*
 * Lets a device that holds a temporary link watch one session and send commands to the desktop
 * behind it. An account creates the link while that desktop is connected, and the link's token
 * then admits the device to the link routes and the follower socket. Commands go through
 * `commands` to the desktop's bridge socket. What backends report over the journal socket goes
 * into `logs` and from there to the followers. A link may start without a session, in which case
 * its first user message creates one. Call `addLinkRoutes` as well as mounting the returned routes
 * and sockets.
 */
import { randomUUID } from 'node:crypto';
import type { Context, Hono } from 'hono';
import type { CloudProject, CloudRequests, CloudSpace, StoredHistory } from '#api/cloud.ts';
import {
  type CloudRunEvent,
  type CommandAck,
  LINK_TOKEN_HEADER,
  type RemoteControlSession,
  type RemoteStep,
  type SentRemoteCommand,
} from '#api/remote-control.ts';
import { JOURNALS_PATH } from '#api/session-journals.ts';
import type { Records, Table } from '#disk/records.ts';
import { addRoutes, Refused, type Routes, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { REMOTE_PAGE_PATH } from '../access.ts';
import type { Account } from '../accounts.ts';
import type { DeletedTask } from '../histories.ts';
import type { Frame, PageSocket, SocketService } from '../sockets.ts';
import { Commands } from './commands.ts';
import { type Link, Links } from './links.ts';
import { SessionLogs } from './session-logs.ts';

interface Options {
  findAccount(frame: Frame): Account | null;
  /**
   * Where other programs on this computer reach the service, if not at the address of the request.
   */
  address: string | null;
}

/** Lets other devices follow and control users' desktops through temporary links. */
export function createRemoteControl(records: Records, { findAccount, address }: Options) {
  const spaces = records.table<CloudSpace>('spaces');
  const projects = records.table<CloudProject>('projects');
  const histories = records.table<StoredHistory & { owner: number }>('histories');
  const deletedTasks = records.table<DeletedTask>('deleted_tasks');
  /** The devices that currently have a link open. */
  const followers = new Map<PageSocket, string>();
  const logs = new SessionLogs({
    deletedBy,
    // A single event is pushed whole, whereas a batch of history only causes a notice, after which
    // devices fetch the events themselves. `links` is declared further down, so neither callback
    // may run during setup. The constructor only stores them.
    onEvent: (projectId, event) => tellFollowers(projectId, { type: 'canonical_event', ...event }),
    onHistory: (projectId) => tellFollowers(projectId, { type: 'canonical_event_available' }),
  });
  const commands = new Commands(records, (linkId, frame) => tellLink(linkId, frame));
  const links = new Links(records, (link) => {
    commands.forgetLink(link);
    const { project_id: projectId } = link;
    // Several links can lead to one session, so its log is dropped only with the last of them.
    // This needs the ending link to be gone from `links.all()` already, or it would find itself
    // and the log would stay.
    if (!links.all().some((one) => one.project_id === projectId)) logs.leave(projectId ?? '');
    // Sent before the sockets are closed, as it could no longer reach the devices afterwards.
    tellLink(link.id, { type: 'session_revoked' });
    for (const [socket, linkId] of followers)
      if (linkId === link.id) socket.close(1008, 'The link has ended');
  });

  function tellLink(linkId: string, frame: object): void {
    // One link can be open on several devices, and each gets the frame. If none is open, the frame
    // is dropped, so devices must catch up when they connect.
    for (const [socket, its] of followers) if (its === linkId) socket.send(frame);
  }

  function tellFollowers(projectId: string, frame: object): void {
    for (const link of links.all()) if (link.project_id === projectId) tellLink(link.id, frame);
  }

  function tellWhetherOnline({ owner, desktop }: Pick<Link, 'owner' | 'desktop'>): void {
    const status = commands.isOnline({ owner, desktop }) ? 'online' : 'offline';
    for (const link of links.all()) {
      // Desktops name themselves, so the same id may occur under two accounts. Owner and id must
      // both match.
      if (link.owner !== owner || link.desktop !== desktop) continue;
      tellLink(link.id, { type: 'bridge_status', status });
    }
  }

  function followSession({ owner, project_id }: Link): void {
    // A link without a session has nothing to follow until `send` gives it one.
    if (project_id) logs.follow(owner, project_id);
  }

  function describe(link: Link): RemoteControlSession {
    return {
      title: link.title,
      status: 'active',
      bridge_status: commands.isOnline(link) ? 'online' : 'offline',
      expires_at: expiryOf(link),
      project_id: link.project_id,
      current_project_id: link.project_id,
    };
  }

  /** The first message through a link without a session creates one. */
  function createSession(link: Link, name: string): CloudProject {
    const id = randomUUID();
    const now = new Date().toISOString();
    return projects.put(id, {
      id,
      user_id: link.owner,
      space_id: link.space_id,
      name: name.slice(0, 120),
      description: null,
      mode: 'single-agent',
      workdir_mode: null,
      status: 'active',
      created_at: now,
      updated_at: now,
      metadata: { createdFrom: 'remote_control' },
    });
  }

  /** Also ends the link if its session no longer exists. */
  function findLink(id: string, token: string): Link | null {
    const link = links.find(id, token);
    if (!link || hasSession(link)) return link;
    // An ended session is noticed here on the next use of the link, even if `workDeleted` was not
    // called for it.
    links.end(link);
    return null;
  }

  function hasSession({ space_id, project_id }: Link): boolean {
    // Before the first message there is no session to check, so the link depends on the space in
    // which one would be created.
    if (!project_id) return spaces.get(space_id) !== undefined;
    const project = projects.get(project_id);
    // Deleting a project only archives it.
    return project !== undefined && project.status !== 'archived';
  }

  // Collects what backends should forget, judged by the records as they are now. For example, if
  // session P is archived, has no history left and its tasks A and B were deleted, the result is P
  // alone, because tasks of archived sessions are not listed separately. A deleted task that is in
  // the owner's history again is left out too. The ids recur on each call, and `SessionLogs`
  // filters out those a backend was already told.
  function deletedBy(owner: number) {
    const history = histories.all();
    const sessions = new Set(history.map(({ project_id }) => project_id));
    const tasks = new Set(history.flatMap((one) => (one.owner === owner ? one.task_id : [])));
    const archived = projects
      .all()
      .flatMap(({ id, user_id, status }) => (user_id === owner && status === 'archived' ? id : []));
    const withSession = new Set(archived);
    return {
      // As long as some of its history is left, the user can still open it.
      project_ids: archived.filter((id) => !sessions.has(id)),
      run_ids: deletedTasks
        .all()
        .filter((one) => one.owner === owner && !withSession.has(one.project_id))
        .flatMap(({ task_id }) => (tasks.has(task_id) ? [] : task_id)),
    };
  }

  /** Returns null if the item doesn't belong to this account. */
  function findOwn<Item extends { user_id: number }>(
    table: Table<Item>,
    caller: Account,
    id: string | undefined,
  ): Item | null {
    const found = table.get(id ?? '');
    // A record of someone else gives the same result as a missing one, so the answer doesn't
    // reveal that it exists.
    return found?.user_id === caller.id ? found : null;
  }

  const ownRoutes: Routes<CloudRequests, Account> = {
    'POST /api/v1/remote-control/sessions': ({ caller, body, request }) => {
      const { project_id, desktop_instance_id: desktop = '' } = body;
      if (!findOwn(spaces, caller, body.space_id)) throw new Refused(404, say('Space not found'));
      if (project_id && !findOwn(projects, caller, project_id)) {
        throw new Refused(404, say('Project not found'));
      }
      // Checked before the link is created, so that a refused request leaves no link behind.
      if (!commands.isOnline({ owner: caller.id, desktop })) {
        throw new Refused(409, {
          code: 'BRIDGE_OFFLINE',
          message: say('The desktop is not connected'),
        });
      }
      const { link, token } = links.create(caller, body);
      // Starts collecting now, so that the history may already be there when the device opens the
      // link.
      followSession(link);
      const base = address ?? new URL(request.url).origin;
      return {
        session_id: link.id,
        // Browsers never send the part after "#", so the token doesn't get into any log.
        url: `${base}${REMOTE_PAGE_PATH}${link.id}#t=${token}`,
        expires_at: expiryOf(link),
      };
    },
  };

  // The caller here is the link itself, found by its id and token. Whoever holds the token can
  // therefore also extend or end it.
  const linkRoutes: Routes<CloudRequests, Link> = {
    'GET /api/v1/remote-control/sessions/{sessionId}': ({ caller }) => describe(caller),
    'POST /api/v1/remote-control/sessions/{sessionId}/extend': ({ caller, body }) => ({
      expires_at: expiryOf(links.extend(caller, Number(body.extend_seconds))),
    }),
    'DELETE /api/v1/remote-control/sessions/{sessionId}': ({ caller }) => {
      links.end(caller);
      return {};
    },
    'GET /api/v1/remote-control/sessions/{sessionId}/steps': async ({ caller, query }) => {
      // A missing or unreadable number becomes NaN and falls back to the default, as does 0:
      // `limit=0` gives 200.
      const since = Number(query.since) || 0;
      // The limit counts events, not steps. If only 3 of 200 events have a step, 3 items are
      // returned, but `next_since` is the cursor of the 200th event. A page can thus be empty
      // while `has_more` is true.
      const page = await logs.eventsAfter(projectOf(caller), since, Number(query.limit) || 200);
      return {
        items: page.items.flatMap(toStep),
        has_more: page.has_more,
        next_since: page.next_cursor,
      };
    },
    'GET /api/v1/remote-control/sessions/{sessionId}/snapshot': ({ caller, query }) =>
      logs.snapshot(projectOf(caller, query.project_id), Number(query.event_limit) || 1000),
    'GET /api/v1/remote-control/sessions/{sessionId}/events': ({ caller, query }) =>
      logs.eventsAfter(
        projectOf(caller, query.project_id),
        Number(query.after_cursor) || 0,
        Number(query.limit) || 1000,
      ),
    'POST /api/v1/remote-control/sessions/{sessionId}/commands': ({ caller, body }) => {
      const requestId = requiredText(body, 'client_request_id');
      // A repeated request gets the command it already sent. Looking first also keeps a repeated
      // first message from creating a second session, and nothing is awaited in between that could
      // let a duplicate through.
      const { command, status } = commands.findSent(caller, requestId) ?? send(caller, body);
      return { command_id: command.id, status };
    },
  };

  function send(link: Link, sent: SentRemoteCommand) {
    const { type, payload = {}, target_project_id: target } = sent;
    // Called only for its refusal. While the link has no session, any named target is refused.
    projectOf(link, target);
    // No task can begin with an empty message.
    const message = type === 'user_message' && requiredText(payload, 'content');
    // A run counts as known once one of its events has been logged, so a decision on a run that
    // the log hasn't seen is refused.
    if (type === 'interaction_decision' && !logs.hasRun(projectOf(link), payload.run_id)) {
      throw new Refused(403, say('This link leads to another session'));
    }
    if (link.project_id) return commands.send(link, sent);
    // `message` is false for all other types, so only a user message can begin a session.
    if (!message) throw new Refused(409, say('Nothing has begun yet'));
    const project = createSession(link, message);
    const begun = links.setProject(link, project.id);
    // Gives the new session a log, without which the snapshot requested next would have no events
    // and cursor 0. From here on `begun` is used, because it carries the project.
    followSession(begun);
    tellLink(link.id, { type: 'snapshot_required' });
    return commands.send(begun, sent, { project });
  }

  const bridge: SocketService = {
    path: '/api/v1/remote-control/bridge/subscribe',
    subscribe(frame, page) {
      const account = findAccount(frame);
      if (!account) return null;
      const desktop = { owner: account.id, desktop: String(frame.desktop_instance_id ?? '') };
      // Goes out before the registration, so it precedes any command sent to this desktop.
      page.send({ type: 'connected' });
      const leave = commands.register(desktop, page);
      // Must follow the registration, as the status is computed from the desktops registered at
      // that moment. The same holds for `leave` below.
      tellWhetherOnline(desktop);
      return {
        receive({ type, command_id, ...more }) {
          const id = String(command_id);
          // The account comes from the subscription, not from the frame, which only names the
          // command.
          if (type === 'command_delivered') commands.delivered(account.id, id);
          if (type === 'command_ack')
            commands.settle(account.id, id, more as unknown as CommandAck);
          // The account may have been deleted in the meantime.
          if (type === 'ping' && !findAccount(more)) page.send({ type: 'auth_expired' });
        },
        closed() {
          leave();
          tellWhetherOnline(desktop);
        },
      };
    },
  };

  const follower: SocketService = {
    path: '/api/v1/remote-control/sessions/{sessionId}/events/subscribe',
    subscribe(frame, page, { sessionId = '' }) {
      const link = findLink(sessionId, String(frame.link_token ?? ''));
      if (!link) return null;
      followers.set(page, link.id);
      // Registering the socket and reading the cursor happen without a pause, so no event is lost
      // between them. Later events have higher cursors, and a device can fetch what lies between
      // its own cursor and this one.
      page.send({ type: 'connected', current_cursor: logs.cursorOf(projectOf(link)) });
      page.send({
        type: 'bridge_status',
        status: commands.isOnline(link) ? 'online' : 'offline',
      });
      // Makes up for command frames sent while the device had no open socket.
      for (const command of commands.latestOf(link)) page.send(command);
      return { closed: () => void followers.delete(page) };
    },
  };

  const backend: SocketService = {
    path: JOURNALS_PATH,
    subscribe(frame, socket) {
      const account = findAccount(frame);
      return account && logs.connect(account.id, socket);
    },
  };

  function resume(): void {
    // Has to come first, because `follow` skips sessions that already have a log and would keep
    // the events from before.
    logs.forget();
    links.resume();
    for (const link of links.all()) followSession(link);
  }

  resume();
  return {
    routes: ownRoutes,
    /** Adds the requests that need a link instead of an account. */
    addLinkRoutes(app: Hono): void {
      const linkOf = ({ req }: Context) => {
        const link = findLink(req.param('sessionId') ?? '', req.header(LINK_TOKEN_HEADER) ?? '');
        // A wrong token, an unknown id and a deleted session all get this same answer.
        if (!link) throw new Refused(404, say('This link was revoked or has expired'));
        return link;
      };
      addRoutes<CloudRequests, Link>(app, linkOf, linkRoutes);
    },
    sockets: { 'remote-control': bridge, 'remote-session': follower, journals: backend },
    /**
     * Call this when sessions or tasks were deleted, so that devices stop showing them and backends
     * forget them.
     */
    workDeleted(): void {
      logs.workDeleted();
      // Ends these links at once instead of on their next use, so open devices don't keep showing
      // a deleted session.
      for (const link of links.all()) if (!hasSession(link)) links.end(link);
    },
    /** Call this when the records were replaced. */
    restart: resume,
    close(): void {
      links.close();
      commands.close();
    },
  };
}

function projectOf(link: Link, asked?: string): string {
  // For a link to session P, asking for P or for nothing gives P, and asking for Q is refused.
  if (asked && asked !== link.project_id)
    throw new Refused(403, say('This link leads to another session'));
  return link.project_id ?? '';
}

function expiryOf({ expiresAt }: Link): string {
  return new Date(expiresAt).toISOString();
}

function toStep(event: CloudRunEvent): RemoteStep[] {
  const { cloud_cursor, run_id, project_id, legacy_step: step, payload, created_at } = event;
  if (!step) return [];
  // The cursor doubles as the step's id, so a device can pass the last one it has as `since`.
  const about = { step_id: cloud_cursor, task_id: run_id, project_id };
  return [{ ...about, step, data: payload, timestamp: created_at }];
}
