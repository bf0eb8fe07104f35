import type { ExecutionFrame } from '#api/automations.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { cloudSocketAddress } from '#page/foundation/requests/cloud.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { type ConnectionStatus, triggerStore } from '../trigger-store.ts';

const PATH = '/api/v1/execution/subscribe';
const FIRST_CONNECTION_MS = 100;
const MANUAL_CONNECTION_MS = 200;
const PING_MS = 120_000;
const PONG_LIMIT_MS = 10_000;
/** Connections that break tend to break again right away. */
const SETTLING_MS = 5000;
const FIRST_RETRY_MS = 1000;
const QUICK_RETRIES = 5;
const SLOW_RETRY_MS = 60_000;
const CLOSED_BY_PAGE = 1000;
const REFUSED = 1008;

export interface ExecutionSocket {
  send(frame: object): void;
  stop(): void;
}

/** Subscribes to the user's executions, and reconnects for as long as necessary. */
export function openExecutionSocket(
  token: string,
  take: (frame: ExecutionFrame) => void,
): ExecutionSocket {
  const sessionId = uniqueId();
  let socket: WebSocket | null = null;
  let retries = 0;
  let isRefused = false;
  let connectTimer: ReturnType<typeof setTimeout> | undefined;
  let pingTimer: ReturnType<typeof setInterval> | undefined;
  let pongTimer: ReturnType<typeof setTimeout> | undefined;

  const setStatus = (wsConnectionStatus: ConnectionStatus) =>
    triggerStore.setState({ wsConnectionStatus });
  const send = (frame: object) => {
    if (socket?.readyState === WebSocket.OPEN) socket.send(JSON.stringify(frame));
  };

  function connectIn(delay: number): void {
    clearTimeout(connectTimer);
    connectTimer = setTimeout(connect, delay);
  }

  async function connect(): Promise<void> {
    const timer = connectTimer;
    setStatus('connecting');
    const address = await cloudSocketAddress(PATH);
    if (timer !== connectTimer) return;
    const opened = new WebSocket(address);
    socket = opened;
    opened.onopen = () => {
      retries = 0;
      isRefused = false;
      send({ type: 'subscribe', session_id: sessionId, auth_token: token });
      pingTimer = setInterval(ping, PING_MS);
    };
    opened.onmessage = ({ data }) => receive(data);
    opened.onerror = () => setStatus('unhealthy');
    opened.onclose = ({ code, reason }) => {
      forget();
      if (code === REFUSED || /auth/i.test(reason) || isRefused) {
        toast.error(translate('triggers.listener-sign-in-failed'));
      } else retry();
    };
  }

  function ping(): void {
    // Nothing has come since the last one: the connection is dead, whatever the browser believes.
    if (triggerStore.getState().wsConnectionStatus === 'unhealthy') {
      reconnect();
      return;
    }
    send({ type: 'ping' });
    clearTimeout(pongTimer);
    pongTimer = setTimeout(() => setStatus('unhealthy'), PONG_LIMIT_MS);
  }

  function receive(data: unknown): void {
    let frame: ExecutionFrame;
    try {
      frame = JSON.parse(String(data));
    } catch (error) {
      console.error('[ExecutionSubscription] Failed to parse message:', error);
      return;
    }
    switch (frame?.type) {
      case 'connected':
      case 'heartbeat':
      case 'pong':
        clearTimeout(pongTimer);
        setStatus('connected');
        break;
      case 'error': {
        const { message = '' } = frame;
        console.error('[ExecutionSubscription] Server error:', message);
        toast.error(translate('triggers.listener-error', { message }));
        if (!/authentication/i.test(message)) break;
        isRefused = true;
        socket?.close();
      }
    }
    if (frame?.type) take(frame);
  }

  function retry(): void {
    if (retries === QUICK_RETRIES) toast.error(translate('triggers.listener-connection-lost'));
    connectIn(
      retries < QUICK_RETRIES ? SETTLING_MS + FIRST_RETRY_MS * 2 ** retries : SLOW_RETRY_MS,
    );
    retries += 1;
  }

  function forget(): void {
    socket = null;
    clearInterval(pingTimer);
    clearTimeout(pongTimer);
    setStatus('disconnected');
  }

  function disconnect(): void {
    clearTimeout(connectTimer);
    connectTimer = undefined;
    if (socket) {
      socket.onclose = null;
      socket.onerror = null;
      socket.onmessage = null;
      socket.close(CLOSED_BY_PAGE, 'Client disconnect');
    }
    retries = 0;
    forget();
  }

  function reconnect(): void {
    disconnect();
    connectIn(MANUAL_CONNECTION_MS);
  }

  /** The network is back. */
  const comeBack = () => {
    if (!socket && !isRefused) reconnect();
  };

  triggerStore.setState({ reconnect });
  window.addEventListener('online', comeBack);
  connectIn(FIRST_CONNECTION_MS);
  return {
    send,
    stop() {
      window.removeEventListener('online', comeBack);
      triggerStore.setState({ reconnect: null });
      disconnect();
    },
  };
}
