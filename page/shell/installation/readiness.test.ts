/*
 * Runs watchReadiness against a fake host, a stubbed fetch and fake timers, and checks what the
 * user would see. A test first sets the fields of the FakeComputer, then calls open, which makes a
 * fresh installation store and starts the watching. After that it changes fields, which polling
 * finds out, or calls tell, which delivers a notice at once. The auth store and the connection
 * settings outlive a single test, so beforeEach puts them back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopApi, DesktopIpc, HostNotices } from '#bridge/contract.ts';
import { rawName } from '#bridge/contract.ts';
import type { BackendStartResult, IpcResult } from '#bridge/records.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import {
  createInstallationStore,
  type InstallationStoreApi,
} from '#page/foundation/installation/installation-store.ts';
import { getConnectionConfig, setConnectionConfig } from '#page/foundation/requests/connection.ts';
import { heldAnswer } from '#page/testing/services.ts';
import { watchReadiness } from './readiness.ts';

/** A computer with the application's host, as far as the page sees it. */
class FakeComputer {
  isInstalled = true;
  /** 0: no backend runs. */
  port = 0;
  /** Why the last start of the backend failed. */
  failure: string | null = null;
  /**
   * May be a promise, so that a test can hold the answer back and let other things happen during
   * the installation.
   */
  installation: IpcResult | Promise<IpcResult> = { success: true };
  /**
   * An Error makes restartBackend reject, whereas a result with success false is an ordinary
   * answer. The default fails, so a test that expects a successful restart has to set this.
   */
  restart: BackendStartResult | Error = { success: false, error: 'No Python' };
  restarts = 0;
  /**
   * Holds one listener for each raw notice name; a second registration under the same name would
   * replace the first.
   */
  private readonly listeners = new Map<string, (...payload: never[]) => void>();

  /**
   * Answers 'get-backend-failure' with the failure and any other name as if it asked for the
   * installed runtimes.
   */
  readonly desktopIpc = {
    invoke: async (name: string) =>
      name === 'get-backend-failure'
        ? this.failure
        : { success: true, isInstalled: this.isInstalled },
  } as unknown as DesktopIpc;

  /**
   * Turns each name that starts with "on" into a subscribing function, and looks up others in
   * operations. That field is initialised later, which works because the handler reads it only
   * when a property is accessed.
   */
  readonly desktopApi = new Proxy({} as DesktopApi, {
    get: (_, name: string) => {
      if (!name.startsWith('on')) return this.operations[name as 'getBackendPort'];
      return (listener: () => void) => {
        this.listeners.set(rawName(name), listener);
        // The returned function removes the entry, so listenerCount drops to 0 only when each
        // subscription was ended.
        return () => this.listeners.delete(rawName(name));
      };
    },
  });

  private readonly operations = {
    getBackendPort: async () => this.port,
    checkAndInstallDepsOnUpdate: async () => this.installation,
    restartBackend: async () => {
      this.restarts += 1;
      if (this.restart instanceof Error) throw this.restart;
      return this.restart;
    },
  };

  /**
   * Calls the listener synchronously, so a test can check the result on the next line. A notice
   * that nobody listens to is dropped.
   */
  tell<Name extends keyof HostNotices>(name: Name, ...payload: HostNotices[Name]): void {
    this.listeners.get(name)?.(...(payload as never[]));
  }

  get listenerCount(): number {
    return this.listeners.size;
  }
}

let computer: FakeComputer;
let installation: InstallationStoreApi;
let onReady: ReturnType<typeof vi.fn<() => void>>;
let stop = () => {};
let isHealthy: boolean;

