import { buildSettings } from '#page/foundation/build-settings.ts';
import type { english } from '#page/locales/index.ts';

export type SettingText = `setting.${keyof (typeof english)['setting'] & string}`;

/** An additional field of a provider's form, stored with its record and sent with every request. */
interface ProviderExtraField {
  key: string;
  label: SettingText;
  /** The initial value. */
  value: string;
  secret?: boolean;
}

/** A model provider that the user has a key for, or a subscription. */
export interface CloudProviderEntry {
  /** Stored records and the agent backend know the provider by it, so it must not change. */
  id: string;
  name: string;
  /** Empty where the user must enter one. */
  apiHost: string;
  externalConfig?: ProviderExtraField[];
  /** Where the provider lists its models, below its host. */
  modelsEndpoint?: string;
  websiteUrl?: string;
  authMode?: 'oauth_subscription';
}

export const CODEX_SUBSCRIPTION_ID = 'codex-subscription';
/** It also takes the credentials of an AWS account in place of a key. */
export const BEDROCK_CONVERSE_ID = 'aws-bedrock-converse';

const BEDROCK_CREDENTIALS: ProviderExtraField[] = [
  { key: 'region_name', label: 'setting.region', value: 'us-east-1' },
  { key: 'aws_access_key_id', label: 'setting.access-key-id', value: '', secret: true },
  { key: 'aws_secret_access_key', label: 'setting.secret-access-key', value: '', secret: true },
  { key: 'aws_session_token', label: 'setting.session-token-optional', value: '', secret: true },
];

const AZURE_DEPLOYMENT: ProviderExtraField[] = [
  { key: 'api_version', label: 'setting.api-version', value: '' },
  { key: 'azure_deployment_name', label: 'setting.deployment-name', value: '' },
];

const ENTRIES: CloudProviderEntry[] = [
  {
    id: 'gemini',
    name: 'Gemini',
    apiHost: 'https://generativelanguage.googleapis.com/v1beta/openai/',
  },
  { id: 'openai', name: 'OpenAI', apiHost: 'https://api.openai.com/v1' },
  {
    id: CODEX_SUBSCRIPTION_ID,
    name: 'Codex Subscription',
    apiHost: '',
    authMode: 'oauth_subscription',
  },
  { id: 'anthropic', name: 'Anthropic', apiHost: 'https://api.anthropic.com' },
  { id: 'grok', name: 'Grok', apiHost: 'https://api.x.ai/v1' },
  {
    id: 'ModelArk',
    name: 'ModelArk',
    apiHost: 'https://ark.ap-southeast.bytepluses.com/api/v3',
  },
  {
    id: 'tongyi-qianwen',
    name: 'Qwen',
    apiHost: 'https://dashscope.aliyuncs.com/compatible-mode/v1',
  },
  { id: 'z.ai', name: 'Z.ai', apiHost: 'https://api.z.ai/api/coding/paas/v4/' },
  { id: 'moonshot', name: 'Moonshot', apiHost: 'https://api.moonshot.ai/v1' },
  { id: 'minimax', name: 'Minimax', apiHost: 'https://api.minimax.io/v1' },
  { id: 'deepseek', name: 'Deepseek', apiHost: 'https://api.deepseek.com' },
  { id: 'samba-nova', name: 'SambaNova', apiHost: 'https://api.sambanova.ai/v1' },
  { id: 'mistral', name: 'Mistral', apiHost: 'https://api.mistral.ai' },
  { id: 'openrouter', name: 'OpenRouter', apiHost: 'https://openrouter.ai/api/v1' },
  {
    id: 'aws-bedrock',
    name: 'AWS Bedrock',
    apiHost: 'https://bedrock-mantle.us-east-1.api.aws/v1',
  },
  {
    id: BEDROCK_CONVERSE_ID,
    name: 'AWS Bedrock Converse',
    apiHost: 'https://bedrock-runtime.us-east-1.amazonaws.com',
    externalConfig: BEDROCK_CREDENTIALS,
  },
  { id: 'azure', name: 'Azure', apiHost: '', externalConfig: AZURE_DEPLOYMENT },
  { id: 'ernie', name: 'Ernie', apiHost: 'https://qianfan.baidubce.com/v2' },
  // No certain address is known for OrcaRouter and Ant Ling. A wrong one would receive the user's key.
  { id: 'orcarouter', name: 'OrcaRouter', apiHost: '', modelsEndpoint: '/models' },
  {
    id: 'nebius',
    name: 'Nebius Token Factory',
    apiHost: 'https://api.tokenfactory.nebius.com/v1',
    modelsEndpoint: '/models',
    websiteUrl: 'https://docs.tokenfactory.nebius.com/quickstart',
  },
  { id: 'ant-ling', name: 'Ant Ling', apiHost: '', modelsEndpoint: '/models' },
  { id: 'openai-compatible-model', name: 'OpenAI Compatible', apiHost: '' },
];

/** The providers available in this build, in the order of every list. */
export const CLOUD_MODEL_PROVIDERS = ENTRIES.filter(
  ({ authMode }) => !authMode || buildSettings.isCodexSubscriptionEnabled,
);

export function isSubscription({ authMode }: Pick<CloudProviderEntry, 'authMode'>): boolean {
  return authMode === 'oauth_subscription';
}
