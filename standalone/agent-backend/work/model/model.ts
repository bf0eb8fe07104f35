import type { AssistantModelMessage, FinishReason, LanguageModel, ModelMessage } from 'ai';
import type { ModelConfig } from '#api/backend.ts';
import { say } from '../../../texts/index.ts';
import type { Tool } from '../tools/tool.ts';
import { explainFailure } from './failures.ts';
import { connectProvider } from './providers.ts';
import { withoutThoughts, withoutThoughtsSoFar } from './thoughts.ts';

export interface Question {
  instructions: string;
  messages: ModelMessage[];
  tools: Record<string, Tool>;
  signal: AbortSignal;
  /** Receives the incomplete arguments of a call while the model is writing them. */
  onCall?(tool: string, json: string): void;
  /**
   * Called for every few letters that the model writes, with a function that returns the text so far. It
   * is empty again if the model has to begin anew.
   */
  onText?(read: () => string): void;
}

export interface ToolCall {
  id: string;
  name: string;
  input: unknown;
}

export interface Answer {
  /** Goes back to the model with the next question. Includes its thoughts. */
  message: AssistantModelMessage;
  text: string;
  calls: ToolCall[];
  /** Whether the service withheld the answer, or the end of it. */
  isFiltered?: boolean;
  /** For both the question and the answer, if the model reports it. */
  tokens: number;
}

/** An answer with this text and these calls. */
export function messageOf(text: string, calls: ToolCall[]): AssistantModelMessage {
  return {
    role: 'assistant',
    content: [
      ...(text ? [{ type: 'text' as const, text }] : []),
      ...calls.map(({ id, name, input }) => ({
        type: 'tool-call' as const,
        toolCallId: id,
        toolName: name,
        input,
      })),
    ],
  };
}

export interface Model {
  name: string;
  /** Agents take turns in asking the same service. */
  service: string;
  /** Asks once. Throws `ModelFailed` if there is no answer. */
  ask(question: Question): Promise<Answer>;
}

/** Returns null if the settings name no service. */
export async function connectModel(
  config: ModelConfig & { thinking_effort?: string },
): Promise<Model | null> {
  const provider = await connectProvider(config);
  if (!provider) return null;
  const { model_platform, model_type, api_url, api_key: key } = config;
  const name = model_type || say('The model');
  let effort = config.thinking_effort;

  async function ask(question: Question): Promise<Answer> {
    const onText = (read: () => string) =>
      question.onText?.(() => withoutThoughtsSoFar(read(), name));
    try {
      return await askProvider(provider as LanguageModel, { ...question, onText }, effort);
    } catch (error) {
      // Stopping the run can cause any kind of error here.
      question.signal.throwIfAborted();
      onText(() => '');
      const failure = await explainFailure(error, { model: name, key });
      const isAboutEffort = effort && failure.refused && /effort|reasoning/i.test(failure.reason);
      if (!isAboutEffort) throw failure;
      // Not every model knows this setting.
      effort = undefined;
      return ask(question);
    }
  }
  return { name, service: api_url || model_platform, ask };
}

/** Marks what the service should keep for the next question. Only Anthropic's needs to be told. */
const KEPT = { anthropic: { cacheControl: { type: 'ephemeral' } } };

/** Each provider only reads its own options. */
function optionsFor(effort: string) {
  return {
    model: { reasoningEffort: effort },
    anthropic: { effort },
    bedrock: { reasoningConfig: { maxReasoningEffort: effort } },
  };
}

async function askProvider(
  model: LanguageModel,
  { instructions, messages, tools, signal, onCall, onText }: Question,
  effort: string | undefined,
): Promise<Answer> {
  const { jsonSchema, streamText, tool } = await import('ai');
  // The tools have no `execute`, because each call is written down before it is carried out.
  const callable = Object.entries(tools).map(([name, { description, schema }]) => [
    name,
    tool({ description, inputSchema: jsonSchema(schema) }),
  ]);
  const result = streamText({
    model,
    system: { role: 'system', content: instructions, providerOptions: KEPT },
    messages: messages.map((message, index) =>
      index === messages.length - 1 ? { ...message, providerOptions: KEPT } : message,
    ),
    tools: Object.fromEntries(callable),
    abortSignal: signal,
    maxRetries: 0,
    ...(effort && { providerOptions: optionsFor(effort) }),
    // The loop below throws the error.
    onError() {},
  });
  const inputs = new Map<string, { tool: string; json: string }>();
  let written = '';
  for await (const part of result.fullStream) {
    if (part.type === 'error') throw part.error;
    if (part.type === 'abort') throw new Error('The request was ended');
    if (part.type === 'text-delta') {
      written += part.text;
      onText?.(() => written);
    }
    if (part.type === 'tool-input-start') inputs.set(part.id, { tool: part.toolName, json: '' });
    const input = part.type === 'tool-input-delta' && inputs.get(part.id);
    if (!input) continue;
    input.json += part.delta;
    onCall?.(input.tool, input.json);
  }
  const { messages: said } = await result.response;
  const parts = said
    .flatMap(({ role, content }) => (role === 'assistant' && Array.isArray(content) ? content : []))
    .map((part) => (part.type === 'text' ? { ...part, text: withoutThoughts(part.text) } : part))
    .filter((part) => part.type !== 'text' || part.text);
  const usage = await result.usage;
  const text = withoutThoughts(await result.text);
  // Words with which the model itself refuses are an answer.
  const end = (await result.rawFinishReason) === 'stop' ? 'stop' : await result.finishReason;
  const note = text && noteOn(end);
  return {
    message: { role: 'assistant', content: parts },
    text: note ? `${text}\n\n${note}` : text,
    isFiltered: end === 'content-filter',
    calls: (await result.toolCalls).map(({ toolCallId, toolName, input }) => ({
      id: toolCallId,
      name: toolName,
      input,
    })),
    tokens: usage.totalTokens ?? (usage.inputTokens ?? 0) + (usage.outputTokens ?? 0),
  };
}

function noteOn(end: FinishReason): string {
  if (end === 'length') return say('(The model had no room to finish this answer.)');
  if (end === 'content-filter')
    return say('(The service withheld the rest of this answer because of its content rules.)');
  return '';
}
