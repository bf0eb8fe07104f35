import { isRecord } from '#api/json.ts';
import type { GrowingPause } from './growing-pause.ts';

export type Frame = Record<string, unknown>;

interface LiveSocketOptions {
  /** For the log. */
  name: string;
  /** Called for each connection. */
  address(): string | Promise<string>;
  /** The first frame, which says who connects. */
  subscribe(): Frame;
  ping?(): Frame;
  pingMs?: number;
  onFrame(frame: Frame): void;
  /** The connection was lost, or refused. Returns whether that is final. */
  onClose(event: Pick<CloseEvent, 'code' | 'reason'>): boolean;
  /** Between a failed connection and the next. */
  pause: Pick<GrowingPause, 'next' | 'reset'>;
}

export interface LiveSocket {
  /** Returns false if there is no connection, in which case the frame is lost. */
  send(frame: Frame): boolean;
  /** Call this once the connection has proved useful: the next failure then counts as the first. */
  succeeded(): void;
  /** Connects again, even after a final end. */
  reconnect(): void;
  /** Closes it until `reconnect` is called. */
  close(code?: number, reason?: string): void;
}

const PING_MS = 30_000;
const GOING_AWAY = 1001;

/** A socket to the cloud that reconnects by itself. */
export function openLiveSocket(options: LiveSocketOptions): LiveSocket {
  const { name, address, subscribe, pause } = options;
  const { ping = () => ({ type: 'ping' }), pingMs = PING_MS } = options;
  let socket: WebSocket | null = null;
  let pings: ReturnType<typeof setInterval> | undefined;
  let retry: ReturnType<typeof setTimeout> | undefined;
  /** Replaced to invalidate a connection attempt that is under way. */
  let attempt = {};

  async function connect(): Promise<void> {
    const current = attempt;
    try {
      const url = await address();
      if (current === attempt) follow(new WebSocket(url));
    } catch (error) {
      if (current !== attempt) return;
      console.error(`[${name}] websocket setup failed`, error);
      retryLater();
    }
  }

  function follow(opened: WebSocket): void {
    socket = opened;
    opened.onopen = () => {
      send(subscribe());
      pings = setInterval(() => send(ping()), pingMs);
    };
    opened.onmessage = ({ data }) => {
      if (socket !== opened) return;
      const frame = parse(data);
      if (frame) options.onFrame(frame);
      else console.warn(`[${name}] Invalid message`);
    };
    opened.onerror = () => opened.close();
    opened.onclose = ({ code, reason }) => {
      if (socket !== opened) return;
      clearInterval(pings);
      socket = null;
      const current = attempt;
      const isFinal = options.onClose({ code, reason });
      if (isFinal) followPage(false);
      else if (current === attempt) retryLater();
    };
  }

  function retryLater(): void {
    retry = setTimeout(connect, pause.next());
  }

  function send(frame: Frame): boolean {
    if (socket?.readyState !== WebSocket.OPEN) return false;
    socket.send(JSON.stringify(frame));
    return true;
  }

  function disconnect(code?: number, reason?: string): void {
    attempt = {};
    clearInterval(pings);
    clearTimeout(retry);
    const closing = socket;
    socket = null;
    closing?.close(code, reason);
  }

  /**
   * Browsers keep a page that the user has left, frozen, in case the user comes back. With an open socket it
   * would seem to be at work.
   */
  function followPage(isWanted: boolean): void {
    const change = isWanted ? 'addEventListener' : 'removeEventListener';
    globalThis[change]?.('pagehide', leave);
    globalThis[change]?.('pageshow', comeBack);
  }

  function leave(): void {
    const isConnected = socket !== null;
    disconnect();
    if (isConnected) options.onClose({ code: GOING_AWAY, reason: '' });
  }

  function comeBack(event: Event): void {
    // The first time it is shown, it has just connected.
    if ((event as PageTransitionEvent).persisted) void connect();
  }

  followPage(true);
  void connect();
  return {
    send,
    succeeded: () => pause.reset(),
    reconnect() {
      disconnect();
      pause.reset();
      followPage(true);
      void connect();
    },
    close(code, reason) {
      followPage(false);
      disconnect(code, reason);
    },
  };
}

function parse(data: unknown): Frame | null {
  try {
    const frame = JSON.parse(String(data));
    return isRecord(frame) ? frame : null;
  } catch {
    return null;
  }
}
