import { Readable } from 'node:stream';

/** A code of the protocol's library. */
export const CONNECTION_CLOSED = -32000;

/**
 * Ends a request whose answer can't come any more because its stream was cut. The protocol's library would wait for it
 * until the request times out.
 */
export function endIfCut(response: Response, request: unknown): Response {
  const { body, headers } = response;
  const isStream = headers.get('content-type')?.startsWith('text/event-stream');
  if (!body || !isStream || typeof request !== 'string') return response;
  const { id } = JSON.parse(request);
  if (id === undefined) return response;

  async function* parts(stream: ReadableStream<Uint8Array>) {
    // The library asks such a server for what it has missed.
    let canGoOn = false;
    try {
      for await (const part of stream) {
        canGoOn ||= /^id:/m.test(Buffer.from(part).toString());
        yield part;
      }
    } catch {
      // The connection was lost.
    }
    const error = { code: CONNECTION_CLOSED, message: 'Connection closed' };
    // The client ignores this if the answer has come already.
    const end = `\n\ndata: ${JSON.stringify({ jsonrpc: '2.0', id, error })}\n\n`;
    if (!canGoOn) yield Buffer.from(end);
  }
  const whole = Readable.toWeb(Readable.from(parts(body)));
  return new Response(whole as ReadableStream<Uint8Array>, response);
}
