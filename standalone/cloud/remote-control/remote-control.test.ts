/*
 * Tests links, commands and the event journal through the HTTP routes and sockets of the remote
 * control, with real records in a temporary folder and a faked clock. Desktops, phones and
 * backends are objects from page, which collect the frames sent to them. A test that needs a link
 * calls register before createLink, and then uses the link's token for its requests. The tests
 * share the records with the service, and write to them directly to archive or delete work.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Hono } from 'hono';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { LINK_TOKEN_HEADER } from '#api/remote-control.ts';
import type { RunEvent } from '#api/run-stream.ts';
import { Records } from '#disk/records.ts';
import { addRoutes, Refused } from '../../http/routes.ts';
import type { Account } from '../accounts.ts';
import { createRemoteControl } from './remote-control.ts';

const ACCOUNT = { id: 1 } as Account;
const SESSIONS = '/api/v1/remote-control/sessions';
const DAY_MS = 24 * 60 * 60_000;

let folder: string;
let records: Records;
let remoteControl: ReturnType<typeof createRemoteControl>;
let app: Hono;

beforeEach(async () => {
  // Date has to move together with the timeouts, because a link's expiry is checked against the
  // clock and also ends it by a timer. Time stands still until a test advances it, so exact times
  // can be compared.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  folder = await mkdtemp(join(tmpdir(), 'quelix-links-'));
  records = new Records(join(folder, 'records'));
  // User 1 owns the space and the sessions p1 and p2. The session bobs belongs to user 2.
  records.table('spaces').put('s', { id: 's', user_id: ACCOUNT.id });
  for (const id of ['p1', 'p2']) records.table('projects').put(id, { id, user_id: ACCOUNT.id });
  records.table('projects').put('bobs', { id: 'bobs', user_id: 2 });
  const options = { findAccount: () => ACCOUNT, address: 'http://127.0.0.1:1' };
  remoteControl = createRemoteControl(records, options);
  app = new Hono();
  // A refusal keeps its own status. Any other error becomes a 500 with its text, so it can't pass
  // for an expected refusal.
  app.onError((error) =>
    error instanceof Refused
      ? Response.json({ detail: error.detail }, { status: error.status })
      : Response.json({ detail: String(error) }, { status: 500 }),
  );
  addRoutes(app, () => ACCOUNT, remoteControl.routes);
  remoteControl.addLinkRoutes(app);
});
afterEach(async () => {
  vi.useRealTimers();
  remoteControl.close();
  records.close();
  await rm(folder, { recursive: true });
});

/** The messages that a socket's page received. */
function page() {
  // The caller gets these same arrays, so frames and close codes that arrive later show up in
  // them.
  const frames: { type: string }[] = [];
  const ends: number[] = [];
  const send = (frame: object) => void frames.push(frame as never);
  return { frames, ends, send, close: (code: number) => void ends.push(code) };
}

/**
 * Connects a page of the desktop. If two are connected, the later one gets the commands.
 */
function register(desktop = 'desk') {
  const socket = page();
  const bridge = remoteControl.sockets['remote-control'];
  const subscription = bridge.subscribe({ desktop_instance_id: desktop }, socket, {});
  return { ...socket, subscription };
}

async function ask(method: string, path: string, body?: object, token = '') {
  const answer = await app.request(`http://cloud${SESSIONS}${path}`, {
    method,
    body: body && JSON.stringify(body),
    headers: { 'Content-Type': 'application/json', [LINK_TOKEN_HEADER]: token },
  });
  // An answer without a body is read as an empty object.
  return { status: answer.status, body: JSON.parse((await answer.text()) || '{}') };
}

/**
 * Needs a registered page for desk, otherwise the service answers 409. Without a project_id, the
 * link has no session yet.
 */
async function createLink(project_id?: string) {
  const link = { desktop_instance_id: 'desk', space_id: 's', project_id, title: 'Alpha' };
  const { body } = await ask('POST', '', link);
  const token: string = body.url.split('#t=')[1];
  return { id: body.session_id as string, url: body.url as string, token };
}

