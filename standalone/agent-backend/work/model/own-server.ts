import type { ModelConfig } from '#api/backend.ts';
import { isRecord } from '#api/json.ts';
import { say } from '../../../texts/index.ts';
import { isOllama } from './ollama.ts';
import { patientFetch } from './providers.ts';

const PATIENCE_MS = 3000;
/** Enough for everyday tasks, and not too much for most computers. In tokens. */
const GOOD_ROOM = 32_000;

interface Kind {
  /** Where it says how many tokens the loaded model takes at once. */
  path: string;
  read(answer: unknown, model: string): unknown;
  /** Loads the model, for servers that say nothing before. */
  load?: string;
  /** How the user gives the model more. */
  advice: Parameters<typeof say>[0];
}

const OLLAMA: Kind = {
  path: '/api/ps',
  read: (answer, model) =>
    listIn(answer, 'models').find(({ name }) => name === model || name === `${model}:latest`)
      ?.context_length,
  load: '/api/generate',
  advice: 'Set "Context length" to {count} or more in Ollama\'s settings.',
};
const STARTED_BY_HAND = 'Start its server with a context of {count} tokens or more.';
const OPENAI_LIKE: Kind = {
  path: '/v1/models',
  read: (answer, model) => listIn(answer, 'data').find(({ id }) => id === model)?.max_model_len,
  advice: STARTED_BY_HAND,
};

/** By the names of their platforms. */
const KINDS: Record<string, Kind> = {
  lmstudio: {
    path: '/api/v1/models',
    read(answer, model) {
      const found = listIn(answer, 'models').find(({ key }) => key === model);
      const [loaded] = listIn(found, 'loaded_instances');
      return isRecord(loaded?.config) ? loaded.config.context_length : null;
    },
    advice: 'Load it in LM Studio with a "Context Length" of {count} or more.',
  },
  'llama.cpp': {
    path: '/props',
    read(answer) {
      const settings = isRecord(answer) && answer.default_generation_settings;
      return isRecord(settings) ? settings.n_ctx : null;
    },
    advice: STARTED_BY_HAND,
  },
  vllm: OPENAI_LIKE,
  sglang: OPENAI_LIKE,
};

/** A server that the user has set up, and whose models may have little room. */
export interface OwnServer {
  /**
   * Returns how many tokens a question and its answer may have together, or null if the server
   * doesn't say.
   */
  findRoom(signal: AbortSignal): Promise<number | null>;
  /** How the user gives the model more room. */
  advice: string;
}

export function findOwnServer(config: ModelConfig): OwnServer | null {
  const kind = isOllama(config) ? OLLAMA : KINDS[config.model_platform];
  if (!kind) return null;
  const { api_url = '', api_key, model_type = '' } = config;

  async function ask(path: string, options: RequestInit): Promise<unknown> {
    const fetch = await patientFetch();
    const headers = api_key ? { Authorization: `Bearer ${api_key}` } : undefined;
    const response = await fetch(new URL(api_url).origin + path, { headers, ...options });
    return response.ok ? response.json() : null;
  }
  async function look(signal: AbortSignal): Promise<number | null> {
    const limit = AbortSignal.any([signal, AbortSignal.timeout(PATIENCE_MS)]);
    const room = kind?.read(await ask(kind.path, { signal: limit }), model_type);
    return typeof room === 'number' && room > 0 ? room : null;
  }
  return {
    advice: say(kind.advice, { count: GOOD_ROOM }),
    async findRoom(signal) {
      try {
        const room = await look(signal);
        if (room || !kind.load) return room;
        const body = JSON.stringify({ model: model_type });
        await ask(kind.load, { method: 'POST', body, signal });
        return await look(signal);
      } catch {
        // If the server is down, the question itself will say so.
        return null;
      }
    },
  };
}

function listIn(answer: unknown, field: string): Record<string, unknown>[] {
  const list = isRecord(answer) ? answer[field] : null;
  return Array.isArray(list) ? list.filter(isRecord) : [];
}
