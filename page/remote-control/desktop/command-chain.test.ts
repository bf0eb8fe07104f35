/*
 * Sends random commands through a cloud, a backend and desktop windows in one process, with random
 * mishaps in between, and checks that none is executed twice and that its sender learns a fitting
 * final status. Chain holds the cloud and backend routes with their records on disk, and stands in
 * for the network, the browser's locks and the agents. Each DesktopWindow runs a bridge, a handler
 * and an outbox on top of it. A command goes from send() over the cloud's socket to the windows
 * and on to execute(), and its status comes back through learn(). The clock is faked, so
 * settleAll() can let minutes pass at once.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import fc from 'fast-check';
import { Hono } from 'hono';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { FollowUpRequest } from '#api/backend.ts';
import {
  LINK_TOKEN_HEADER,
  type RemoteCommand,
  type RemoteCommandStatus,
} from '#api/remote-control.ts';
import { Records } from '#disk/records.ts';
import type { openLiveSocket } from '#page/foundation/requests/live-socket.ts';
import { RequestError } from '#page/foundation/requests/service-response.ts';
import { KNOWN_INPUTS } from '#page/testing/known-inputs.ts';
import { memoryStorage } from '#page/testing/memory-storage.ts';
import { settle } from '#page/testing/services.ts';
import { CommandInbox as StoredInbox } from '../../../standalone/agent-backend/remote-control/command-inbox.ts';
import { remoteControlRoutes } from '../../../standalone/agent-backend/remote-control/routes.ts';
import type { Account } from '../../../standalone/cloud/accounts.ts';
import { createRemoteControl } from '../../../standalone/cloud/remote-control/remote-control.ts';
import type { Subscription } from '../../../standalone/cloud/sockets.ts';
import { addRoutes, Refused } from '../../../standalone/http/routes.ts';
import { startBridge } from './bridge.ts';
import { CommandHandler } from './command-handler.ts';
import type { CommandInbox } from './command-inbox.ts';
import { ResultOutbox } from './result-outbox.ts';

const ACCOUNT = { id: 1 } as Account;
const LINKS = '/api/v1/remote-control/sessions';
const FINAL: RemoteCommandStatus[] = [
  'completed',
  'failed',
  'rejected',
  'expired',
  'outcome_unknown',
];

/**
 * Holds one subfolder for each run of the property, and is deleted as a whole after the test.
 */
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quelix-chain-'));
  vi.stubGlobal('window', new EventTarget());
  for (const method of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  // setImmediate is left real, because frames are delivered with it and the test pauses with it
  // while the fake clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'Date'] });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true });
});

/** Cloud, backend and the windows of one desktop, between which anything may get lost. */
class Chain {
  /**
   * Keeps repeats, so an id that occurs twice here reveals a command that was executed twice.
   */
  readonly acts: string[] = [];
  /**
   * The latest status that the sender has been told for each command id.
   */
  readonly statuses = new Map<string, RemoteCommandStatus>();
  private readonly cloudRecords: Records;
  private readonly backendRecords: Records;
  private readonly app = new Hono();
  private readonly backend = new Hono();
  private readonly remoteControl;
  /**
   * For each lock name, a promise that resolves when the latest turn is over or its window is
   * gone.
   */
  private readonly locks = new Map<string, Promise<void>>();
  private readonly messages = new Map<string, FollowUpRequest>();
  private windows: DesktopWindow[] = [];
  private link = { id: '', token: '' };
  /** How many of the next answers of the backend get lost, and whether the requests do too. */
  losses: ('request' | 'answer')[] = [];
  isDoubled = false;
  /** Whether the agents take their time. */
  isSlow = false;

  constructor(place: string) {
    this.cloudRecords = new Records(join(place, 'cloud'));
    this.backendRecords = new Records(join(place, 'backend'));
    // openLink() names this Space and the project below, both owned by ACCOUNT, so they have to
    // exist before it is called.
    this.cloudRecords.table('spaces').put('s', { id: 's', user_id: ACCOUNT.id });
    this.cloudRecords.table('projects').put('p', { id: 'p', user_id: ACCOUNT.id });
    const options = { findAccount: () => ACCOUNT, address: null };
    this.remoteControl = createRemoteControl(this.cloudRecords, options);
    addRoutes(this.app, () => ACCOUNT, this.remoteControl.routes);
    this.remoteControl.addLinkRoutes(this.app);
    const routes = remoteControlRoutes(new StoredInbox(this.backendRecords));
    addRoutes(this.backend, () => null, routes);
    // Passes on the status of a refusal and turns any other error into 500, so that ask() can tell
    // the handler which it was.
    this.backend.onError((error) =>
      Response.json({}, { status: error instanceof Refused ? error.status : 500 }),
    );
  }

