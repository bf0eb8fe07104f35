/*
 * Holds the fixed tables of model providers and local model servers, each with an ID and a display
 * name. The cloud list is filtered once, when the module loads, so a later change of the setting
 * doesn't reach it.
 */
import { settings } from '#page/foundation/settings.ts';

/** A model provider with an API key, or a model server on this computer. */
export interface ProviderEntry {
  id: string;
  name: string;
  /**
   * Marks an entry that is used through a subscription sign-in. The filter tests only whether it
   * is present, so every entry that has it disappears while the Codex subscription is disabled.
   */
  authMode?: 'oauth_subscription';
}

export const CODEX_SUBSCRIPTION_ID = 'codex-subscription';

/**
 * Filtering keeps this order, so it is also the order of the exported list.
 */
const ENTRIES: ProviderEntry[] = [
  { id: 'gemini', name: 'Gemini' },
  { id: 'openai', name: 'OpenAI' },
  { id: CODEX_SUBSCRIPTION_ID, name: 'Codex Subscription', authMode: 'oauth_subscription' },
  { id: 'anthropic', name: 'Anthropic' },
  { id: 'grok', name: 'Grok' },
  { id: 'ModelArk', name: 'ModelArk' },
  { id: 'tongyi-qianwen', name: 'Qwen' },
  { id: 'z.ai', name: 'Z.ai' },
  { id: 'moonshot', name: 'Moonshot' },
  { id: 'minimax', name: 'Minimax' },
  { id: 'deepseek', name: 'Deepseek' },
  { id: 'samba-nova', name: 'SambaNova' },
  { id: 'mistral', name: 'Mistral' },
  { id: 'openrouter', name: 'OpenRouter' },
  { id: 'aws-bedrock', name: 'AWS Bedrock' },
  { id: 'aws-bedrock-converse', name: 'AWS Bedrock Converse' },
  { id: 'azure', name: 'Azure' },
  { id: 'ernie', name: 'Ernie' },
  { id: 'orcarouter', name: 'OrcaRouter' },
  { id: 'nebius', name: 'Nebius Token Factory' },
  { id: 'ant-ling', name: 'Ant Ling' },
  { id: 'openai-compatible-model', name: 'OpenAI Compatible' },
];

/** The providers available in this build. */
export const CLOUD_MODEL_PROVIDERS = ENTRIES.filter(
  ({ authMode }) => !authMode || settings.isCodexSubscriptionEnabled,
);

/**
 * Unlike the cloud list, this one doesn't depend on a setting.
 */
export const LOCAL_MODEL_PLATFORMS: ProviderEntry[] = [
  { id: 'ollama', name: 'Ollama' },
  { id: 'vllm', name: 'vLLM' },
  { id: 'sglang', name: 'SGLang' },
  { id: 'lmstudio', name: 'LM Studio' },
  { id: 'llama.cpp', name: 'LLaMA.cpp' },
];
