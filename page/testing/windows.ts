/*
 * Runs several windows of the page in one Node process, each as a VM context with its own copy of
 * the bundled code. `buildForWindows` makes the bundle, `openBrowser` holds what its windows share
 * (storage, locks, channels and databases), and `openWindow` evaluates the code and returns its
 * exports. Requests and sockets lead to the test's `Surroundings`. A context can't be stopped from
 * outside, so each window has an `isOpen` flag: callbacks check it when they run, and promises of
 * a closed window stay pending.
 */
import { setMaxListeners } from 'node:events';
import { createContext, runInContext } from 'node:vm';
import { build } from 'esbuild';
import * as indexedDatabase from 'fake-indexeddb';
import type { BuildSettings } from '#page/foundation/build-settings.ts';
import { withKeysOf } from './memory-storage.ts';

type Callback = (...values: never[]) => unknown;

/** What a window reaches of the world around it. */
export interface Surroundings {
  settings: Partial<BuildSettings>;
  /**
   * A rejection reaches the page as a lost connection, except an AbortError, which is passed on.
   */
  fetch(request: Request): Promise<Response>;
  /** Connects a socket. The returned functions are the service's view of what the page does. */
  connect(
    address: string,
    page: SocketEnd,
  ): { receive(text: string): void; closed(code: number): void };
}

/**
 * The page's side of a socket, which the service uses to send and to hang up.
 */
interface SocketEnd {
  receive(text: string): void;
  close(code: number, reason?: string): void;
}

/** Closes nothing by itself: whatever the page has begun ends with its window. */
export interface TestedWindow<Face> {
  page: Face;
  /** The connections of its sockets break, and the page notices. */
  cut(): void;
  /** As with its last tab: nothing of the page goes on. */
  close(): void;
}

/** Components bring their style sheets along, which nobody sees. */
const NO_STYLES = {
  head: { appendChild() {} },
  // Just enough for code that adds a style element when it loads; the elements lead nowhere.
  createElement: () => ({ appendChild() {} }),
  createTextNode() {},
};

/** Bundles a part of the page, so that each window runs code and state of its own. */
export async function buildForWindows(entry: string): Promise<string> {
  // The `iife` format leaves the exports in a global `tested`, which `openWindow` reads by that
  // name. Such a script has no `import.meta`, hence the defined `env`.
  const { outputFiles } = await build({
    entryPoints: [entry],
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'tested',
    platform: 'browser',
    define: { 'import.meta.env': '{}' },
    loader: { '.css': 'empty', '.svg': 'empty', '.png': 'empty' },
    logLevel: 'error',
  });
  return outputFiles[0]?.text ?? '';
}

