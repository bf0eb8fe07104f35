import type { ModelConfig } from '#api/backend.ts';
import { isRecord } from '#api/json.ts';
import { say } from '../../../texts/index.ts';
import { withTimeLimit } from '../../time-limit.ts';
import { isOllama } from './ollama.ts';
import { patientFetch } from './providers.ts';

const PATIENCE_MS = 3000;
/** Enough for everyday tasks, and not too much for most computers. In tokens. */
export const GOOD_WINDOW = 32_000;

interface Kind {
  /** Where it says how many tokens the loaded model takes at once. */
  pages: Page[];
  /** Loads the model, for servers that say nothing before. */
  load?: string;
  /** How the user gives the model more. */
  advice: Parameters<typeof say>[0];
}

type Page = [path: string, read: (answer: unknown, model: string) => unknown];

const LOADED_BY_OLLAMA: Page = [
  '/api/ps',
  (answer, model) =>
    listIn(answer, 'models').find(({ name }) => name === model || name === `${model}:latest`)
      ?.context_length,
];
const LOADED_BY_LM_STUDIO: Page = [
  '/api/v1/models',
  (answer, model) => {
    const found = listIn(answer, 'models').find(({ key }) => key === model);
    const [loaded] = listIn(found, 'loaded_instances');
    return isRecord(loaded?.config) ? loaded.config.context_length : null;
  },
];
const LLAMA_PROPERTIES: Page = [
  '/props',
  (answer) => {
    const settings = isRecord(answer) && answer.default_generation_settings;
    return isRecord(settings) ? settings.n_ctx : null;
  },
];
const MODEL_LIST: Page = [
  '/v1/models',
  (answer, model) => listIn(answer, 'data').find(({ id }) => id === model)?.max_model_len,
];

const STARTED_BY_HAND = 'Start its server with a context of {count} tokens or more.';
const OLLAMA: Kind = {
  pages: [LOADED_BY_OLLAMA],
  load: '/api/generate',
  advice:
    'Set "Context length" to {count} or more in Ollama\'s settings, or start it with OLLAMA_CONTEXT_LENGTH={size}.',
};
/** By the names of their platforms. */
const KINDS: Record<string, Kind> = {
  lmstudio: {
    pages: [LOADED_BY_LM_STUDIO],
    advice: 'Load it in LM Studio with a "Context Length" of {count} or more.',
  },
  'llama.cpp': { pages: [LLAMA_PROPERTIES], advice: STARTED_BY_HAND },
  vllm: { pages: [MODEL_LIST], advice: STARTED_BY_HAND },
  sglang: { pages: [MODEL_LIST], advice: STARTED_BY_HAND },
};
const ANY: Kind = {
  pages: [LOADED_BY_OLLAMA, LOADED_BY_LM_STUDIO, LLAMA_PROPERTIES, MODEL_LIST],
  advice: STARTED_BY_HAND,
};

function kindOf(config: ModelConfig): Kind | undefined {
  const { model_platform, api_url = '' } = config;
  if (isOllama(config)) return OLLAMA;
  const isAny = model_platform === 'openai-compatible-model' && api_url.startsWith('http:');
  return isAny ? ANY : KINDS[model_platform];
}

/** A server that the user has set up, and whose models may have a small context window. */
export interface OwnServer {
  /**
   * Returns how many tokens a question and its answer may have together, or null if the server
   * doesn't say.
   */
  findContextWindow(signal: AbortSignal): Promise<number | null>;
  /** Call this if it takes fewer tokens than it says. */
  correct(contextWindow: number): void;
  /** How the user gives the model a larger one. */
  advice: string;
}

/** Nobody encrypts what stays in their own network, and no service on the internet goes without. */
export function isOwnServer(url: string): boolean {
  return /^http:/i.test(url.trim());
}

export function findOwnServer(config: ModelConfig): OwnServer | null {
  const kind = kindOf(config);
  if (!kind) return null;
  const { api_url = '', api_key, model_type = '', model_config_dict } = config;
  const address = api_url.replace(/(\/v1)?\/*$/, '');

  /** Returns null if the server doesn't know the address. */
  async function ask(path: string, options: RequestInit): Promise<unknown> {
    const fetch = await patientFetch();
    const headers = api_key ? { Authorization: `Bearer ${api_key}` } : undefined;
    const response = await fetch(address + path, { headers, ...options });
    return response.ok ? response.json() : null;
  }

  /** Returns undefined if the server has none of the pages. */
  async function read(pages: Page[], signal: AbortSignal): Promise<number | null | undefined> {
    const limit = withTimeLimit(signal, PATIENCE_MS);
    const windows = await Promise.all(
      pages.map(async ([path, find]) => {
        const answer = await ask(path, { signal: limit });
        const contextWindow = find(answer, model_type);
        if (answer === null) return undefined;
        return typeof contextWindow === 'number' && contextWindow > 0 ? contextWindow : null;
      }),
    );
    return windows.find(Boolean) ?? windows.find((one) => one === null);
  }

  /** Returns the same. */
  async function look({ pages, load }: Kind, signal: AbortSignal) {
    const contextWindow = await read(pages, signal);
    if (contextWindow !== null || !load) return contextWindow;
    const options = { num_ctx: model_config_dict?.num_ctx };
    const body = JSON.stringify({ model: model_type, options });
    await ask(load, { method: 'POST', body, signal });
    return read(pages, signal);
  }

  let contextWindow: ReturnType<typeof look> | undefined;
  return {
    advice: say(kind.advice, { count: GOOD_WINDOW, size: String(GOOD_WINDOW) }),
    async findContextWindow(signal) {
      // If the server is down, the question itself will say so.
      contextWindow ??= look(kind, signal).catch(() => undefined);
      const found = await contextWindow;
      // Some servers load a model only when it is asked.
      if (found === null) contextWindow = undefined;
      return found ?? null;
    },
    correct(real) {
      contextWindow = Promise.resolve(real);
    },
  };
}

function listIn(answer: unknown, field: string): Record<string, unknown>[] {
  const list = isRecord(answer) ? answer[field] : null;
  return Array.isArray(list) ? list.filter(isRecord) : [];
}