/**
 * The random client_request_id makes each call a new command and not a repeat of an earlier one.
 * The last parameter is for fields beside the payload, such as target_project_id.
 */
function command(type: string, payload = {}, more = {}) {
  const client_request_id = `${Math.random()}`;
  return { type, payload, source_channel: 'remote_web', client_request_id, ...more };
}

/**
 * Doesn't tell the service, which notices at the link's next request or when workDeleted is
 * called.
 */
function archiveSession(): void {
  records.table('projects').put('p1', { id: 'p1', user_id: ACCOUNT.id, status: 'archived' });
}

test('a link needs a connected desktop and a session that belongs to its user', async () => {
  const wanted = { desktop_instance_id: 'desk', space_id: 's', title: 'Alpha' };
  const { status, body } = await ask('POST', '', wanted);
  // No page has registered for desk yet.
  expect([status, body.detail.code]).toEqual([409, 'BRIDGE_OFFLINE']);
  register();
  expect((await ask('POST', '', { ...wanted, space_id: 'x' })).status).toBe(404);
  expect((await ask('POST', '', { ...wanted, project_id: 'bobs' })).status).toBe(404);

  const { url, token, id } = await createLink('p1');
  expect(url).toBe(`http://127.0.0.1:1/remote-control/${id}#t=${token}`);
  // The records hold just the token's hash.
  expect(await readFile(join(folder, 'records'), 'utf8')).not.toContain(token);
});

test('a link gives access to its session and nothing else', async () => {
  const desktop = register();
  const [one, other] = [await createLink('p1'), await createLink('p2')];
  // Each request carries the token of the link to p1. Another link's id looks unknown (404),
  // another session or a command that links can't send is forbidden (403), and a blank message is
  // invalid (422).
  const refusals: [method: string, path: string, body: object | undefined, status: number][] = [
    ['GET', `/${other.id}`, undefined, 404],
    ['GET', `/${one.id}/snapshot?project_id=p2`, undefined, 403],
    ['GET', `/${one.id}/events?project_id=p2&after_cursor=0`, undefined, 403],
    ['POST', `/${one.id}/commands`, command('stop', {}, { target_project_id: 'p2' }), 403],
    ['POST', `/${one.id}/commands`, command('space_overlay_list', { space_id: 's' }), 403],
    ['POST', `/${one.id}/commands`, command('interaction_decision', { run_id: 'of-p2' }), 403],
    ['POST', `/${one.id}/commands`, command('user_message', { content: ' ' }), 422],
  ];
  for (const [method, path, body, status] of refusals) {
    // The path is compared too, so that a failure shows which request it was.
    expect([path, (await ask(method, path, body, one.token)).status]).toEqual([path, status]);
  }
  // The right id without a token isn't enough.
  expect((await ask('GET', `/${one.id}`)).status).toBe(404);

  // Fields that could affect more than the session aren't passed on.
  const payload = { content: 'Hi', attachments: ['/etc/passwd'], space: { id: 'x' } };
  await ask('POST', `/${one.id}/commands`, command('user_message', payload), one.token);
  // Of a message's payload, just the content is copied for the desktop.
  expect(desktop.frames.at(-1)).toMatchObject({
    type: 'remote_command',
    command: { target_project_id: 'p1', payload: { content: 'Hi' } },
  });
  expect(JSON.stringify(desktop.frames)).not.toMatch(/passwd|"x"/);
});