/** One browser without a screen: its windows share storage, locks and messages, as those of one user do. */
export function openBrowser(code: string, surroundings: Surroundings) {
  const items = new Map<string, string>();
  // No limit until `limitStorage` sets one.
  let room = Number.POSITIVE_INFINITY;
  const locks = new Locks();
  const channels = new Set<Channel>();
  const databases = new indexedDatabase.IDBFactory();

  class Channel extends EventTarget {
    constructor(readonly name: string) {
      super();
      channels.add(this);
    }
    postMessage(data: unknown): void {
      for (const other of channels) {
        // As in a browser, the sender doesn't hear its own message.
        if (other === this || other.name !== this.name) continue;
        // Copied at once and for each receiver, so that neither later changes by the sender nor
        // those of another receiver show.
        const message = structuredClone(data);
        queueMicrotask(() => {
          // The receiver's window may have closed between posting and delivery.
          if (channels.has(other))
            other.dispatchEvent(new MessageEvent('message', { data: message }));
        });
      }
    }
  }

  function openWindow<Face>(): TestedWindow<Face> {
    let isOpen = true;
    const closing = new AbortController();
    // One for each request.
    setMaxListeners(0, closing.signal);
    const sockets = new Set<{ cut(code: number, reason?: string): void }>();
    const ownChannels = new Set<Channel>();
    const intervals = new Set<ReturnType<typeof setInterval>>();
    // Awaiting this halts the code of a closed window: neither its next step nor its error
    // handling runs.
    const never = new Promise<never>(() => {});
    // The flag is read when the callback runs, not when it is handed over, so what was queued
    // before closing is dropped too.
    const whileOpen =
      (run: Callback) =>
      (...values: unknown[]) => {
        if (isOpen) run(...(values as never[]));
      };

    class Socket {
      static readonly OPEN = 1;
      /**
       * The numbers are those of a browser's WebSocket: 0 connecting, 1 open, 3 closed.
       */
      readyState = 0;
      onopen?: () => void;
      onmessage?: (message: { data: string }) => void;
      onerror?: () => void;
      onclose?: ((end: { code: number; reason: string }) => void) | null;
      private readonly service: ReturnType<Surroundings['connect']>;

      constructor(address: string) {
        // The service has to hang up later than in `connect` itself, since `service` is set only
        // when that returns. A text that it sends during `connect` is dropped, because its
        // microtask runs before the one that opens the socket.
        this.service = surroundings.connect(address, {
          receive: (text) =>
            queueMicrotask(
              whileOpen(() => this.readyState === 1 && this.onmessage?.({ data: text })),
            ),
          close: (code, reason) => this.end(code, reason),
        });
        sockets.add({ cut: (code) => this.end(code) });
        queueMicrotask(
          whileOpen(() => {
            this.readyState = 1;
            this.onopen?.();
          }),
        );
      }
      send(text: string): void {
        if (isOpen && this.readyState === 1) this.service.receive(text);
      }
      close(code = 1000): void {
        this.end(code);
      }
      private end(code: number, reason = ''): void {
        // Page, service and window may each end the socket; the first one counts, so the service
        // hears of one end with one code.
        if (this.readyState === 3) return;
        this.readyState = 3;
        this.service.closed(code);
        // The service is told at once and the page a microtask later, as a browser reports a close
        // after the call. In a closed window only the service hears of it.
        queueMicrotask(whileOpen(() => this.onclose?.({ code, reason })));
      }
    }

    // Beside the language's own built-ins, the code reaches just what is listed here; a browser
    // feature that the page newly uses has to be added.
    const context = createContext({
      ...{ console, URL, URLSearchParams, Headers, Request, Response, FormData, Blob, File },
      ...{
        TextEncoder,
        TextDecoder,
        ReadableStream,
        TransformStream,
        AbortController,
        AbortSignal: LightSignal,
      },
      ...{ EventTarget, Event, MessageEvent, MessageChannel, DOMException, structuredClone },
      ...{ queueMicrotask, performance, crypto, atob, btoa },
      ...Object.fromEntries(
        Object.entries(indexedDatabase).filter(([name]) => name.startsWith('IDB')),
      ),
      indexedDB: databases,
      quelixSettings: surroundings.settings,
      // In the test's time.
      Date,
      // Timeouts aren't collected for closing: one that is still due fires once and does nothing.
      setTimeout: (run: Callback, ms?: number, ...values: never[]) =>
        setTimeout(whileOpen(run), ms, ...values),
      setInterval(run: Callback, ms?: number) {
        const timer = setInterval(whileOpen(run), ms);
        // An interval would go on firing and keep the process alive, so `close` clears it.
        intervals.add(timer);
        return timer;
      },
      clearTimeout: (timer: never) => clearTimeout(timer),
      clearInterval: (timer: never) => clearInterval(timer),
      localStorage: withKeysOf(items, {
        getItem: (key: string) => items.get(key) ?? null,
        setItem(key: string, value: string) {
          // Growth is what counts: with room for 10, a text of 4 characters may become one of 14,
          // but 15 throws. A new key grows from 0.
          if (value.length - (items.get(key)?.length ?? 0) > room) throw new Error('No room');
          if (isOpen) items.set(key, value);
        },
        removeItem: (key: string) => void (isOpen && items.delete(key)),
      }),
      sessionStorage: { getItem: () => null, setItem() {}, removeItem() {} },
      navigator: {
        locks: {
          // Asked twice, because the window may close while it waits for its turn. Then `act`
          // isn't run, and the signal lets the lock pass on.
          request: (name: string, act: () => Promise<unknown>) =>
            isOpen ? locks.request(name, () => (isOpen ? act() : never), closing.signal) : never,
        },
      },
      BroadcastChannel: class extends Channel {
        constructor(name: string) {
          super(name);
          // Remembered so that closing the window takes its channels out of the shared set.
          ownChannels.add(this);
        }
      },
      WebSocket: Socket,
      document: Object.assign(new EventTarget(), NO_STYLES),
      // Listeners on the window itself are accepted and never called.
      addEventListener() {},
      removeEventListener() {},
      async fetch(address: string, init: RequestInit = {}) {
        if (!isOpen) return never;
        try {
          const response = await surroundings.fetch(new Request(address, init));
          // An answer that arrives after closing is withheld, so the page can't act on it.
          return isOpen ? response : await never;
        } catch (error) {
          if (!isOpen) return never;
          // The page has aborted this itself and must be able to tell it from a lost connection.
          if ((error as Error).name === 'AbortError') throw error;
          // The window's own, by which the page knows a lost connection.
          throw runInContext('new TypeError("Failed to fetch")', context);
        }
      },
    });
    // Has to come before the bundle, which may use these names as soon as it is evaluated.
    runInContext('globalThis.window = globalThis; globalThis.self = globalThis;', context);
    runInContext(code, context);

    return {
      page: runInContext('tested', context) as Face,
      cut() {
        // 1006 is the code for a connection that ended without a closing handshake. The window is
        // still open, so `onclose` runs and the page can connect again.
        for (const socket of sockets) socket.cut(1006);
        sockets.clear();
      },
      close() {
        // Comes first, so that ending the sockets below no longer calls the page.
        isOpen = false;
        for (const channel of ownChannels) channels.delete(channel);
        for (const timer of intervals) clearInterval(timer);
        for (const socket of sockets) socket.cut(1001);
        // Locks that the window holds or waits for are given up through this signal.
        closing.abort();
      },
    };
  }

  return {
    openWindow,
    /** From now on, each text in the storage can grow by at most this many characters. */
    limitStorage(characters: number): void {
      room = characters;
    },
  };
}

