/*
 * Keeps a live connection to the cloud's executions and mirrors its state in triggerStore.
 * openLiveSocket runs the connection, while the code here supplies the address, the subscribe and
 * ping frames and the pause before a retry. Every frame passes through receive, which updates the
 * status, and then goes to the caller's take. A refusal ends the automatic attempts until the
 * reconnect function in the store is called.
 */
import type { ExecutionFrame } from '#api/automations.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { cloudGet, cloudSocketAddress } from '#page/foundation/requests/cloud.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { openLiveSocket } from '#page/foundation/requests/live-socket.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { type ConnectionStatus, triggerStore } from '../trigger-store.ts';

const PATH = '/api/v1/execution/subscribe';
const PING_MS = 120_000;
const PONG_LIMIT_MS = 10_000;
/** A connection that has just broken often breaks again at once. */
const SETTLING_MS = 5000;
const QUICK_RETRIES = 5;
const SLOW_RETRY_MS = 60_000;
const CLOSED_BY_PAGE = 1000;
const REFUSED = 1008;

export interface ExecutionSocket {
  send(frame: Record<string, unknown>): void;
  stop(): void;
}

/** Subscribes to the user's executions, and reconnects for as long as necessary. */
export function openExecutionSocket(
  token: string,
  take: (frame: ExecutionFrame) => void,
): ExecutionSocket {
  // Made once per subscription, so that every reconnect subscribes under the same session id.
  const sessionId = uniqueId();
  const quickPause = new GrowingPause(1000);
  let isRefused = false;
  let isStopped = false;
  let pongTimer: ReturnType<typeof setTimeout> | undefined;

  // Each change of status also cancels the pong timer, or a late timeout could mark a connection
  // as unhealthy that has answered since.
  const setStatus = (wsConnectionStatus: ConnectionStatus) => {
    clearTimeout(pongTimer);
    triggerStore.setState({ wsConnectionStatus });
  };
  const getStatus = () => triggerStore.getState().wsConnectionStatus;

  const socket = openLiveSocket({
    name: 'ExecutionSubscription',
    address() {
      setStatus('connecting');
      return cloudSocketAddress(PATH);
    },
    subscribe: () => ({ type: 'subscribe', session_id: sessionId, auth_token: token }),
    pingMs: PING_MS,
    // Without any pong, a ping at 0 seconds makes the status unhealthy at 10, and the next ping at
    // 120 reconnects.
    ping() {
      // The last ping had no answer either, so the connection is dead even if the browser keeps it open.
      if (getStatus() === 'unhealthy') reconnect();
      else pongTimer = setTimeout(() => setStatus('unhealthy'), PONG_LIMIT_MS);
      return { type: 'ping' };
    },
    onFrame: (frame) => receive(frame as unknown as ExecutionFrame),
    onClose({ code, reason }) {
      setStatus('disconnected');
      // Some refusals show only in the reason, such as code 1006 with 'Unauthorized'. Returning
      // true keeps the socket from retrying.
      const isFinal = code === REFUSED || /auth/i.test(reason);
      if (isFinal) void refused();
      return isFinal;
    },
    pause: {
      next() {
        const pause = quickPause.next();
        // The count includes the pause just taken. The fifth failure gives 0 and is still quick;
        // the sixth gives 1, shows the notice and waits a minute; later ones wait as long in
        // silence.
        const slowRetries = quickPause.failures - QUICK_RETRIES;
        if (slowRetries <= 0) return SETTLING_MS + pause;
        if (slowRetries === 1) toast.error(translate('triggers.listener-connection-lost'));
        return SLOW_RETRY_MS;
      },
      reset: () => quickPause.reset(),
    },
  });

  function receive(frame: ExecutionFrame): void {
    switch (frame.type) {
      case 'connected':
      case 'heartbeat':
      case 'pong':
        socket.succeeded();
        setStatus('connected');
        break;
      case 'error': {
        const { message = '' } = frame;
        console.error('[ExecutionSubscription] Server error:', message);
        toast.error(translate('triggers.listener-error', { message }));
        // Other errors are shown, but the connection stays.
        if (!/authentication/i.test(message)) break;
        disconnect();
        void refused();
      }
    }
    take(frame);
  }

  /** Only the user can start a new attempt. */
  async function refused(): Promise<void> {
    // Set before the request, so that a network that returns meanwhile doesn't reconnect.
    isRefused = true;
    // If the token has expired, the answer to a request makes the user sign in again.
    await cloudGet('/api/v1/user/me').catch(() => {});
    // The request may have led to a sign-out that stopped the subscription, and then the notice
    // would be pointless.
    if (!isStopped) toast.error(translate('triggers.listener-sign-in-failed'));
  }

  function disconnect(): void {
    socket.close(CLOSED_BY_PAGE, 'Client disconnect');
    setStatus('disconnected');
  }

  function reconnect(): void {
    isRefused = false;
    socket.reconnect();
  }

  // Saves the rest of a pause that can last a minute.
  const networkIsBack = () => {
    if (getStatus() === 'disconnected' && !isRefused) reconnect();
  };

  triggerStore.setState({ reconnect });
  window.addEventListener('online', networkIsBack);
  return {
    send: socket.send,
    stop() {
      // Comes first, so that a refusal still waiting for its answer stays silent.
      isStopped = true;
      window.removeEventListener('online', networkIsBack);
      triggerStore.setState({ reconnect: null });
      disconnect();
    },
  };
}
