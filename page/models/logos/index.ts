import anthropic from './anthropic.svg';
import azure from './azure.svg';
import bedrock from './bedrock.svg';
import deepseek from './deepseek.svg';
import gemini from './gemini.svg';
import grok from './grok.svg';
import ling from './ling.svg';
import lmstudio from './lmstudio.svg';
import minimax from './minimax.svg';
import mistral from './mistral.svg';
import moonshot from './moonshot.svg';
import nebius from './nebius.svg';
import ollama from './ollama.svg';
import openai from './openai.svg';
import openrouter from './openrouter.svg';
import qwen from './qwen.svg';
import sambanova from './sambanova.svg';
import vllm from './vllm.svg';
import volcengine from './volcengine.svg';
import wenxin from './wenxin.svg';
import zai from './zai.svg';

/** Addresses of pictures, by the catalogue's ids. */
export const PROVIDER_ICONS: Partial<Record<string, string>> = {
  gemini,
  openai,
  'codex-subscription': openai,
  anthropic,
  grok,
  ModelArk: volcengine,
  'tongyi-qianwen': qwen,
  'z.ai': zai,
  moonshot,
  minimax,
  deepseek,
  'samba-nova': sambanova,
  mistral,
  openrouter,
  'aws-bedrock': bedrock,
  'aws-bedrock-converse': bedrock,
  azure,
  ernie: wenxin,
  nebius,
  'ant-ling': ling,
  'openai-compatible-model': openai,
  ollama,
  vllm,
  lmstudio,
};

/** Black pictures, which need a light background. */
export const MONOCHROME_LOGOS: ReadonlySet<string | undefined> = new Set([
  anthropic,
  grok,
  lmstudio,
  moonshot,
  nebius,
  ollama,
  openai,
  openrouter,
  zai,
]);