/** Node keeps every signal that follows others for good, which browsers don't. */
const LightSignal = new Proxy(AbortSignal, {
  // Just `any` is replaced; the rest comes from the real class.
  get: (own, name) => (name === 'any' ? followAny : Reflect.get(own, name)),
});

/**
 * The first signal to abort gives the reason, and later ones change nothing. One that has already
 * aborted does so at once, as it would send no event any more.
 */
function followAny(signals: AbortSignal[]): AbortSignal {
  const follower = new AbortController();
  for (const signal of signals) {
    const follow = () => follower.abort(signal.reason);
    if (signal.aborted) follow();
    else signal.addEventListener('abort', follow, { once: true });
  }
  return follower.signal;
}

/** As the browser's own: whoever holds one loses it with the window. */
class Locks {
  /**
   * For each name, the moment when the last request in line lets go. A new request waits for it
   * and puts its own in its place, which gives first come, first served.
   */
  private readonly queues = new Map<string, Promise<void>>();

  async request<Value>(
    name: string,
    act: () => Promise<Value>,
    closed: AbortSignal,
  ): Promise<Value> {
    const before = this.queues.get(name) ?? Promise.resolve();
    const acting = before.then(act);
    const released = new Promise<void>((resolve) => {
      // A closed window that was still waiting must not let the next one overtake the holder. If A
      // holds, B closes and C waits behind B, C gets its turn when A has let go. For the holder
      // itself `before` is already over, so the lock is free almost at once.
      const giveWay = () => void before.then(() => resolve());
      const end = () => {
        closed.removeEventListener('abort', giveWay);
        resolve();
      };
      closed.addEventListener('abort', giveWay);
      // Success and failure both free the lock.
      acting.then(end, end);
    });
    this.queues.set(name, released);
    void released.then(() => {
      // If another request has joined the line meanwhile, the entry is that one's and has to stay.
      if (this.queues.get(name) === released) this.queues.delete(name);
    });
    return acting;
  }
}
