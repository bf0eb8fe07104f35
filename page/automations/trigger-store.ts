import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

/** The state of the connection that reports executions. */
export type ConnectionStatus = 'disconnected' | 'connecting' | 'connected' | 'unhealthy';

interface TriggerStore {
  wsConnectionStatus: ConnectionStatus;
  /** Null while nobody is signed in. */
  reconnect: (() => void) | null;
}

export const triggerStore = createStore<TriggerStore>()(() => ({
  wsConnectionStatus: 'disconnected',
  reconnect: null,
}));

export function useConnectionStatus(): ConnectionStatus {
  return useStore(triggerStore, (state) => state.wsConnectionStatus);
}

export function triggerReconnect(): void {
  triggerStore.getState().reconnect?.();
}
