import { isRecord } from '#api/json.ts';

/** A model server that users run on their own computer. */
export interface LocalModelPlatform {
  /** Stored records and the agent backend know the platform by it, so it must not change. */
  id: string;
  name: string;
  defaultEndpoint: string;
  /** Where it lists its models, if it does. */
  models?: { fetchPath: string; parse(answer: unknown): string[] };
}

export const OLLAMA_ID = 'ollama';
export const LLAMA_CPP_ID = 'llama.cpp';

/** In the order of every list. */
export const LOCAL_MODEL_PLATFORMS: LocalModelPlatform[] = [
  {
    id: OLLAMA_ID,
    name: 'Ollama',
    defaultEndpoint: 'http://localhost:11434/v1',
    models: { fetchPath: '/api/tags', parse: (answer) => textsIn(answer, 'models', 'name') },
  },
  { id: 'vllm', name: 'vLLM', defaultEndpoint: 'http://localhost:8000/v1' },
  { id: 'sglang', name: 'SGLang', defaultEndpoint: 'http://localhost:30000/v1' },
  { id: 'lmstudio', name: 'LM Studio', defaultEndpoint: 'http://localhost:1234/v1' },
  {
    id: LLAMA_CPP_ID,
    name: 'LLaMA.cpp',
    defaultEndpoint: 'http://localhost:8080/v1',
    models: { fetchPath: '/v1/models', parse: (answer) => textsIn(answer, 'data', 'id') },
  },
];

/** The given field of each item in one of the answer's lists, without duplicates or missing texts. */
function textsIn(answer: unknown, list: string, field: string): string[] {
  const items = isRecord(answer) ? answer[list] : undefined;
  if (!Array.isArray(items)) return [];
  const texts = items.flatMap((item) => (isRecord(item) ? item[field] : undefined));
  return [...new Set(texts.filter((text): text is string => typeof text === 'string' && !!text))];
}