  async openLink(): Promise<void> {
    const body = { desktop_instance_id: '', space_id: 's', project_id: 'p', title: 'Desk' };
    const answer = await this.app.request(`http://cloud${LINKS}`, post(body));
    const { session_id: id, url } = await answer.json();
    // The token stands only in the fragment of the link's address, after '#t='.
    this.link = { id, token: url.split('#t=')[1] };
    // The sender's own subscription, through which the status of each command reaches learn().
    this.remoteControl.sockets['remote-session'].subscribe(
      { link_token: this.link.token },
      { send: (frame) => this.learn(frame as never), close() {} },
      { sessionId: id },
    );
  }

  /** From the other device, which tries again when it gets no answer. */
  async send(number: number, type: RemoteCommand['type'], tries: number): Promise<void> {
    for (let count = 0; count < tries; count += 1) {
      const payload = { content: `Message ${number}` };
      // Each try repeats the same client_request_id, such as 'r3' for command 3, and the test
      // expects a single status for all of them.
      const body = { type, payload, source_channel: 'remote_web', client_request_id: `r${number}` };
      const headers = { [LINK_TOKEN_HEADER]: this.link.token };
      await this.app.request(`http://cloud${LINKS}/${this.link.id}/commands`, post(body, headers));
    }
  }

  openWindow(): void {
    this.windows.push(new DesktopWindow(this));
  }
  closeWindow(): void {
    this.windows.shift()?.die();
  }
  cutSockets(): void {
    for (const window of this.windows) window.cutSocket();
  }

  /**
   * Ends the losses and the slowness, then gives one new window fifteen minutes to finish what is
   * left. Frames that come twice may go on doing so. The records close last, because the window
   * and the cloud work with them until then.
   */
  async settleAll(): Promise<void> {
    while (this.windows.length > 0) this.closeWindow();
    this.losses = [];
    this.isSlow = false;
    this.openWindow();
    for (let minutes = 0; minutes < 15; minutes += 1) await this.pass(60);
    this.closeWindow();
    this.remoteControl.close();
    this.cloudRecords.close();
    this.backendRecords.close();
  }

  /**
   * Moves the clock in at most ten steps and lets pending work finish before each, so that timers
   * set on the way can still fire. The steps are whole seconds, which may overshoot: 60 takes ten
   * steps of 6, but 15 takes eight steps of 2, or 16 seconds.
   */
  async pass(seconds: number): Promise<void> {
    for (let count = 0; count < seconds; count += Math.ceil(seconds / 10)) {
      await settle();
      vi.advanceTimersByTime(Math.ceil(seconds / 10) * 1000);
    }
    await settle();
  }

  subscribe(window: DesktopWindow, receive: (frame: object) => void): Subscription | null {
    const page = {
      send: (frame: object) => {
        for (const _ of this.isDoubled ? [1, 2] : [1]) {
          // Whether the window is alive is asked on delivery, not on sending, so a frame under way
          // to a closing window gets lost.
          setImmediate(() => window.isAlive && receive(frame));
        }
      },
      close() {},
    };
    return this.remoteControl.sockets['remote-control'].subscribe({}, page, {});
  }

  async ask(method: string, path: string, body?: object): Promise<never> {
    // Each request uses up one loss, the oldest first. A lost request never reaches the backend,
    // while a lost answer leaves its effect there; the window sees the same TypeError in both
    // cases and can't tell them apart.
    const loss = this.losses.shift();
    if (loss === 'request') throw new TypeError('Failed to fetch');
    const init = method === 'GET' ? undefined : post(body ?? {});
    const answer = await this.backend.request(
      `http://backend/remote-control/commands${path}`,
      init,
    );
    if (loss === 'answer') throw new TypeError('Failed to fetch');
    const { status } = answer;
    if (!answer.ok) throw new RequestError('Refused', { status, response: null });
    // A 204 has no body, and json() would throw on it.
    return (status === 204 ? {} : await answer.json()) as never;
  }

