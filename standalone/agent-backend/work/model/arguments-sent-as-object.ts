/*
 * Wraps a fetch function so that arguments sent as objects in an event stream reach the caller as
 * JSON text. The body is decoded, cut into lines, rewritten where needed and encoded again while
 * it flows; other responses are handed on as they are.
 */
import { isRecord } from '#api/json.ts';

const WITH_OBJECT = /"arguments"\s*:\s*\{/;

/** Some servers send the arguments of a call as an object. The library only takes them as text. */
export function withPlainCalls(ask: typeof fetch): typeof fetch {
  return async (address, options) => {
    const response = await ask(address, options);
    const isStream = /event-stream/.test(response.headers.get('content-type') ?? '');
    if (!response.ok || !response.body || !isStream) return response;
    let unfinished = '';
    const lines = new TransformStream<string, string>({
      transform(text, output) {
        const whole = (unfinished + text).split('\n');
        // A chunk may end in the middle of a line, so its last piece waits for the next one:
        // "a\nb" sends a and keeps b, and a following "c\n" sends bc.
        unfinished = whole.pop() ?? '';
        for (const line of whole) output.enqueue(`${withText(line)}\n`);
      },
      flush(output) {
        output.enqueue(withText(unfinished));
      },
    });
    const stream = response.body
      .pipeThrough(new TextDecoderStream() as TransformStream<Uint8Array, string>)
      .pipeThrough(lines)
      .pipeThrough(new TextEncoderStream());
    const { status, headers } = response;
    return new Response(stream, { status, headers });
  };
}

function withText(line: string): string {
  if (!line.startsWith('data:') || !WITH_OBJECT.test(line)) return line;
  try {
    // Only arguments directly under a key named function change, so the same word elsewhere in the
    // event keeps its value.
    const event = JSON.parse(line.slice('data:'.length), (key, value) =>
      key === 'function' && isRecord(value?.arguments)
        ? { ...value, arguments: JSON.stringify(value.arguments) }
        : value,
    );
    return `data: ${JSON.stringify(event)}`;
  } catch {
    return line;
  }
}
