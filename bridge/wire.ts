/**
 * Encodes calls, answers and notices between page and host as JSON text that preserves bytes and
 * missing list elements.
 */

/** The host's function on the page's global object. The page script removes it. */
export const HOST_BINDING = 'quelixHostCall';
/** The page script's function that receives the host's messages. */
export const PAGE_RECEIVER = 'quelixReceive';

export interface CallMessage {
  /** Absent when no answer is expected. */
  id?: number;
  name: string;
  parameters: unknown[];
}

export type HostMessage =
  | { answerTo: number; value: unknown }
  | { answerTo: number; error: string }
  | { notice: string; payload: unknown[] };

/** Where a part of a long message belongs. */
export interface PartPlace {
  message: number;
  index: number;
  count: number;
}

// The leading space keeps these apart from the keys of our records.
const BYTES = ' bytes';
const ABSENT = ' absent';

export function encode(message: CallMessage | HostMessage): string {
  return JSON.stringify(message, function (this: Record<string, unknown>, key, value: unknown) {
    // `value` would already be a plain record for a Node buffer.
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
  // The number of arguments per call is limited.
  const step = 0x8000;
  let binary = '';
  for (let start = 0; start < bytes.length; start += step) {
    const part = bytes.subarray(start, start + step) as unknown as number[];
    // Many times faster than spread syntax.
    binary += String.fromCharCode.apply(null, part);
  }
  return btoa(binary);
}

export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index += 1) bytes[index] = binary.charCodeAt(index);
  return bytes;
}
