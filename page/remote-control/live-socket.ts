import { isRecord } from '#api/json.ts';

export type Frame = Record<string, unknown>;

interface LiveSocketOptions {
  /** For the log. */
  name: string;
  /** Asked for again with each connection. */
  address(): Promise<string>;
  /** The first frame: it says who connects. */
  subscribe(): Frame;
  ping?(): Frame;
  onFrame(frame: Frame): void;
  /** The connection was lost, or refused. Returns whether that is final. */
  onClose(event: Pick<CloseEvent, 'code' | 'reason'>): boolean;
  /** How long to wait after so many connections that came to nothing, in milliseconds. */
  retryDelay(failures: number): number;
}

export interface LiveSocket {
  /** Returns false when there is no connection: the frame is lost then. */
  send(frame: Frame): boolean;
  /** The connection serves its purpose, so the next failure counts as the first. */
  succeeded(): void;
  /** Closes it permanently. */
  close(code?: number, reason?: string): void;
}

const PING_MS = 30_000;

/** A socket to the cloud that reconnects by itself. */
export function openLiveSocket(options: LiveSocketOptions): LiveSocket {
  const { name, address, subscribe, ping = () => ({ type: 'ping' }) } = options;
  let socket: WebSocket | null = null;
  let pings: ReturnType<typeof setInterval> | undefined;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let failures = 0;
  let isOver = false;

  async function connect(): Promise<void> {
    try {
      const url = await address();
      if (isOver) return;
      follow(new WebSocket(url));
    } catch (error) {
      console.error(`[${name}] websocket setup failed`, error);
      retryLater();
    }
  }

  function follow(opened: WebSocket): void {
    socket = opened;
    opened.onopen = () => {
      send(subscribe());
      pings = setInterval(() => send(ping()), PING_MS);
    };
    opened.onmessage = ({ data }) => {
      const frame = parse(data);
      if (frame) options.onFrame(frame);
      else console.warn(`[${name}] Invalid message`);
    };
    opened.onerror = () => opened.close();
    opened.onclose = ({ code, reason }) => {
      clearInterval(pings);
      if (isOver || socket !== opened) return;
      socket = null;
      isOver = options.onClose({ code, reason });
      retryLater();
    };
  }

  function retryLater(): void {
    if (isOver) return;
    retry = setTimeout(connect, options.retryDelay(failures));
    failures += 1;
  }

  function send(frame: Frame): boolean {
    if (socket?.readyState !== WebSocket.OPEN) return false;
    socket.send(JSON.stringify(frame));
    return true;
  }

  void connect();
  return {
    send,
    succeeded: () => {
      failures = 0;
    },
    close(code, reason) {
      isOver = true;
      clearInterval(pings);
      clearTimeout(retry);
      socket?.close(code, reason);
      socket = null;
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
