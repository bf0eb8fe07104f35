import { setTimeout as sleep } from 'node:timers/promises';
import type { AssistantModelMessage, LanguageModel, ModelMessage } from 'ai';
import type { ModelConfig } from '#api/backend.ts';
import { say } from '../../../texts/index.ts';
import type { Tool } from '../tools/tool.ts';
import { connectProvider, WebPageAnswered } from './providers.ts';
import { withoutKey } from './without-key.ts';

const RETRY_AFTER_MS = [1000, 4000, 15_000];
const LONGEST_WAIT_MS = 60_000;

export interface Question {
  instructions: string;
  messages: ModelMessage[];
  tools: Record<string, Tool>;
  /** The answer must not call any tool. */
  wantsWords?: boolean;
  signal: AbortSignal;
  /** Receives the incomplete arguments of a call while the model is writing them. */
  onCall?(tool: string, json: string): void;
  /** Called before the question is repeated after a failure. */
  onRetry?(reason: string): void;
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
  ask(question: Question): Promise<Answer>;
}

interface FailureDetails {
  refused?: ModelFailed['refused'];
  /** What the user can change in the model's settings. */
  advice?: string;
}

/** A failure that repeating the question can't fix. The message is for the user. */
export class ModelFailed extends Error {
  /** What the service refused: the question's length, or the question itself. */
  readonly refused: 'length' | 'question' | null;
  /** The settings that the user should check. */
  readonly settings?: 'models';

  constructor(
    /** The message without the advice. */
    readonly reason: string,
    { refused = null, advice = '' }: FailureDetails = {},
  ) {
    super(`${reason} ${advice}`.trim());
    this.refused = refused;
    if (advice) this.settings = 'models';
  }
}

/**
 * Returns null if the settings name no service. The model repeats a question after a temporary
 * failure, once for each entry in `waitsMs`.
 */
export async function connectModel(
  config: ModelConfig & { thinking_effort?: string },
  waitsMs = RETRY_AFTER_MS,
): Promise<Model | null> {
  const provider = await connectProvider(config);
  if (!provider) return null;
  const name = config.model_type || say('The model');
  const { thinking_effort: effort, api_key: key } = config;

  return {
    name,
    async ask(question) {
      for (let attempt = 0; ; attempt++) {
        try {
          return await askOnce(provider, question, effort);
        } catch (error) {
          // Stopping the run can cause any kind of error here.
          question.signal.throwIfAborted();
          const failure = await explain(error, name);
          const reason = withoutKey(failure.reason, key);
          const wait = waitsMs[attempt];
          if (!failure.isPassing || wait === undefined) throw new ModelFailed(reason, failure);
          question.onRetry?.(reason);
          const { signal } = question;
          await sleep(Math.max(wait, failure.retryAfterMs), undefined, { signal }).catch(() =>
            signal.throwIfAborted(),
          );
        }
      }
    },
  };
}

async function askOnce(
  model: LanguageModel,
  { instructions, messages, tools, wantsWords, signal, onCall }: Question,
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
    system: instructions,
    messages,
    tools: Object.fromEntries(callable),
    ...(wantsWords && { toolChoice: 'none' }),
    abortSignal: signal,
    maxRetries: 0,
    ...(effort && { providerOptions: { model: { reasoningEffort: effort } } }),
    // The loop below throws the error.
    onError() {},
  });
  const inputs = new Map<string, { tool: string; json: string }>();
  for await (const part of result.fullStream) {
    if (part.type === 'error') throw part.error;
    if (part.type === 'abort') throw new Error('The request was ended');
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
  const isCut = text && (await result.finishReason) === 'length';
  return {
    message: { role: 'assistant', content: parts },
    text: isCut ? `${text}\n\n${say('(The model had no room to finish this answer.)')}` : text,
    calls: (await result.toolCalls).map(({ toolCallId, toolName, input }) => ({
      id: toolCallId,
      name: toolName,
      input,
    })),
    tokens: usage.totalTokens ?? (usage.inputTokens ?? 0) + (usage.outputTokens ?? 0),
  };
}

const END_OF_THOUGHTS = '</think>';

/**
 * Many services include the model's thoughts in its answer, some of them without the opening tag.
 */
function withoutThoughts(text: string): string {
  const end = text.lastIndexOf(END_OF_THOUGHTS);
  if (end >= 0) return text.slice(end + END_OF_THOUGHTS.length).trim();
  return text.trimStart().startsWith('<think>') ? '' : text.trim();
}

interface Failure extends FailureDetails {
  reason: string;
  /** Whether repeating the question may help. */
  isPassing: boolean;
  retryAfterMs: number;
}

const TOO_LONG = /context.{0,20}(length|window|size)|too (long|many tokens)|maximum.{0,30}tokens/i;

async function explain(error: unknown, model: string): Promise<Failure> {
  const { APICallError } = await import('ai');
  const passing = { isPassing: true, retryAfterMs: 0 };
  if (error instanceof WebPageAnswered) {
    return {
      ...passing,
      isPassing: false,
      reason: say('The address of {model} is that of a web page, not of a service for programs.', {
        model,
      }),
      advice: say('Complete it in Settings > Models.'),
    };
  }
  // When the connection breaks, the error still has the status 200.
  if (!APICallError.isInstance(error) || error.statusCode === 200) {
    return {
      ...passing,
      reason: say('{model} broke off its answer: {reason}', { model, reason: reasonOf(error) }),
    };
  }
  const { statusCode, isRetryable, message, responseBody = '', responseHeaders } = error;
  if (statusCode === undefined) {
    const { host } = new URL(error.url);
    return {
      ...passing,
      reason: say("{model} can't be reached at {host} ({reason}).", {
        model,
        host,
        reason: reasonOf(error),
      }),
      advice: say('Is it running? Its address is in Settings > Models.'),
    };
  }
  const said = message || `HTTP ${statusCode}`;
  const isTooLong = statusCode < 500 && TOO_LONG.test(`${message} ${responseBody}`);
  const retryAfterMs = Math.min(
    (Number(responseHeaders?.['retry-after']) || 0) * 1000,
    LONGEST_WAIT_MS,
  );
  const refused = isTooLong ? 'length' : null;
  const rest = { isPassing: isRetryable && !isTooLong, refused, retryAfterMs } as const;
  switch (statusCode) {
    case 401:
    case 403:
      return {
        ...rest,
        reason: say('The service of {model} refused the key ({reason}).', { model, reason: said }),
        advice: say('Check it in Settings > Models.'),
      };
    case 404:
      return {
        ...rest,
        reason: say("The service doesn't know {model} ({reason}).", { model, reason: said }),
        advice: say('Check its name and address in Settings > Models.'),
      };
    case 429:
      return {
        ...rest,
        reason: say('The service of {model} takes no more requests now ({reason}).', {
          model,
          reason: said,
        }),
      };
    default:
      return {
        ...rest,
        refused: refused ?? 'question',
        reason: say('{model} failed: {reason}', { model, reason: said }),
      };
  }
}

function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  return error.cause instanceof Error ? reasonOf(error.cause) : error.message;
}
