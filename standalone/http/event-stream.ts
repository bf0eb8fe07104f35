/*
 * Turns a function that sends events into a streaming HTTP response. The stream calls `run` as
 * soon as it is created, and the response is returned while `run` may still be waiting for its
 * next event. Two things can report that the client has left, the request's signal and the
 * cancelled body, and both abort the same controller. That controller then stops the heartbeat,
 * cuts waits short and turns further sends into no-ops, but `run` has to return by itself.
 */
import { setTimeout as sleep } from 'node:timers/promises';

/**
 * Becomes one block of lines in the stream, see `format`.
 */
export interface ServerEvent {
  /**
   * Browsers treat an event without a name as `message`.
   */
  event?: string;
  /**
   * 0 is a valid id and is sent. Only a missing one is left out.
   */
  id?: string | number;
  data?: unknown;
  /** Text that already is JSON, instead of `data`. */
  json?: string;
}

export interface OpenStream {
  /** Aborts when the client disconnects. */
  signal: AbortSignal;
  /** Resolves early when the client disconnects. */
  wait(ms: number): Promise<void>;
}

/**
 * Has to be shorter than the idle timeout of whatever stands between service and client.
 */
const KEEP_ALIVE_MS = 15_000;

/** Streams server-sent events until `run` is done. */
export function eventStream(
  request: Request,
  run: (send: (event: ServerEvent) => void, stream: OpenStream) => void | Promise<void>,
): Response {
  // Joins both signs of a disconnect, so that the code below has to watch only one signal.
  const gone = new AbortController();
  request.signal.addEventListener('abort', () => gone.abort(), { once: true });
  const encoder = new TextEncoder();
  const body = new ReadableStream<Uint8Array>({
    async start(controller) {
      // Doesn't wait for the client: what it hasn't read yet piles up in the stream's queue.
      const send = (event: ServerEvent) => {
        // Adding to a stream that was cancelled throws, which would otherwise surface in `run` as
        // an error of its own.
        if (!gone.signal.aborted) controller.enqueue(encoder.encode(format(event)));
      };
      // Proxies and browsers close connections on which nothing happens.
      const stayAlive = () => controller.enqueue(encoder.encode(': keep-alive\n\n'));
      // Sent at once, so that the client receives something before the first event. A line that
      // starts with a colon is a comment, which clients skip.
      stayAlive();
      const heartbeat = setInterval(stayAlive, KEEP_ALIVE_MS);
      // `run` may go on for a while after the client has left, and a heartbeat in that time would
      // throw inside the timer, where nothing catches it.
      gone.signal.addEventListener('abort', () => clearInterval(heartbeat));
      // An aborted sleep rejects. This is swallowed, so a loop in `run` has to check `signal`
      // after each wait to notice the disconnect.
      const wait = (ms: number) => sleep(ms, undefined, { signal: gone.signal }).catch(() => {});
      try {
        await run(send, { signal: gone.signal, wait });
        // A cancelled stream is closed already, and closing it again would throw.
        if (!gone.signal.aborted) controller.close();
      } catch (error) {
        // The status and headers may have been sent by now, so a failure can only break off the
        // stream. After a disconnect there is nobody to tell, and the error is dropped.
        if (!gone.signal.aborted) controller.error(error);
      } finally {
        // Also needed without a disconnect: a heartbeat on a closed stream would throw.
        clearInterval(heartbeat);
      }
    },
    // Called when the reader of the body gives up, which need not abort the request's signal.
    cancel: () => gone.abort(),
  });
  return new Response(body, {
    headers: { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-store' },
  });
}

/**
 * The default is computed only if `json` is missing, so text that already is JSON isn't encoded
 * twice. Such text must not contain line breaks, because only its first line would carry the
 * `data:` prefix. `JSON.stringify` as used here produces none.
 */
function format({ event, id, data, json = JSON.stringify(data) }: ServerEvent): string {
  // `{ event: 'step', id: 0, data: { a: 1 } }` gives the lines `event: step`, `id: 0` and `data:
  // {"a":1}`. Missing parts become false or undefined and are filtered out below. The id survives
  // even as 0, because the text `id: 0` is what gets tested.
  const lines = [event && `event: ${event}`, id !== undefined && `id: ${id}`, `data: ${json}`];
  // The empty line at the end is what makes the client deliver the event.
  return `${lines.filter(Boolean).join('\n')}\n\n`;
}