beforeEach(() => {
  vi.useFakeTimers();
  // Refuses addresses that don't start with http, as well as all requests while isHealthy is
  // false. A probe therefore succeeds only after a full backend address is known.
  vi.stubGlobal('fetch', async (address: string) => {
    if (!isHealthy || !address.startsWith('http')) throw new Error('Connection refused');
    return new Response('{}');
  });
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockReturnValue();
  isHealthy = true;
  computer = new FakeComputer();
  onReady = vi.fn();
  getAuthStore().setInitState('carousel');
  setConnectionConfig({ backendEndpoint: '' });
});
afterEach(() => {
  // Comes before the real timers return, so that the watcher clears its fake timers while these
  // are still installed.
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Advancing by 0 ms lets the pending promises settle, so begin has got as far as the fake's
 * answers allow when this returns. An installation that is held back stays pending.
 */
async function open(host: { desktopApi?: DesktopApi; desktopIpc?: DesktopIpc } = computer) {
  installation = createInstallationStore(host);
  stop = watchReadiness({ host, installation, onReady });
  await vi.advanceTimersByTimeAsync(0);
}

/**
 * Folds both error fields into one, with the backend's error first, so that expectations needn't
 * say which of them was set.
 */
function seen() {
  const { state, isBackendReady, error, backendError } = installation.getState();
  return { state, isBackendReady, problem: backendError ?? error };
}

const READY = { state: 'completed', isBackendReady: true, problem: undefined };

test('a backend that runs already lets the user in at once', async () => {
  computer.port = 5001;
  await open();
  expect(seen()).toEqual(READY);
  expect(getAuthStore().initState).toBe('done');
  expect(getConnectionConfig().backendEndpoint).toBe('http://localhost:5001');
  expect(onReady).toHaveBeenCalledOnce();
});

test('a backend that starts lets the user in, by its notice or without one', async () => {
  await open();
  expect(seen()).toMatchObject({ state: 'waiting-backend', isBackendReady: false });
  computer.tell('backend-ready', { success: true, port: 5002 });
  expect(seen()).toEqual(READY);
  stop();

  // The notice above carried port 5002 but left computer.port at 0. This second round thus begins
  // without a backend, and the poll after 2000 ms finds port 5003.
  await open();
  computer.port = 5003;
  await vi.advanceTimersByTimeAsync(2000);
  expect(seen()).toEqual(READY);
});

test('a failure that the host knows of is shown at once', async () => {
  computer.failure = 'No Python';
  await open();
  expect(seen()).toEqual({ state: 'error', isBackendReady: false, problem: 'No Python' });
});

test('a start that failed before anybody listened is reported, and can be tried again', async () => {
  await open();
  // Polls find neither a port nor a failure until NOTICE_LIMIT_MS has passed. Then retryBackend
  // restarts the backend, and the fake's default answer supplies 'No Python'.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(seen()).toEqual({ state: 'error', isBackendReady: false, problem: 'No Python' });

  computer.restart = { success: true, port: 5001 };
  // Not awaited, so that the notice arrives before the restart has answered, and must be enough by
  // itself.
  void installation.getState().retryBackend();
  computer.tell('backend-ready', { success: true, port: 5001 });
  expect(seen()).toEqual(READY);
});

test.each<[string, IpcResult, string | undefined]>([
  ['succeeds', { success: true }, undefined],
  ['fails', { success: false, error: 'Disk full' }, 'Disk full'],
])('what is missing is installed; it %s', async (_, result, problem) => {
  computer.isInstalled = false;
  computer.installation = result;
  await open();
  expect(seen()).toEqual({
    state: problem ? 'error' : 'waiting-backend',
    isBackendReady: false,
    problem,
  });
  computer.port = 5001;
  computer.installation = { success: true };
  void installation.getState().retryInstallation();
  // No 2000 ms are needed: waitForBackend looks at once when the state becomes 'waiting-backend',
  // and the port is already set.
  await vi.advanceTimersByTimeAsync(0);
  expect(seen()).toEqual(READY);
});

test('readiness that is reported before the installation has answered is not lost', async () => {
  computer.isInstalled = false;
  // Keeps the installation unanswered until give is called, which puts the readiness notice in
  // between. The late success must not leave the page waiting.
  const installing = heldAnswer<IpcResult>();
  computer.installation = installing.promise;
  await open();
  computer.port = 5001;
  computer.tell('backend-ready', { success: true, port: 5001 });
  installing.give({ success: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(seen()).toEqual(READY);
});

test('the screen follows an installation that the host began', async () => {
  computer.port = 5001;
  await open();
  computer.port = 0;
  computer.tell('install-dependencies-start');
  expect(seen()).toMatchObject({ state: 'installing', isBackendReady: false });
  // Twenty lines bring the progress to 90, and the completion below sets it to 80, so the bar
  // steps back when the wait for the backend begins.
  for (let line = 1; line <= 20; line++) {
    computer.tell('install-dependencies-log', { type: 'stdout', data: `Step ${line}` });
  }
  expect(installation.getState()).toMatchObject({ progress: 90 });
  expect(installation.getState().logs.at(-1)?.data).toBe('Step 20');
  computer.tell('install-dependencies-complete', { success: true });
  expect(installation.getState()).toMatchObject({ state: 'waiting-backend', progress: 80 });
});

test('a backend that ends for good covers the page, one that comes back uncovers it', async () => {
  computer.port = 5001;
  await open();
  // The empty error makes backendStarted fall back to the translated text. Its subscription
  // outlasts the failure, so the next notice can let the user in without a new poll.
  computer.tell('backend-ready', { success: false, error: '' });
  expect(seen()).toMatchObject({ isBackendReady: false, problem: 'Backend Startup Failed' });
  computer.tell('backend-ready', { success: true, port: 5002 });
  expect(seen()).toEqual(READY);
});

test('a plain web page waits for its backend however long it takes', async () => {
  isHealthy = false;
  setConnectionConfig({ backendEndpoint: 'http://localhost:7000' });
  // Without desktopApi there is no 30-second restart timer, and the address comes from the
  // connection settings. Ten minutes of failed polls must therefore not end in an error.
  await open({});
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(seen()).toMatchObject({ state: 'waiting-backend' });
  isHealthy = true;
  await vi.advanceTimersByTimeAsync(2000);
  expect(seen()).toEqual(READY);
});

test('without a backend address the page does not take its own server for one', async () => {
  // Answers every address with a page, unlike the stub in beforeEach. The test passes only if
  // isBackendHealthy gives up before it takes such an answer for a healthy backend.
  vi.stubGlobal('fetch', async () => new Response('<!doctype html>'));
  await open({});
  expect(seen()).toMatchObject({ state: 'waiting-backend' });
});

test('nothing goes on after the user signed out', async () => {
  await open();
  stop();
  computer.port = 5001;
  // Long enough for many polls and the 30-second limit. With the port set, a poll left over would
  // call onReady, and a report timer left over would raise restarts.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(onReady).not.toHaveBeenCalled();
  expect([computer.listenerCount, computer.restarts, vi.getTimerCount()]).toEqual([0, 0, 0]);
});