  async execute({ id, type }: RemoteCommand): Promise<undefined> {
    // Noted before the slow part, so the act counts even if the window closes during the five
    // seconds and never reports it.
    this.acts.push(id);
    if (type === 'user_message') {
      this.messages.set(id, { request_id: id, status: 'pending' } as FollowUpRequest);
    }
    if (this.isSlow) await new Promise((resolve) => setTimeout(resolve, 5000));
  }

  async findMessage(id: string): Promise<FollowUpRequest> {
    const found = this.messages.get(id);
    // An unknown message is answered with 404, unlike a lost request, which has no status at all.
    if (!found) throw new RequestError('Not found', { status: 404, response: null });
    return found;
  }

  /** Like the browser's locks, which a page releases when it closes. */
  async inTurn<Value>(
    window: DesktopWindow,
    name: string,
    act: () => Promise<Value>,
  ): Promise<Value> {
    const before = this.locks.get(name);
    const acting = (before ?? Promise.resolve()).then(act);
    // The next turn waits for the end of this one or for the death of its window, whichever is
    // first. Without the race, a window that closes in the middle of its turn would block the lock
    // for good, since its act never settles.
    this.locks.set(
      name,
      Promise.race([acting, window.death]).then(() => {}),
    );
    return acting;
  }

  private learn(frame: { type: string; command_id: string; status: RemoteCommandStatus }): void {
    if (frame.type === 'command_status') this.statuses.set(frame.command_id, frame.status);
  }
}

/**
 * One page of the desktop. All windows share the chain's backend, locks and localStorage, but each
 * has its own socket and outbox.
 */
class DesktopWindow {
  isAlive = true;
  readonly death: Promise<void>;
  private end = () => {};
  private readonly stop: () => void;
  cutSocket = () => {};

  constructor(private readonly chain: Chain) {
    this.death = new Promise((resolve) => {
      this.end = resolve;
    });
    const ask = this.whileAlive(chain.ask.bind(chain));
    const inbox: CommandInbox = {
      receive: (command) => ask('POST', '/inbox', command),
      admit: ({ id }, admission) => ask('POST', `/${id}/admission`, admission),
      report: ({ id }, result) => ask('POST', `/${id}/result`, result),
      pending: async () => {
        // The backend wraps each waiting command in an item, of which the bridge needs only the
        // payload.
        const { items } = (await ask('GET', '/inbox/pending')) as { items: { payload: never }[] };
        return items.map(({ payload }) => payload);
      },
    };
    const outbox = new ResultOutbox(inbox);
    const commands = new CommandHandler({
      inbox,
      outbox,
      execute: this.whileAlive(chain.execute.bind(chain)),
      findMessage: this.whileAlive(chain.findMessage.bind(chain)),
      // Wrapped as well, so that a window that dies while waiting for the lock does nothing when
      // its turn comes.
      inTurn: (name, act) => chain.inTurn(this, name, this.whileAlive(act)),
    });
    const restoreMessages = async () => {};
    const openSocket = this.openSocket.bind(this);
    this.stop = startBridge({ token: 't', commands, inbox, outbox, restoreMessages, openSocket });
  }

  die(): void {
    // Comes first, because cutSocket() schedules a reconnection that has to find the window dead.
    // The end releases the locks to the other windows.
    this.isAlive = false;
    this.cutSocket();
    this.stop();
    this.end();
  }

  /** What a page has begun ends with it: nothing comes back, and nothing goes out any more. */
  private whileAlive<Given extends unknown[], Value>(act: (...given: Given) => Promise<Value>) {
    // Never settles, so whoever awaits it gets no further, not even into a catch or finally block,
    // just like code of a closed page.
    const never = new Promise<never>(() => {});
    return async (...given: Given): Promise<Value> => {
      if (!this.isAlive) return never;
      try {
        const value = await act(...given);
        // Asked again after the act: if the window closed meanwhile, the effect remains but nobody
        // hears of it.
        return this.isAlive ? value : never;
      } catch (error) {
        if (this.isAlive) throw error;
        return never;
      }
    };
  }

