export interface BridgeError {
  code: string;
  message: string;
  /** False when only the user can do something about it. */
  retryable: boolean;
}

const REMOTE_CONTROL_BRIDGE_READY_EVENT = 'quelix-remote-control-bridge-ready';
const WAIT_MS = 2500;

let isConnected = false;
let lastError: BridgeError | null = null;

/** Without an error, the last one stays until the bridge is connected. */
export function setBridgeReady(connected: boolean, error?: BridgeError | null): void {
  isConnected = connected;
  if (connected) lastError = null;
  else if (error !== undefined) lastError = error;
  const detail = { connected, error: lastError };
  window.dispatchEvent(new CustomEvent(REMOTE_CONTROL_BRIDGE_READY_EVENT, { detail }));
}

export function getLastBridgeError(): BridgeError | null {
  return lastError;
}

/** Whether the cloud knows this desktop; waits a moment for it. */
export function waitForRemoteControlBridge(timeout = WAIT_MS): Promise<boolean> {
  if (isConnected) return Promise.resolve(true);
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      window.removeEventListener(REMOTE_CONTROL_BRIDGE_READY_EVENT, look);
      resolve(isConnected);
    };
    const look = () => {
      if (isConnected || lastError?.retryable === false) end();
    };
    const timer = setTimeout(end, timeout);
    window.addEventListener(REMOTE_CONTROL_BRIDGE_READY_EVENT, look);
  });
}
