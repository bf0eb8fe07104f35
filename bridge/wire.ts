/**
 * How calls, answers and notices travel between page and host: as JSON text in which bytes and
 * absent list elements survive.
 */

/** The function that the host puts on the page's global object; the page script takes it away. */
export const HOST_BINDING = 'quelixHostCall';
/** The page script's function that takes what the host sends. */
export const PAGE_RECEIVER = 'quelixReceive';

export interface CallMessage {
  /** Absent when no answer is awaited. */
  id?: number;
  name: string;
  parameters: unknown[];
}

export type HostMessage =
  | { answerTo: number; value: unknown }
  | { answerTo: number; error: string }
  | { notice: string; payload: unknown[] };

// A blank in front keeps the marks apart from any key that our records use.
const BYTES = ' bytes';
const ABSENT = ' absent';

export function encode(message: CallMessage | HostMessage): string {
  return JSON.stringify(message, function (this: Record<string, unknown>, key, value: unknown) {
    // The element itself: a Node buffer has already turned into a record in `value`.
    const original = this[key];
    if (original instanceof Uint8Array) return { [BYTES]: toBase64(original) };
    if (value === undefined && Array.isArray(this)) return { [ABSENT]: true };
    return value;
  });
}

export function decode(text: string): unknown {
  return JSON.parse(text, (_key, value: unknown) => {
    if (typeof value !== 'object' || value === null) return value;
    if (BYTES in value) return fromBase64(String(value[BYTES]));
    return ABSENT in value ? undefined : value;
  });
}

function toBase64(bytes: Uint8Array): string {
  // One call takes a limited number of arguments.
  const step = 0x8000;
  let binary = '';
  for (let start = 0; start < bytes.length; start += step) {
    const part = bytes.subarray(start, start + step) as unknown as number[];
    // Many times faster than spreading them.
    binary += String.fromCharCode.apply(null, part);
  }
  return btoa(binary);
}

function fromBase64(text: string): Uint8Array {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index += 1) bytes[index] = binary.charCodeAt(index);
  return bytes;
}