  private openSocket(options: Parameters<typeof openLiveSocket>[0]) {
    let subscription: Subscription | null = null;
    const connect = () => {
      if (this.isAlive)
        subscription = this.chain.subscribe(this, (frame) => options.onFrame({ ...frame }));
    };
    // Tells the cloud first, then the bridge, and connects again after the bridge's own pause.
    // Until then there is no subscription, so another cut does nothing.
    this.cutSocket = () => {
      if (!subscription) return;
      subscription.closed?.(1006);
      subscription = null;
      options.onClose({ code: 1006, reason: '' });
      setTimeout(connect, options.pause.next());
    };
    // Connects while startBridge() is still waiting for its socket. This works because frames
    // arrive through setImmediate, by which time the socket that take() uses has been assigned.
    connect();
    return {
      send(frame: object) {
        // Hands over a copy, so that the cloud and the window don't share the frame object.
        // Without a connection the frame is lost and the result is false.
        subscription?.receive?.({ ...frame });
        return subscription !== null;
      },
      succeeded: () => options.pause.reset(),
      reconnect() {},
      close() {},
    };
  }
}

function post(body: object, headers = {}): RequestInit {
  const type = { 'Content-Type': 'application/json' };
  return { method: 'POST', body: JSON.stringify(body), headers: { ...type, ...headers } };
}

/**
 * Each changes the chain at once and is not awaited, so it can strike while earlier commands are
 * still under way. The two losses only take effect with a later request to the backend.
 */
const MISHAPS = {
  'the sockets are cut': (chain: Chain) => chain.cutSockets(),
  'another window opens': (chain: Chain) => chain.openWindow(),
  'a window closes': (chain: Chain) => chain.closeWindow(),
  'a window is loaded anew'(chain: Chain) {
    chain.closeWindow();
    chain.openWindow();
  },
  'a request gets lost': (chain: Chain) => void chain.losses.push('request'),
  'an answer gets lost': (chain: Chain) => void chain.losses.push('answer'),
  'frames come twice'(chain: Chain) {
    chain.isDoubled = !chain.isDoubled;
  },
  'agents take their time'(chain: Chain) {
    chain.isSlow = !chain.isSlow;
  },
};

/**
 * An object is a command to send, a string names a mishap, and a number is the seconds that pass.
 */
type Happening = { type: RemoteCommand['type']; tries: number } | keyof typeof MISHAPS | number;

test('each command takes effect at most once, and its sender gets the right status', async () => {
  const command = fc.record({
    type: fc.constantFrom<RemoteCommand['type']>('user_message', 'skip_task'),
    tries: fc.integer({ min: 1, max: 2 }),
  });
  const mishap = fc.constantFrom(...(Object.keys(MISHAPS) as (keyof typeof MISHAPS)[]));
  // The mishap stands here twice to double its weight: about half of the happenings are mishaps, a
  // quarter commands and a quarter pauses.
  const happening = fc.oneof(command, mishap, mishap, fc.integer({ min: 1, max: 40 }));
  // A page carries out the message and goes; the next one doesn't reach the backend.
  const example: Happening[] = [
    { type: 'user_message', tries: 1 },
    'the sockets are cut',
    'a request gets lost',
    'an answer gets lost',
    'a window is loaded anew',
  ];
  await fc.assert(
    fc.asyncProperty(fc.array(happening, { maxLength: 25 }), async (happenings) => {
      // Windows of one run share this storage, in which begun commands are noted; the next run
      // must not find them there.
      vi.stubGlobal('localStorage', memoryStorage());
      const chain = new Chain(mkdtempSync(join(folder, 'run-')));
      chain.openWindow();
      await settle();
      await chain.openLink();
      // The index doubles as the command's number, which keeps the request ids within a run
      // distinct.
      for (const [index, one] of happenings.entries()) {
        if (typeof one === 'number') await chain.pass(one);
        else if (typeof one === 'string') MISHAPS[one](chain);
        else await chain.send(index, one.type, one.tries);
        // Sometimes the next one comes in the middle.
        if (index % 3 > 0) await new Promise((resolve) => setImmediate(resolve));
      }
      await chain.settleAll();

      const { acts, statuses } = chain;
      expect(new Set(acts).size).toBe(acts.length);
      for (const [id, status] of statuses) {
        expect(FINAL).toContain(status);
        // This status commits to nothing, so the command may or may not have been executed. For
        // all others, executed and 'completed' must go together: an 'expired' command found among
        // the acts fails the test.
        if (status === 'outcome_unknown') continue;
        // The id is compared along with the outcome only so that a failure shows which command it
        // was.
        expect([id, acts.includes(id)]).toEqual([id, status === 'completed']);
      }
      const sent = happenings.filter((one) => typeof one === 'object');
      // A command sent in two tries counts once, and one whose sender never heard a status would
      // be missing here.
      expect(statuses.size).toBe(sent.length);
    }),
    { ...KNOWN_INPUTS, numRuns: 100, examples: [[example]] },
  );
});
