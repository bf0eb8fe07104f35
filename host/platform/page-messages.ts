import { encode, type HostMessage, PAGE_RECEIVER, type PartPlace } from '#bridge/wire.ts';
import { ignoreGone } from './ignore-gone.ts';
import type { Caller } from './page-frames.ts';

/** The browser quits when it receives more than 100 MB at once, and longer parts hold the page up. */
const PART_LENGTH = 1_000_000;
const PART_ATTEMPTS = 10;

let longMessages = 0;

/** Sends an answer to the page script, which may be gone. */
export function answerPage(caller: Caller, message: HostMessage): void {
  void send(caller, encode(message));
}

/** Returns null unless the message is long and takes several parts. */
function send(caller: Caller, text: string): Promise<void> | null {
  if (text.length > PART_LENGTH) return sendInParts(caller, text);
  ignoreGone(caller(`globalThis.${PAGE_RECEIVER}?.(${JSON.stringify(text)})`));
  return null;
}

async function sendInParts(caller: Caller, text: string): Promise<void> {
  longMessages += 1;
  const message = longMessages;
  const count = Math.ceil(text.length / PART_LENGTH);
  for (let index = 0; index < count; index += 1) {
    const start = index * PART_LENGTH;
    const part = JSON.stringify(text.slice(start, start + PART_LENGTH));
    const place: PartPlace = { message, index, count };
    const expression = `globalThis.${PAGE_RECEIVER}?.(${part}, ${JSON.stringify(place)})`;
    if (!(await isPartTaken(caller, expression))) return;
  }
}

/** A busy browser sometimes refuses a long text with "Internal error", and takes it the next time. */
async function isPartTaken(caller: Caller, expression: string): Promise<boolean> {
  for (let attempt = 0; attempt < PART_ATTEMPTS; attempt += 1) {
    try {
      await caller(expression);
      return true;
    } catch (error) {
      // The page is gone.
      if (!String(error).includes('Internal error')) return false;
    }
  }
  return false;
}

/** Sends notices so that none overtakes a long one. */
export class PageNotices {
  /** Resolves when the page has the last notice. Null unless that waits for a long one. */
  private last: Promise<void> | null = null;

  constructor(private readonly caller: Caller) {}

  send(notice: string, payload: unknown[]): void {
    const text = encode({ notice, payload });
    const sendText = () => send(this.caller, text);
    const sent = this.last ? this.last.then(sendText) : sendText();
    const last = sent?.then(() => {
      if (this.last === last) this.last = null;
    });
    this.last = last ?? null;
  }

  async allSent(): Promise<void> {
    await this.last;
  }
}
