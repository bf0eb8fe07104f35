/*
 * Joins the bundled page to the code of the cloud and the backend within one process, so that
 * tests can follow an automation through all three. The page's requests and socket frames pass
 * through handlers here, which count them, record reported ends and can drop answers or frames.
 * Tests open windows, let time pass with `wait`, and then look at `reports`, `backend.begun` or
 * `executions`. All data lies in a temporary folder, which `close` deletes, so it has to be called
 * last.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Hono } from 'hono';
import type { ExecutionFrame, TriggerExecution } from '#api/automations.ts';
import { Records } from '#disk/records.ts';
import { openBrowser, type TestedWindow } from '#page/testing/windows.ts';
import { Conductor } from '../../../standalone/agent-backend/runs/conductor.ts';
import { FollowUps, followUpRoutes } from '../../../standalone/agent-backend/runs/follow-ups.ts';
import { runRoutes } from '../../../standalone/agent-backend/runs/routes.ts';
import { RunStore } from '../../../standalone/agent-backend/runs/run-store.ts';
import { createCloud } from '../../../standalone/cloud/server.ts';
import { addRoutes, Refused } from '../../../standalone/http/routes.ts';
import type { PageInWindow } from './page-in-window.ts';

const CLOUD = 'http://cloud.test';
const BACKEND = 'http://backend.test';
/** The page shows one of them. */
export const SPACES = ['garden', 'house'] as const;
/**
 * Bounds `told`, which drops its oldest entry beyond this. A window whose frames have all been
 * dropped is no longer reached by `announce`.
 */
const MOST_REPEATED = 100;
const ENDS = ['completed', 'failed', 'cancelled'];

interface Report {
  executionId: string;
  status: string;
}

interface ChainOptions {
  /** The page, bundled. */
  code: string;
  /** How long the agents take for a task. */
  workMs: number;
  /** Lets the test's time pass. */
  advance(ms: number): Promise<unknown>;
}

