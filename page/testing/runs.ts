/*
 * Sets up a signed-in session with one project and its chat, with the page's real stores and run
 * engine on top of services that answer in memory. Requests for a stream end in `openStream`,
 * which records the service's end in `streams`, and through that a test speaks to the page.
 * Whatever a test sends is followed by `settle`, so the page has reacted when the promise
 * resolves. The stores and the running streams belong to their modules and outlast a test, which
 * is why the setup clears the former and `stop` the latter.
 */
import { vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { clearCachedUserData } from '#page/foundation/account/clear-user-data.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { TaskStart } from '#page/run-engine/chat/chat-state.ts';
import { type ChatTask, connectRuns } from '#page/run-engine/chat/index.ts';
import { keepSessionStream, taskStreams } from '#page/run-engine/chat/stream/task-streams.ts';
import { getProjectStore, projectStore } from '#page/run-engine/projects/index.ts';
import { memoryStorage } from './memory-storage.ts';
import { type SentRequest, settle, startServices } from './services.ts';

export const PROJECT = 'project-1';

/** The service's end of a stream that the page has opened. */
export interface OpenStream {
  /**
   * Without the query, so that `lastStream` can compare it with a plain path.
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
 * Both services for a session whose chat is real: what happens in between is what happens in the
 * application.
 */
export function startRunServices() {
  const streams: OpenStream[] = [];
  // Errors and warnings of the run engine both end up here, in order; what goes to `toast.error`
  // directly is in `errors`.
  const notices: string[] = [];
  let historyId = 0;

  for (const method of ['log', 'warn', 'error', 'debug'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {});
  }
  vi.stubGlobal('window', globalThis);
  // Events can be sent and heard, but no element is found.
  vi.stubGlobal('document', Object.assign(new EventTarget(), { querySelector: () => null }));
  vi.stubGlobal('localStorage', memoryStorage());
  // The reply given last wins, so a test can replace any of these through `answer`. A request that
  // matches none of them gets a 404.
  const services = startServices({
    'POST /chat': openStream,
    'GET /runs/{runId}/stream': openStream,
    'GET /api/v1/chat/steps/playback/{taskId}': openStream,
    'GET /api/v1/chat/share/playback/{shareToken}': openStream,
    'GET /api/v1/user/key': { value: 'key', api_url: 'https://models' },
    'GET /health': { status: 'ok' },
    'GET /api/v1/providers': { items: [] },
    'GET /api/v1/configs': [],
    'GET /api/v1/remote-sub-agent-providers': { items: [] },
    'GET /api/v1/mcp/users': { items: [] },
    'GET /api/v1/chat/snapshots': [],
    'POST /api/v1/chat/history': () => ({ id: ++historyId }),
    'PUT /api/v1/chat/history/{historyId}': {},
    'PUT /api/v1/chat/project/{projectId}/name': { code: 0 },
    'PUT /api/v1/execution/{executionId}': {},
    'GET /runs': { runs: [] },
    'POST /runs/{runId}/resume': {},
    'POST /runs/{runId}/cancel': {},
    'GET /projects/{projectId}/follow-ups': { items: [] },
    'POST /chat/{projectId}': {},
    'DELETE /chat/{projectId}': {},
    'POST /chat/{projectId}/human-reply': { code: 0 },
    'POST /chat/{projectId}/skip-task': {},
    'PUT /task/{projectId}': {},
    'POST /task/{projectId}/start': {},
    'PUT /task/{projectId}/take-control': {},
  });
  const user = { token: 'token', email: 'u@example.test', user_id: 7, language: 'en-US' } as const;
  // Signed in and with a model configured before the run engine is connected.
  authStore.setState({ ...user, hasModelConfigured: true });
  const errors: string[] = [];
  vi.spyOn(toast, 'error').mockImplementation((text) => errors.push(String(text)));
  connectRuns({
    projects: projectStore,
    notices: {
      error: (text) => notices.push(text),
      warning: (text) => notices.push(text),
    },
  });

  // What earlier tests have done in this session.
  clearCachedUserData(user.user_id);
  getSpaceStore().resetForUser(null);
  getProjectStore().createProject({ id: PROJECT, name: 'Project' });
  // Everything returned below works on this one chat, so a missing one stops the test here.
  const chat = getProjectStore().getActiveChatStore(PROJECT);
  if (!chat) throw new Error('The session has no chat');

  // As if the session's last task had been run by this page.
  let loseSessionStream = () => {};
  const controller = new AbortController();
  // It says that it isn't idle, and so counts as still carrying work.
  const sessionStream = { controller, isIdle: () => false };
  keepSessionStream(
    PROJECT,
    sessionStream,
    new Promise((resolve) => {
      // A promise runs its function at once, so `loseSessionStream` can already end the stream
      // when `keepSessionStream` gets it. Until then the promise stays pending.
      loseSessionStream = resolve;
    }),
  );

  // Each request gets a body of its own. `start` runs while the stream is constructed, so `port`
  // is set before anyone can write.
  function openStream({ path, signal }: SentRequest): Response {
    let port: ReadableStreamDefaultController<Uint8Array> | undefined;
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        port = controller;
      },
    });
    // A page that aborts its request sees the body fail with the signal's reason, as with a real
    // fetch. After the stream has closed this does nothing.
    signal?.addEventListener('abort', () => port?.error(signal.reason));
    // Once the stream is closed, lost or aborted, `enqueue` throws and the returned promise
    // rejects.
    const write = async (text: string) => {
      port?.enqueue(new TextEncoder().encode(text));
      await settle();
    };
    streams.push({
      path: path.split('?')[0] ?? '',
      signal,
      write,
      // The fields of `more` go beside the step: send('a', { b: 1 }, { c: 2 }) writes
      // {"step":"a","data":{"b":1},"c":2}. One named `step` or `data` would replace the argument.
      send: (step, data = {}, more = {}) =>
        write(`data: ${JSON.stringify({ step, data, ...more })}\n\n`),
      async close() {
        port?.close();
        await settle();
      },
      async lose() {
        // A TypeError is what fetch reports for a network failure; `close` is the orderly end
        // instead.
        port?.error(new TypeError('network error'));
        await settle();
      },
    });
    return new Response(body, { headers: { 'Content-Type': 'text/event-stream' } });
  }

  return {
    ...services,
    streams,
    notices,
    /** What the user was told of. */
    errors,
    chat,
    /** That of the tasks which no stream of the test has carried. */
    async loseSessionStream(): Promise<void> {
      // The method calls the variable of the same name outside, which by now holds the promise's
      // `resolve`.
      loseSessionStream();
      await settle();
    },
    /** The task that the chat shows. */
    task(id = chat.getState().activeTaskId ?? ''): ChatTask {
      const task = chat.getState().tasks[id];
      if (!task) throw new Error(`No task ${id}`);
      return task;
    },
    /** A task at work; its stream. */
    async begin(more: Partial<TaskStart> = {}): Promise<OpenStream> {
      // `more` may bring another question; the confirmation below repeats whichever was used.
      const start = { projectId: PROJECT, question: 'Write a report', ...more };
      await chat.getState().startTask('any', start);
      // The page needs these turns to open its stream, or `lastStream` could find none, or an
      // earlier one.
      await settle();
      // `this` is the returned object, so `begin` has to be called on it and not taken out of it.
      const stream = this.lastStream();
      await stream.send('confirmed', { question: start.question });
      return stream;
    },
    /** Beside the chat's own, the page follows the journal of each run. */
    lastStream(path = '/chat'): OpenStream {
      // The latest one counts, since the page may have opened the same path before. A run's
      // journal is found with '/runs/r1/stream', for example.
      const stream = streams.findLast((one) => one.path === path);
      if (!stream) throw new Error('The page has opened no stream');
      return stream;
    },
    async stop(): Promise<void> {
      // Aborting comes before clearing, because the map is the way to the controllers. Left in it,
      // the streams would still be there for the next test.
      for (const { controller } of taskStreams.values()) controller.abort();
      taskStreams.clear();
      await settle();
    },
  };
}

export type RunServices = ReturnType<typeof startRunServices>;