// However a link ends, the result must be the same, so one test covers each way.
test.each<[string, (link: { id: string; token: string }) => unknown]>([
  ['revoked', ({ id, token }) => ask('DELETE', `/${id}`, undefined, token)],
  ['expired', () => vi.advanceTimersByTime(DAY_MS)],
  [
    'left without its session',
    ({ id, token }) => {
      // The request itself has to discover that the session is gone, as nothing else reports it.
      archiveSession();
      return ask('GET', `/${id}`, undefined, token);
    },
  ],
  [
    'not used since its session was deleted',
    () => {
      // Here no request comes, so workDeleted alone has to end the link.
      archiveSession();
      remoteControl.workDeleted();
    },
  ],
])('a link that was %s stops working at once', async (_, end) => {
  register();
  const link = await createLink('p1');
  const phone = page();
  const follower = remoteControl.sockets['remote-session'];
  const subscribe = () =>
    follower.subscribe({ link_token: link.token }, phone, { sessionId: link.id });
  expect(subscribe()).not.toBeNull();
  // The desktop never confirms this message, so it stays open as sent. The next page to register
  // would get it again if it outlived the link.
  await ask('POST', `/${link.id}/commands`, command('user_message', { content: 'Hi' }), link.token);
  await end(link);

  expect(phone.frames.at(-1)).toEqual({ type: 'session_revoked' });
  // 1008 is the WebSocket close code for a policy violation.
  expect(phone.ends).toEqual([1008]);
  expect(subscribe()).toBeNull();
  for (const path of ['', '/snapshot', '/events', '/steps']) {
    expect((await ask('GET', `/${link.id}${path}`, undefined, link.token)).status).toBe(404);
  }
  // Commands that the desktop hasn't confirmed aren't delivered again.
  expect(register().frames.map(({ type }) => type)).toEqual(['connected']);
});

test('a command goes to another page if the first one is suspended', async () => {
  // The page that registered last is the first to get commands, so the suspended one comes second.
  const [awake, asleep] = [register(), register()];
  const link = await createLink('p1');
  await ask('POST', `/${link.id}/commands`, command('skip_task'), link.token);
  const commandsTo = ({ frames }: { frames: { type: string }[] }) =>
    frames.filter(({ type }) => type === 'remote_command').length;
  expect([awake, asleep].map(commandsTo)).toEqual([0, 1]);
  // After 5 seconds the command is still sent and not confirmed, so it goes to the desktop's other
  // pages, but not again to the first.
  vi.advanceTimersByTime(5000);
  expect([awake, asleep].map(commandsTo)).toEqual([1, 1]);
});

test('a phone that was locked learns what became of its message', async () => {
  const { subscription } = register();
  const { id, token } = await createLink('p1');
  const message = command('user_message', { content: 'Hi' });
  const { command_id } = (await ask('POST', `/${id}/commands`, message, token)).body;
  const failure = { status: 'failed', error: 'Too late' };
  // The desktop reports the failure while no phone is connected. Without an error code, the
  // outcome is recorded as failed.
  subscription?.receive?.({ type: 'command_ack', command_id, ...failure });
  const phone = page();
  const follower = remoteControl.sockets['remote-session'];
  // Subscribing replays the latest commands of the link with their status.
  follower.subscribe({ link_token: token }, phone, { sessionId: id });
  expect(phone.frames).toContainEqual({ type: 'command_status', command_id, ...failure });
});

test('an extended link stays valid, even after a restart of the service', async () => {
  register();
  const [link, other] = [await createLink('p1'), await createLink('p2')];
  // A billion seconds is over 30 years, so the limit of 7 days from now applies.
  const long = await ask('POST', `/${other.id}/extend`, { extend_seconds: 1e9 }, other.token);
  expect(Date.parse(long.body.expires_at)).toBe(Date.now() + 7 * DAY_MS);
  // The extension is added to the current expiry and not to the present time: one day left plus
  // 86,400 seconds makes two days.
  const byADay = await ask('POST', `/${link.id}/extend`, { extend_seconds: 86_400 }, link.token);
  expect(Date.parse(byADay.body.expires_at)).toBe(Date.now() + 2 * DAY_MS);
  remoteControl.restart();
  // This is when the link would have ended without its extension, so a timer left from before
  // would show here.
  vi.advanceTimersByTime(DAY_MS);
  expect((await ask('GET', `/${link.id}`, undefined, link.token)).status).toBe(200);
  // The second day brings the clock exactly to the expiry, when the link is no longer valid.
  vi.advanceTimersByTime(DAY_MS);
  expect((await ask('GET', `/${link.id}`, undefined, link.token)).status).toBe(404);
});