/** Cloud, backend and browser of one user, from the automation's time to the end of its run. */
export async function openChain({ code, workMs, advance }: ChainOptions) {
  const folder = mkdtempSync(join(tmpdir(), 'quelix-chain-'));
  const cloud = createCloud(
    { folder: join(folder, 'cloud'), origins: [], controlled: false },
    () => {},
  );
  const backend = createBackend(join(folder, 'backend'), workMs);
  const reports: Report[] = [];
  const windows: TestedWindow<PageInWindow>[] = [];
  /** How many of the backend's next answers get lost, after it has carried out the request. */
  let lostAnswers = 0;
  /** How many of the page's next frames get lost. */
  let lostFrames = 0;
  let requests = 0;
  // Empty until the sign-up below. `ask` reads it at each call, so later requests carry the user's
  // token.
  let token = '';
  const told: { frame: ExecutionFrame; send(frame: object): void }[] = [];

  async function ask<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    const response = await cloud.app.request(`${CLOUD}/api/v1${path}`, {
      method,
      headers: { Host: '127.0.0.1', Authorization: `Bearer ${token}` },
      ...(body && { body: JSON.stringify(body) }),
    });
    if (!response.ok) throw new Error(`${method} ${path}: ${await response.text()}`);
    const text = await response.text();
    return JSON.parse(text || '{}');
  }

  const browser = openBrowser(code, {
    settings: { cloudBaseUrl: CLOUD, localBackendEndpoint: BACKEND },
    async fetch(request) {
      // Counts what the page requests from cloud and backend, but not the test's own calls through
      // `ask`.
      requests += 1;
      request.headers.set('Host', '127.0.0.1');
      const { pathname, origin } = new URL(request.url);
      const [, executionId] = /^\/api\/v1\/execution\/(.+)$/.exec(pathname) ?? [];
      if (executionId) {
        // A body can be read only once, so the clone is read here and the request itself stays
        // intact for the cloud.
        const { status } = await request.clone().json();
        // Recorded before the cloud answers and without removing duplicates, so an end that is
        // reported twice shows up twice.
        if (ENDS.includes(status)) reports.push({ executionId, status });
      }
      if (origin === CLOUD) return cloud.app.request(request);
      const response = await backend.app.request(request);
      // Only answers to requests that may change something get lost. A GET passes and doesn't use
      // up the count.
      if (lostAnswers === 0 || request.method === 'GET') return response;
      lostAnswers -= 1;
      await response.body?.cancel();
      // `fetch` rejects with a TypeError when the network fails, so the page can't tell whether
      // the backend has done the work.
      throw new TypeError('Failed to fetch');
    },
    connect(_address, page) {
      let subscription: ReturnType<typeof cloud.sockets.execution.subscribe> = null;
      let isOpen = true;
      const send = (frame: object) => {
        // `told` keeps this function after the window has closed, so late or repeated frames must
        // end here.
        if (isOpen) page.receive(JSON.stringify(frame));
      };
      return {
        receive(text) {
          const frame = JSON.parse(text);
          // Answered before the cloud and the count of lost frames come into play: pings and
          // subscriptions are never lost.
          if (frame.type === 'ping') return send({ type: 'pong' });
          if (frame.type === 'subscribe') {
            const service = {
              send(sent: object) {
                told.push({ frame: sent as ExecutionFrame, send });
                if (told.length > MOST_REPEATED) told.shift();
                send(sent);
              },
              close: (code: number, reason: string) => page.close(code, reason),
            };
            subscription = cloud.sockets.execution.subscribe(frame, service, {});
            return undefined;
          }
          if (lostFrames > 0) lostFrames -= 1;
          else subscription?.receive?.(frame);
          return undefined;
        },
        closed(closeCode) {
          isOpen = false;
          subscription?.closed?.(closeCode);
        },
      };
    },
  });

  const account = { email: 'ann@example.test', password: 'long enough' };
  // Has to come before the spaces, which are created with this user's token.
  const user = await ask<{ token: string; user_id: number }>('POST', '/user/sign-up', account);
  token = user.token;
  for (const id of SPACES) await ask('POST', '/spaces', { id, name: id });

  return {
    ask,
    reports,
    requestCount: () => requests,
    backend,
    windows,
    openWindow(): void {
      const opened = browser.openWindow<PageInWindow>();
      opened.page.start({ ...user, email: account.email });
      windows.push(opened);
    },
    closeWindow(index: number): void {
      // Later windows move down by one: after closing 0, the former 1 is 0. An index beyond the
      // end does nothing.
      windows.splice(index, 1)[0]?.close();
    },
    loseAnswers(count: number): void {
      lostAnswers = count;
    },
    loseFrames(count: number): void {
      lostFrames = count;
    },
    limitStorage: browser.limitStorage,
    /** Sends a frame of the cloud to all windows. */
    announce(frame: object): void {
      // `told` holds an entry for each frame, so the set keeps a window from getting this one
      // several times. A window that the cloud hasn't sent anything yet gets none.
      for (const send of new Set(told.map((one) => one.send))) send(frame);
    },
    /** The cloud sends its last frames again. */
    repeat(): void {
      // Each frame goes only to the connection that first got it. `send` is called directly, so
      // `told` doesn't grow during the loop.
      for (const { frame, send } of told) if (frame.type === 'execution_created') send(frame);
    },
    /** Lets time pass, with everything that happens in it. */
    async wait(ms: number, step = 500): Promise<void> {
      // Small steps let requests and answers happen between timers. With 1200 ms and the default
      // step, time advances by 500, 500 and 200.
      for (let passed = 0; passed < ms; passed += step) {
        await advance(Math.min(step, ms - passed));
        await settle();
      }
    },
    async executions(triggerIds: number[]): Promise<TriggerExecution[]> {
      const lists = await Promise.all(
        triggerIds.map((id) =>
          ask<{ items: TriggerExecution[] }>('GET', `/trigger/${id}/executions?size=200`),
        ),
      );
      return lists.flatMap(({ items }) => items);
    },
    close(): void {
      for (const window of windows) window.close();
      backend.close();
      cloud.close();
      rmSync(folder, { recursive: true });
    },
  };
}

/** The real backend's runs, with agents that only wait. */
function createBackend(folder: string, workMs: number) {
  const records = new Records(join(folder, 'records'));
  const runs = new RunStore(records, join(folder, 'runs'));
  const followUps = new FollowUps(records);
  const begun: string[] = [];
  const conductor = new Conductor(runs, async (run) => {
    begun.push(run.id);
    run.step('confirmed', { question: run.request.question });
    await new Promise<void>((resolve, reject) => {
      setTimeout(resolve, workMs);
      // Ending the run early rejects the wait, so the "end" step is never written. The timer may
      // still fire, but a settled promise ignores it.
      run.signal.addEventListener('abort', () => reject(run.signal.reason));
    });
    run.step('end', { message: 'Done' });
  });
  const app = new Hono();
  // A `Refused` error keeps its own status and detail. Any other becomes a 500 with its message.
  app.onError((error) =>
    Response.json(
      { detail: error instanceof Refused ? error.detail : error.message },
      { status: error instanceof Refused ? error.status : 500 },
    ),
  );
  app.get('/health', (context) => context.json({ status: 'ok' }));
  addRoutes(app, () => null, {
    ...runRoutes(conductor, runs, followUps, () => {}),
    ...followUpRoutes(followUps),
  });
  return {
    app,
    /** The ids of all started tasks. One that was started twice is in it twice. */
    begun,
    close(): void {
      conductor.endAll();
      runs.forget();
      records.close();
    },
  };
}

async function settle(): Promise<void> {
  // Each turn lets pending promises and finished I/O continue. `setImmediate` must stay real if a
  // test fakes its timers, or `wait` would hang.
  for (let turn = 0; turn < 4; turn += 1) await new Promise((resolve) => setImmediate(resolve));
}
