/*
 * Registers the desktop over a socket to the cloud, passes each command that arrives to the
 * CommandHandler and sends its answer back. take() sorts the frames: 'connected' reports readiness
 * and starts a catch-up, which flushes the outbox and then queues the commands waiting in the
 * inbox. Commands that arrive during a catch-up join the same queue instead of running at once.
 * Errors and closings end up in the readiness state, and the returned function stops the queue
 * along with the socket.
 */
import { REMOTE_COMMAND_TYPES, type RemoteCommand } from '#api/remote-control.ts';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { cloudSocketAddress } from '#page/foundation/requests/cloud.ts';
import { GrowingPause } from '#page/foundation/requests/growing-pause.ts';
import { type Frame, openLiveSocket } from '#page/foundation/requests/live-socket.ts';
import type { CommandHandler } from './command-handler.ts';
import type { CommandInbox } from './command-inbox.ts';
import { resolveDesktopInstanceId } from './desktop-instance-id.ts';
import { type BridgeError, setBridgeReady } from './readiness.ts';
import type { ResultOutbox } from './result-outbox.ts';

interface BridgeOptions {
  token: string;
  commands: CommandHandler;
  outbox: Pick<ResultOutbox, 'flush'>;
  inbox: Pick<CommandInbox, 'pending'>;
  /** Queues the messages that an earlier page has left with the backend. */
  restoreMessages(): Promise<void>;
  openSocket?: typeof openLiveSocket;
}

const TRACE = '[RemoteControlBridge][RC-TRACE]';
const POLICY_VIOLATION = 1008;
/** Spreads the reconnections of desktops that lost the cloud at the same moment. */
const SPREAD_MS = 1000;
/**
 * A WebSocket's close() throws if the reason takes more than 123 bytes, and 120 ASCII characters
 * stay below that.
 */
const LONGEST_REASON = 120;

/**
 * Registers this desktop with the cloud, and carries out the commands of other devices. Returns a function
 * that stops it.
 */
export function startBridge({
  token,
  commands,
  outbox,
  inbox,
  restoreMessages,
  openSocket = openLiveSocket,
}: BridgeOptions): () => void {
  let instanceId = '';
  /**
   * Each connection begins one. Until it ends, arriving commands count as ones that waited for the desktop.
   */
  let catchUps = 0;
  let backlog = Promise.resolve();
  let isStopped = false;

  // Begins as not ready and without an error, whatever an earlier bridge has left there.
  setBridgeReady(false, null);
  const socket = openSocket({
    name: 'RemoteControlBridge',
    // Has to finish before subscribe() is called, because it sets the instanceId that is sent
    // there.
    async address() {
      instanceId = await resolveDesktopInstanceId();
      return cloudSocketAddress('/api/v1/remote-control/bridge/subscribe');
    },
    subscribe: () => ({
      type: 'subscribe',
      desktop_instance_id: instanceId,
      auth_token: token,
      app_version: 'dev',
      capabilities: { bridge_version: 1, commands: REMOTE_COMMAND_TYPES },
    }),
    // Reads the token anew for each ping, so a token renewed since the start is the one that goes
    // out.
    ping: () => ({ type: 'ping', auth_token: getAuthStore().token }),
    onFrame: take,
    // Returns true only for a policy violation, which is also reported as not retryable.
    onClose({ code, reason }) {
      console.log(`${TRACE} bridge ws closed`, { code, reason });
      if (code !== POLICY_VIOLATION) {
        setBridgeReady(false);
        return false;
      }
      const message = reason || 'Remote control bridge registration was rejected by policy.';
      setBridgeReady(false, { code: 'bridge_policy_rejected', message, retryable: false });
      return true;
    },
    pause: new GrowingPause(3000, 30_000, SPREAD_MS),
  });

  function take(frame: Frame): void {
    switch (frame.type) {
      case 'connected':
        console.log(`${TRACE} bridge registered on server`);
        socket.succeeded();
        setBridgeReady(true);
        // Not awaited: the bridge already counts as ready, and live commands may come in while
        // this runs.
        void catchUp();
        break;
      case 'error':
        refused(readError(frame));
        break;
      case 'auth_expired':
      case 'revoke_bridge':
        setBridgeReady(false);
        socket.close();
        getAuthStore().expireToken(token);
        break;
      case 'remote_command': {
        const command = frame.command as RemoteCommand | undefined;
        // Without an id there would be nothing to acknowledge, so the frame is dropped.
        if (!command?.id) return;
        if (catchUps > 0) carryOutLater(command);
        else void carryOut(command);
      }
    }
  }

  function refused(error: BridgeError): void {
    console.error('[RemoteControlBridge] Bridge registration rejected', error);
    setBridgeReady(false, error);
    if (!error.retryable) socket.close(1000, error.code.slice(0, LONGEST_REASON));
  }

  async function catchUp(): Promise<void> {
    // A count rather than a flag, because a reconnection can start a second catch-up during the
    // first. When one of two ends, 1 is left and arriving commands are still queued.
    catchUps += 1;
    try {
      await outbox.flush();
      for (const command of await inbox.pending()) carryOutLater(command);
    } catch (error) {
      // A failure ends only the fetching. What is already queued is still awaited, and the count
      // still goes down, or live commands would be queued for good.
      console.error('[RemoteControlBridge] Durable Inbox reconciliation failed', error);
    }
    await backlog;
    catchUps -= 1;
    if (isStopped) return;
    await restoreMessages().catch((error) =>
      console.error('[RemoteControlBridge] Durable follow-up reconciliation failed', error),
    );
  }

  /** In the order in which they were sent. */
  function carryOutLater(command: RemoteCommand): void {
    backlog = backlog.then(async () => {
      // Another user may have signed in. The cloud delivers the command again.
      if (!isStopped) await carryOut(command, true);
    });
  }

  async function carryOut(command: RemoteCommand, isBacklog = false): Promise<void> {
    const { id: command_id, type } = command;
    console.log(`${TRACE} command received`, { command_id, type });
    const onReceived = () => void socket.send({ type: 'command_delivered', command_id });
    const ack = await commands.handle(command, { isBacklog, onReceived });
    // The result is blanked here to keep it out of the log; the frame below carries it.
    console.log(`${TRACE} sending ack`, { command_id, ...ack, result: undefined });
    // If this gets lost, the cloud delivers the command again and gets the same answer.
    socket.send({ type: 'command_ack', command_id, ...ack });
  }

  return () => {
    // Holds back the queued commands, which check this when their turn comes. One that is already
    // being handled runs on.
    isStopped = true;
    socket.close();
    setBridgeReady(false);
  };
}

/**
 * Fills in what the frame lacks. A code that is no string or is empty becomes 'bridge_error',
 * which is retryable; without a flag of its own, only 'device_owner_mismatch' is not.
 */
function readError({ code, message, retryable }: Frame): BridgeError {
  const known = typeof code === 'string' && code ? code : 'bridge_error';
  return {
    code: known,
    message:
      typeof message === 'string' && message
        ? message
        : 'Remote control bridge registration failed.',
    retryable: typeof retryable === 'boolean' ? retryable : known !== 'device_owner_mismatch',
  };
}