test('a backend that reconnects reports everything again, but each event counts once', async () => {
  register();
  const link = await createLink('p1');
  const event = (sequence: number) =>
    ({ project_id: 'p1', run_id: 'r', event_type: 'x', payload: {}, sequence }) as RunEvent;
  const history = (...events: RunEvent[]) => ({
    ...{ type: 'history', project_id: 'p1', runs: [], events },
    ...{ is_cut: false, is_last: true },
  });
  // The second connection repeats events 1 to 3, which are already known, and adds 4 in its
  // history and 5 live.
  for (const [told, next] of [
    [history(event(1), event(2)), event(3)],
    [history(event(1), event(2), event(3), event(4)), event(5)],
  ] as const) {
    const backend = page();
    const subscription = remoteControl.sockets.journals.subscribe({}, backend, {});
    // The service asks for p1 because there is a link to it.
    expect(backend.frames).toEqual([{ type: 'follow', project_id: 'p1' }]);
    subscription?.receive?.(told);
    subscription?.receive?.({ type: 'event', event: next });
    // The same event under p2, which has no link, must not turn up in the snapshot of p1.
    subscription?.receive?.({ type: 'event', event: { ...next, project_id: 'p2' } });
    // 1006 stands for a connection that broke off without a closing handshake.
    subscription?.closed?.(1006);
  }
  // Five events are known, so a limit of four leaves out the oldest and marks the list as
  // truncated.
  const { body } = await ask('GET', `/${link.id}/snapshot?event_limit=4`, undefined, link.token);
  expect(body.recent_events.map((one: RunEvent) => one.sequence)).toEqual([2, 3, 4, 5]);
  expect(body.events_truncated).toBe(true);
  // This is the cursor of event 3. Reading on from it gives event 4, and event 5 remains for
  // has_more.
  const after = body.recent_events[1].cloud_cursor;
  const rest = await ask(
    'GET',
    `/${link.id}/events?after_cursor=${after}&limit=1`,
    undefined,
    link.token,
  );
  expect(rest.body).toMatchObject({ items: [{ sequence: 4 }], has_more: true });
});

test('backends learn once what was deleted, even if they were away', () => {
  const subscribe = () => {
    const backend = page();
    remoteControl.sockets.journals.subscribe({}, backend, {});
    return backend;
  };
  const histories = records.table('histories');
  // As long as this record exists, the deletion of p1 counts as unfinished and isn't reported.
  histories.put(1, { id: 1, project_id: 'p1' });
  const here = subscribe();
  archiveSession();
  remoteControl.workDeleted();
  // Its history couldn't be deleted, so the user still sees it.
  expect(here.frames).toEqual([]);

  histories.remove(1);
  remoteControl.workDeleted();
  const session = { type: 'forget', user_id: 1, project_ids: ['p1'], run_ids: [] };
  expect(here.frames).toEqual([session]);
  // Both tasks are in p2, but only t1 has user 1 as its owner, so t2 must not appear among that
  // user's run_ids.
  for (const [task_id, owner] of [
    ['t1', 1],
    ['t2', 2],
  ] as const) {
    records.table('deleted_tasks').put(task_id, { owner, project_id: 'p2', task_id });
  }
  remoteControl.workDeleted();
  // The second frame contains just the news: p1 isn't repeated to a backend that was already told.
  expect(here.frames).toEqual([session, { ...session, project_ids: [], run_ids: ['t1'] }]);
  // A backend that connects later gets everything at once, in a single frame.
  expect(subscribe().frames).toEqual([{ ...session, run_ids: ['t1'] }]);
});
