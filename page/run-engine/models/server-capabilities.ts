/*
 * Asks the cloud which optional features it offers and keeps the parsed answer in a store for the
 * page. A good answer is reused for a minute, and callers that ask during a request share it.
 * After a failed request the connector gateway counts as disabled, and the next call tries again.
 */
import { createStore } from 'zustand/vanilla';
import type { ServerCapabilities } from '#api/cloud.ts';
import { asRecord, stringOf } from '#page/foundation/json-value.ts';
import { cloudGet } from '#page/foundation/requests/cloud.ts';

const CAPABILITIES_FRESH_MS = 60_000;

/** Optional features of the user's cloud service. */
export interface ServerCapabilitiesStore {
  capabilities: ServerCapabilities;
  status: 'idle' | 'loading' | 'ready' | 'error';
  /**
   * Epoch milliseconds of the last finished attempt, failed ones included; 0 before the first.
   */
  lastFetchedAt: number;
  /** Stays until a request succeeds. */
  error: string | null;
  /** Never fails. If the request does, the features count as unavailable. */
  fetchCapabilities(force?: boolean): Promise<ServerCapabilities>;
  isConnectorGatewayEnabled(): boolean;
}

let capabilitiesFetchInFlight: Promise<ServerCapabilities> | undefined;

export const serverCapabilitiesStore = createStore<ServerCapabilitiesStore>()((set, get) => ({
  capabilities: withoutGateway('not_loaded'),
  status: 'idle',
  lastFetchedAt: 0,
  error: null,

  async fetchCapabilities(force = false) {
    const { status, capabilities, lastFetchedAt } = get();
    // Only a `ready` answer can be fresh, so an error is retried at the next call. An answer
    // 59,999 ms old is reused, one of 60,000 ms isn't.
    const isFresh = status === 'ready' && Date.now() - lastFetchedAt < CAPABILITIES_FRESH_MS;
    if (!force && isFresh) return capabilities;
    // Even a forced call joins a request under way. Clearing the promise when it settles lets a
    // later call ask anew.
    capabilitiesFetchInFlight ??= ask().finally(() => {
      capabilitiesFetchInFlight = undefined;
    });
    return capabilitiesFetchInFlight;

    async function ask() {
      set({ status: 'loading' });
      try {
        const answer = await cloudGet('/api/v1/server/capabilities');
        set({ capabilities: parseServerCapabilities(answer), status: 'ready', error: null });
      } catch (failure) {
        const error = (failure as Error).message || 'Failed to load server capabilities';
        set({ capabilities: withoutGateway('capability_request_failed'), status: 'error', error });
      }
      set({ lastFetchedAt: Date.now() });
      return get().capabilities;
    }
  },
  isConnectorGatewayEnabled: () => get().capabilities.features.connector_gateway.enabled,
}));

export const getServerCapabilitiesStore = serverCapabilitiesStore.getState;

/**
 * Only a literal `true` enables the gateway; `1` or `'true'` leaves it disabled. `web_search`
 * appears only when the cloud says `false` outright, and otherwise the key is absent.
 */
export function parseServerCapabilities(answer: unknown): ServerCapabilities {
  const features = asRecord(asRecord(answer).features);
  const gateway = asRecord(features.connector_gateway);
  return {
    features: {
      connector_gateway: {
        enabled: gateway.enabled === true,
        provider: stringOf(gateway.provider) ?? null,
        reason: stringOf(gateway.reason) ?? null,
      },
      ...(asRecord(features.web_search).enabled === false && { web_search: { enabled: false } }),
    },
  };
}

function withoutGateway(reason: string): ServerCapabilities {
  return { features: { connector_gateway: { enabled: false, provider: null, reason } } };
}
