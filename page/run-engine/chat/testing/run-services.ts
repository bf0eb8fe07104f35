/*
 * Stands in for the network and the browser globals, so that tests drive the page's real stores
 * and stream handling. A stubbed `fetch` records each request, then answers it with a test's own
 * reply, an open event stream or a small default. The test plays the service by sending steps into
 * a stream, and afterwards reads the chat's tasks, the requests or the notices. Helpers that
 * change a stream wait for the page to settle, so await them before checking anything.
 */
import { vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { setConnectionConfig } from '#page/foundation/requests/connection.ts';
import { memoryStorage } from '#page/foundation/testing/memory-storage.ts';
import { getProjectStore, projectStore } from '../../projects/project-store.ts';
import { connectRuns } from '../neighbours.ts';
import { keepSessionStream, taskStreams } from '../stream/task-streams.ts';
import type { ChatTask } from '../task/task-types.ts';

export const PROJECT = 'project-1';

interface Asked {
  method: string;
  path: string;
  body?: Record<string, unknown>;
}

/** The service's end of a stream that the page has opened. */
export interface OpenStream {
  /**
   * Just the path, without the query, which is what `lastStream` compares.
   */
  path: string;
  signal?: AbortSignal | null;
  send(step: string, data?: unknown, more?: object): Promise<void>;
  /** Sends raw event-stream text. */
  write(text: string): Promise<void>;
  close(): Promise<void>;
  /** The connection breaks. */
  lose(): Promise<void>;
}

/**
 * A function, because the body of a `Response` can be read only once and the same request may come
 * again.
 */
type Reply = () => Response | Promise<Response>;

/**
 * Both services behind the page's own requests, and a session whose chat is real: what happens in
 * between is what happens in the application.
 */
export function startRunServices() {
  const asked: Asked[] = [];
  const streams: OpenStream[] = [];
  const replies = new Map<string, Reply>();
  const notices: string[] = [];
  let historyId = 0;

  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('document', new EventTarget());
  vi.stubGlobal('localStorage', memoryStorage());
  // The URL must be absolute, or `new URL` throws.
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    const { pathname, search } = new URL(url);
    const { method = 'GET', body, signal } = init;
    // Recorded before any reply is chosen, so requests that a test makes fail are listed too. A
    // body has to be JSON text.
    asked.push({ method, path: pathname + search, body: body && JSON.parse(String(body)) });
    const name = `${method} ${pathname}`;
    // Looked up by method and path without the query, such as "GET /api/v1/user/key". A test's
    // reply comes before all the defaults, even for streams.
    const reply = replies.get(name);
    if (reply) return reply();
    if (name === 'POST /chat' || pathname.endsWith('/stream') || pathname.includes('/playback/')) {
      return openStream(pathname, signal);
    }
    if (name === 'GET /api/v1/user/key') return json({ value: 'key', api_url: 'https://models' });
    if (name === 'POST /api/v1/chat/history') return json({ id: ++historyId });
    return json(pathname.endsWith('/snapshots') ? [] : {});
  });
  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  authStore.setState({ token: 'token', email: 'u@example.test', user_id: 7, language: 'en-US' });
  connectRuns({
    projects: projectStore,
    notices: {
      error: (text) => notices.push(text),
      warning: (text) => notices.push(text),
      dismiss: () => {},
    },
  });

  // The project has to exist before its chat store can be asked for.
  getProjectStore().createProject({ id: PROJECT, name: 'Project' });
  const chat = getProjectStore().getActiveChatStore(PROJECT);
  if (!chat) throw new Error('The session has no chat');

  // As if the session's last task had been run by this page.
  let loseSessionStream = () => {};
  const sessionStream = { controller: new AbortController(), live: true, store: chat };
  // The promise stays pending until a test calls `loseSessionStream`. Its executor runs at once,
  // so the resolver is already in place when this call returns.
  keepSessionStream(
    PROJECT,
    sessionStream,
    new Promise((resolve) => {
      loseSessionStream = resolve;
    }),
  );

  async function openStream(path: string, signal?: AbortSignal | null): Promise<Response> {
    let port: ReadableStreamDefaultController<Uint8Array> | undefined;
    const body = new ReadableStream<Uint8Array>({
      // `start` runs inside the constructor, so `port` is set before the stream is handed to the
      // test.
      start(controller) {
        port = controller;
      },
    });
    // As with a real `fetch`, aborting the request makes reading its body fail with the signal's
    // reason.
    signal?.addEventListener('abort', () => port?.error(signal.reason));
    const write = async (text: string) => {
      port?.enqueue(new TextEncoder().encode(text));
      await settle();
    };
    streams.push({
      path,
      signal,
      write,
      // The blank line ends the event. Fields in `more` sit beside `step` and `data`, and replace
      // them if they have the same name.
      send: (step, data = {}, more = {}) =>
        write(`data: ${JSON.stringify({ step, data, ...more })}\n\n`),
      async close() {
        port?.close();
        await settle();
      },
      async lose() {
        // `fetch` also reports network failures as a `TypeError`.
        port?.error(new TypeError('network error'));
        await settle();
      },
    });
    return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } });
  }

  return {
    asked,
    streams,
    notices,
    chat,
    /** That of the tasks which no stream of the test has carried. */
    async loseSessionStream(): Promise<void> {
      loseSessionStream();
      await settle();
    },
    /** From now on the request is answered so. */
    answer(name: string, reply: Reply): void {
      replies.set(name, reply);
    },
    // Here the query is part of the name, unlike in `answer`.
    requestsTo: (name: string) => asked.filter(({ method, path }) => `${method} ${path}` === name),
    /** The task that the chat shows. */
    task(id = chat.getState().activeTaskId ?? ''): ChatTask {
      const task = chat.getState().tasks[id];
      if (!task) throw new Error(`No task ${id}`);
      return task;
    },
    /** Beside the chat's own, the page follows the journal of each run. */
    lastStream(path = '/chat'): OpenStream {
      // Takes the newest, since a page that reconnects opens another stream on the same path.
      const stream = streams.findLast((one) => one.path === path);
      if (!stream) throw new Error('The page has opened no stream');
      return stream;
    },
    async stop(): Promise<void> {
      for (const { controller } of taskStreams.values()) controller.abort();
      taskStreams.clear();
      await settle();
    },
  };
}

export type RunServices = ReturnType<typeof startRunServices>;

export function json(body: unknown, status = 200): Response {
  return new Response(JSON.stringify(body), {
    status,
    headers: { 'Content-Type': 'application/json' },
  });
}

/** Lets everything happen that waits for nothing else. */
export async function settle(): Promise<void> {
  // One turn isn't enough for chains of promises and stream reads, where each step may queue the
  // next. Work that waits on a longer timer isn't covered.
  for (let turn = 0; turn < 10; turn += 1) await new Promise((resolve) => setImmediate(resolve));
}
