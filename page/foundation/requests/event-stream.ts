import { type EventSourceMessage, fetchEventSource } from '@microsoft/fetch-event-source';
import { MAX_SLICE_MS, scheduleNextTask } from '../next-task.ts';
import { buildLocalHeaders, resolveLocalBaseUrl, trackSessionId } from './connection.ts';
import { isRelativeRequestPath } from './paths.ts';

export interface EventStreamOptions {
  /** A path on the local backend, or a whole address. */
  url: string;
  method?: string;
  body?: string | object;
  extraHeaders?: Record<string, string>;
  signal?: AbortSignal;
  onopen?(response: Response): void | Promise<void>;
  onmessage(message: StreamMessage): void;
  /** Returns the milliseconds until the next attempt; throw to end the stream. */
  // biome-ignore lint/suspicious/noConfusingVoidType: most handlers return nothing, which means a second
  onerror(error: unknown): number | void;
  /** The server has ended the stream, which isn't reopened. */
  onclose?(): void;
}

export type StreamMessage = Pick<EventSourceMessage, 'event' | 'data' | 'id'>;

const PIECE_BYTES = 32 * 1024;
let openedStreams = 0;
/** The addresses of backends that answer by other names too. */
const namesAccepted = new Set<string>();

/** Reads server-sent events until the stream ends or is aborted. */
export async function localEventStream(options: EventStreamOptions): Promise<void> {
  const { url, method = 'POST', body, extraHeaders, signal } = options;
  const headers = await buildLocalHeaders(url, extraHeaders);
  const isRelative = !/^https?:\/\//.test(url);
  const address = isRelative ? (await findStreamBase()) + url : url;
  // The client only notices a signal that is aborted later.
  if (signal?.aborted) return;

  await fetchEventSource(address, {
    method,
    headers,
    body: typeof body === 'object' ? JSON.stringify(body) : body,
    // The client leaves its listener behind, and the caller may open many streams with one signal.
    signal: signal && AbortSignal.any([signal]),
    openWhenHidden: true,
    fetch: fetchInPieces,
    async onopen(response) {
      if (isRelativeRequestPath(url)) trackSessionId(response);
      await options.onopen?.(response);
    },
    onmessage({ event, data, id }) {
      // Comments that keep the connection alive arrive as empty messages.
      if (event || data) options.onmessage({ event, data, id });
    },
    onclose: () => options.onclose?.(),
    onerror: options.onerror as (error: unknown) => number,
  });
}

/**
 * Chromium allows six connections per host name, and every open stream holds one. Giving each stream
 * its own name leaves those six to ordinary requests.
 */
async function findStreamBase(): Promise<string> {
  const base = await resolveLocalBaseUrl();
  const port = /^http:\/\/(?:localhost|127\.0\.0\.1)(?=:|$)(.*)/.exec(base)?.[1];
  if (port === undefined || !(await acceptsOwnNames(base, port))) return base;
  openedStreams += 1;
  return `http://s${openedStreams}.localhost${port}`;
}

/** Backends that check the host's name may know only the plain one. */
async function acceptsOwnNames(base: string, port: string): Promise<boolean> {
  if (namesAccepted.has(base)) return true;
  const isHealthy = (address: string) =>
    fetch(`${address}/health`).then(
      ({ ok }) => ok,
      () => false,
    );
  if (await isHealthy(`http://s0.localhost${port}`)) {
    namesAccepted.add(base);
    return true;
  }
  // A backend that is away refuses nothing. One that seems to refuse may have come back just now, so the next
  // stream asks again.
  return !(await isHealthy(base));
}

/**
 * Passes a long answer on in pieces, with a turn of the event loop in between. The replay of a long
 * run would otherwise arrive all at once and block the page.
 */
async function fetchInPieces(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  const headers = new Headers(init?.headers);
  // The client adds it when it asks again, and services needn't allow it.
  headers.delete('last-event-id');
  const response = await fetch(input, { ...init, headers });
  if (!response.body) return response;
  let lastTurn = performance.now();
  const pieces = new TransformStream<Uint8Array, Uint8Array>({
    async transform(bytes, controller) {
      for (let start = 0; start < bytes.length; start += PIECE_BYTES) {
        // If the page has fallen behind, many small parts are waiting.
        if (start > 0 || performance.now() - lastTurn > MAX_SLICE_MS) {
          await new Promise<void>(scheduleNextTask);
          lastTurn = performance.now();
        }
        controller.enqueue(bytes.subarray(start, start + PIECE_BYTES));
      }
    },
  });
  return new Response(response.body.pipeThrough(pieces), response);
}
