import { authStore, getAuthStore } from '../account/auth-store.ts';
import { registerUserCache } from '../account/clear-user-data.ts';
import { getApiEnvironmentKey } from '../environment-key.ts';
import { inTurn } from '../in-turn.ts';
import { keepText, keptKeys, readKeptText } from '../kept-text.ts';
import { GrowingPause } from './growing-pause.ts';
import { isLostConnection } from './repeat-lost-request.ts';

/** Makes one request. Returns the fields for the next one, before which the user may sign out. */
type Deliver<Fields> = (id: string, fields: Fields) => Promise<unknown>;

interface OutboxOptions {
  /** Goes ahead of whatever else is waiting for the cloud. */
  isUrgent?: boolean;
  /** Whether it is given up after this failure. */
  isRefusal?: (error: unknown) => boolean;
}

interface Delivery {
  deliver: Deliver<never>;
  isRefusal: (error: unknown) => boolean;
}

const KEY_START = 'quelix:outbox:';

const deliveries = new Map<string, Delivery>();
/** What the storage has no room for. Only a reload would lose it. */
const unkept = new Map<string, object>();
/** What is on its way to the cloud, as JSON. */
const onTheWay = new Map<string, string>();
const pause = new GrowingPause(5000, 5 * 60_000);
let retry: ReturnType<typeof setTimeout> | undefined;
/** Of sending everything. */
let rounds = 0;
let hasStarted = false;

/**
 * For what must reach the cloud sooner or later, whatever happens to the connection and the page. It belongs to
 * the account that is signed in, and if necessary waits until that account signs in again.
 */
export function openOutbox<Fields extends object>(
  kind: string,
  deliver: Deliver<Fields>,
  { isUrgent = false, isRefusal = isForGood }: OutboxOptions = {},
) {
  deliveries.set(kind, { deliver, isRefusal });
  // Its code was loaded late.
  if (hasStarted) resend();
  return {
    /** Only the newest value of each field is sent. Fails if the first attempt does; others follow all the same. */
    put(id: string, fields: Fields): Promise<void> {
      const key = keyOf(kind, id);
      write(key, { ...read(key), ...fields });
      const sendThis = () => inTurn(key, () => send(key));
      // Whatever is waiting for the cloud goes first.
      const sent = retry && !isUrgent ? sendAll().then(sendThis) : sendThis();
      // Most callers don't wait for it.
      sent.catch(() => {});
      return sent;
    },
    /** What the cloud doesn't have yet. */
    find: (id: string) => read(keyOf(kind, id)) as Fields | undefined,
  };
}

/** Call this when whatever has this id is deleted. */
export function forgetUnsent(id: string): void {
  for (const kind of deliveries.keys()) write(keyOf(kind, id), {});
}

/** Call this when the page starts, after everything that puts something in when the user signs out. */
export function startOutbox(): void {
  hasStarted = true;
  // At once and not in turn, because the token is about to be gone.
  registerUserCache(() => {
    for (const key of ownKeys()) {
      if (onTheWay.get(key) !== JSON.stringify(read(key))) send(key).catch(() => {});
    }
  });
  authStore.subscribe(({ token }, before) => {
    if (token !== before.token) resend();
  });
  resend();
}

function resend(): void {
  clearTimeout(retry);
  retry = undefined;
  // A failure has planned the next attempt.
  sendAll().catch(() => {});
}

/**
 * Sends one after the other, the oldest first, because the cloud lists tasks in the order in which they arrive.
 * Fails as soon as the cloud can't be reached. A later call takes over from this one.
 */
async function sendAll(): Promise<void> {
  if (!getAuthStore().token) return;
  const own = ++rounds;
  for (const key of ownKeys().sort()) {
    if (own !== rounds) return;
    await inTurn(key, () => send(key)).catch((error) => {
      if (isLostConnection(error)) throw error;
    });
  }
}

async function send(key: string): Promise<void> {
  const [kind, id] = JSON.parse(key.slice(KEY_START.length)).slice(-2);
  const delivery = deliveries.get(kind);
  for (let fields = read(key); delivery && fields && isOwn(key); fields = read(key)) {
    const sent = JSON.stringify(fields);
    onTheWay.set(key, sent);
    try {
      settle(key, fields, await delivery.deliver(id, fields as never));
    } catch (error) {
      console.error(`Failed to update ${kind}:`, error);
      if (delivery.isRefusal(error)) settle(key, fields);
      else retry ??= setTimeout(resend, pause.next());
      throw error;
    } finally {
      if (onTheWay.get(key) === sent) onTheWay.delete(key);
    }
    pause.reset();
  }
}

/** Keeps what was put in meanwhile, and what is still to be sent. */
function settle(key: string, sent: object, left?: unknown): void {
  const fields = read(key);
  // Forgotten meanwhile.
  if (!fields) return;
  const old = new Set(Object.entries(sent).map((field) => JSON.stringify(field)));
  const newer = Object.entries(fields).filter((field) => !old.has(JSON.stringify(field)));
  write(key, { ...(left as object), ...Object.fromEntries(newer) });
}

/** Whether the cloud will never take it, for example because it was deleted on another device. */
function isForGood(error: unknown): boolean {
  const { status = 0 } = error as { status?: number };
  return !isLostConnection(error) && status < 500 && ![401, 408, 429].includes(status);
}

function read(key: string): object | undefined {
  return unkept.get(key) ?? JSON.parse(readKeptText(key) ?? 'null') ?? undefined;
}

function write(key: string, fields: object): void {
  const text = Object.keys(fields).length > 0 ? JSON.stringify(fields) : null;
  unkept.delete(key);
  if (!keepText(key, text) && text) unkept.set(key, fields);
}

function ownKeys(): string[] {
  return [...keptKeys(), ...unkept.keys()].filter(isOwn);
}

function isOwn(key: string): boolean {
  return key.startsWith(ownKeyStart());
}

function keyOf(kind: string, id: string): string {
  return ownKeyStart() + JSON.stringify([kind, id]).slice(1);
}

/** A cloud that was set up anew gives known ids to other people, so the address counts too. */
function ownKeyStart(): string {
  const { user_id, email } = getAuthStore();
  return `${KEY_START}${JSON.stringify([getApiEnvironmentKey(), user_id, email]).slice(0, -1)},`;
}
