import { useQuery } from '@tanstack/react-query';
import { isRecord } from '#api/json.ts';
import { withoutRequestPath } from '#api/model-address.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { stripV1Suffix } from '../catalogue/endpoints.ts';
import type { LocalModelPlatform } from '../catalogue/local-platforms.ts';
import type { CloudProviderEntry } from '../catalogue/providers.ts';
import { askServer, KeptFromWebPages } from './ask-server.ts';

/** Models of one maker, by their whole ids. */
export interface ProviderModelGroup {
  provider: string;
  models: string[];
}

/** A provider's models: fetched when the user asks for them, and remembered until sign-out. */
export function useProviderModels(
  { id, modelsEndpoint = '' }: CloudProviderEntry,
  { apiHost, apiKey }: { apiHost: string; apiKey: string },
) {
  const { data, isFetching, error, refetch } = useQuery({
    queryKey: ['provider-models', id],
    queryFn: () => fetchProviderModelGroups(apiHost, modelsEndpoint, apiKey),
    enabled: false,
    gcTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  const reason = error && (error.message || translate('setting.failed-to-fetch-models'));
  return {
    groups: data ?? [],
    loading: isFetching,
    error: isFetching ? null : reason,
    refresh: () => void refetch(),
  };
}

/**
 * The models on a local server: fetched when its panel opens, when its address has changed, and when the user
 * returns to the window. An address that is still being typed isn't asked.
 */
export function useLocalModels(platform: LocalModelPlatform, endpoint: string, isTyping: boolean) {
  const address = stripV1Suffix(endpoint || platform.defaultEndpoint);
  const { data, isFetching, error, refetch } = useQuery({
    queryKey: ['local-models', platform.id, address],
    queryFn: () => fetchLocalModels(platform, address),
    enabled: platform.models !== undefined && !isTyping,
    retry: false,
  });
  return {
    // The models of a server that no longer answers can't be chosen.
    models: (!error && data) || [],
    loading: isFetching,
    error: isFetching ? null : (error?.message ?? null),
    refresh: () => void (platform.models && refetch()),
  };
}

async function fetchProviderModelGroups(
  endpoint: string,
  path: string,
  apiKey: string,
): Promise<ProviderModelGroup[]> {
  if (!apiKey) throw new Error(translate('setting.models-api-key-required'));
  const response = await askServer(withoutRequestPath(endpoint).replace(/\/+$/, '') + path, {
    Authorization: `Bearer ${apiKey}`,
    Accept: 'application/json',
  });
  if (!response.ok) {
    const { status, statusText } = response;
    throw new Error(translate('setting.models-fetch-failed', { status, statusText }).trim());
  }
  const answer: unknown = await response.json();
  const list = isRecord(answer) && Array.isArray(answer.data) ? answer.data : [];
  return groupModels(list.flatMap((model) => (isChatModel(model) ? model.id : [])));
}

/** Providers also list models for images, speech and embeddings, which can't chat. */
const OTHER_KINDS = /embed|rerank|whisper|tts|moderation|dall-e|image|flux|sdxl/i;

function isChatModel(model: unknown): model is { id: string } {
  return (
    isRecord(model) && typeof model.id === 'string' && !!model.id && !OTHER_KINDS.test(model.id)
  );
}

/** Grouped by the part before the first slash. */
function groupModels(ids: string[]): ProviderModelGroup[] {
  const groups = new Map<string, string[]>();
  for (const id of [...new Set(ids)].sort((one, other) => one.localeCompare(other))) {
    const provider = id.slice(0, Math.max(0, id.indexOf('/'))) || 'other';
    groups.set(provider, [...(groups.get(provider) ?? []), id]);
  }
  return [...groups]
    .map(([provider, models]) => ({ provider, models }))
    .sort((one, other) => one.provider.localeCompare(other.provider));
}

async function fetchLocalModels(
  { name, models }: LocalModelPlatform,
  address: string,
): Promise<string[]> {
  try {
    const response = await askServer(address + models?.fetchPath);
    if (!response.ok) throw new Error(`Failed: ${response.status}`);
    return models?.parse(await response.json()) ?? [];
  } catch (error) {
    console.error(`Failed to fetch ${name} models:`, error);
    if (error instanceof KeptFromWebPages) throw error;
    throw new Error(translate('setting.failed-to-fetch-provider-models', { provider: name }));
  }
}

/** LLaMA.cpp's status until its model is loaded. */
const LOADING = 503;
const LOADING_LIMIT_MS = 10 * 60_000;
const PROBE_INTERVAL_MS = 1000;

/** Waits while the server loads its model. Throws the reason if it can't be used. */
export async function checkLlamaCppHealth(endpoint: string, signal: AbortSignal): Promise<void> {
  const end = Date.now() + LOADING_LIMIT_MS;
  while (true) {
    const status = await askServer(`${stripV1Suffix(endpoint)}/v1/health`).then(
      (response) => (response.ok ? 'ready' : response.status),
      (error) => {
        if (error instanceof KeptFromWebPages) throw error;
        return 'away';
      },
    );
    signal.throwIfAborted();
    if (status === 'ready') return;
    if (status !== LOADING || Date.now() > end) {
      throw new Error(translate('setting.llama-health-check-failed'));
    }
    await new Promise((resolve) => setTimeout(resolve, PROBE_INTERVAL_MS));
  }
}
