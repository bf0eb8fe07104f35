import { randomUUID } from 'node:crypto';
import type { ModelConfig } from '#api/backend.ts';

const USUAL_PORT = /:11434(\/|$)/;
const GENERAL_ADDRESS = /\/v1\/chat\/completions$/;
/** Older servers, and those behind a gateway, may not have Ollama's own address. */
const withoutOwnAddress = new Set<string>();

interface Question {
  model: string;
  messages: Message[];
  tools?: object[];
  reasoning_effort?: string;
}

interface Message {
  role: string;
  content?: string | Part[] | null;
  reasoning_content?: string;
  tool_calls?: { id: string; function: { name: string; arguments: string } }[];
  tool_call_id?: string;
}

interface Part {
  text?: string;
  image_url?: { url: string };
}

/** A piece of an answer. The last one is `done`. */
interface Piece {
  error?: string;
  message?: {
    content?: string;
    thinking?: string;
    tool_calls?: { id?: string; function: { name: string; arguments: object } }[];
  };
  done?: boolean;
  done_reason?: string;
  prompt_eval_count?: number;
  eval_count?: number;
}

export function isOllama({ model_platform, api_url = '' }: ModelConfig): boolean {
  return model_platform === 'ollama' || USUAL_PORT.test(api_url);
}

/**
 * Asks Ollama at its own address in place of the general one, which silently cuts off the beginning
 * of questions that are too long. Takes and returns what the general one does.
 */
export function viaOwnAddress(ask: typeof fetch): typeof fetch {
  return async (given, options) => {
    const address = String(given);
    const own = address.replace(GENERAL_ADDRESS, '/api/chat');
    if (own === address || withoutOwnAddress.has(own)) return ask(address, options);
    const body = JSON.stringify(toOllama(JSON.parse(String(options?.body))));
    const response = await ask(own, { ...options, body });
    if (response.ok && response.body) return toGeneralAnswer(response.body);
    const isMissing = response.status === 404 || response.status === 405;
    if (!isMissing || isAboutModel(await response.clone().text())) return response;
    const general = await ask(address, options);
    // A gateway may only have nothing behind it at the moment.
    if (general.ok) withoutOwnAddress.add(own);
    return general;
  };
}

function isAboutModel(refusal: string): boolean {
  return /model.*not found/.test(refusal);
}

function toOllama(question: Question & Record<string, unknown>): object {
  const { model, messages, tools, reasoning_effort: effort, ...rest } = question;
  const { stream: _, stream_options, tool_choice, max_tokens: num_predict, ...options } = rest;
  const names = new Map(
    messages.flatMap(({ tool_calls = [] }) =>
      tool_calls.map((call) => [call.id, call.function.name] as const),
    ),
  );
  return {
    model,
    tools,
    stream: true,
    // Whatever is too long becomes an error in place of a silent cut.
    truncate: false,
    shift: false,
    options: { ...options, num_predict },
    think: effort && thinkingFor(effort),
    messages: messages.map((message) => toOllamaMessage(message, names)),
  };
}

/** Ollama knows fewer steps. */
function thinkingFor(effort: string): string | boolean {
  if (effort === 'none') return false;
  if (effort === 'minimal') return 'low';
  return ['xhigh', 'max'].includes(effort) ? 'high' : effort;
}

function toOllamaMessage(message: Message, names: Map<string, string>): object {
  const { role, content, reasoning_content: thinking, tool_calls, tool_call_id } = message;
  const parts = typeof content === 'string' ? [{ text: content }] : (content ?? []);
  const images = parts.flatMap((part: Part) => part.image_url?.url.replace(/^data:.*?,/, '') ?? []);
  return {
    role,
    content: parts.flatMap(({ text }) => text ?? []).join('\n\n'),
    thinking,
    ...(images.length > 0 && { images }),
    tool_calls: tool_calls?.map(({ id, function: { name, arguments: input } }) => ({
      id,
      function: { name, arguments: JSON.parse(input) },
    })),
    ...(tool_call_id && { tool_call_id, tool_name: names.get(tool_call_id) }),
  };
}

function toGeneralAnswer(body: ReadableStream<Uint8Array>): Response {
  let unfinished = '';
  let callCount = 0;

  function translate(line: string): string {
    if (!line.trim()) return '';
    const { error, message, done, done_reason, ...counts }: Piece = JSON.parse(line);
    if (error) return toEvent({ error: { message: error } });
    const tool_calls = message?.tool_calls?.map(({ id, function: { name, arguments: input } }) => ({
      index: callCount++,
      id: id || randomUUID(),
      function: { name, arguments: JSON.stringify(input) },
    }));
    const delta = { content: message?.content, reasoning_content: message?.thinking, tool_calls };
    const { prompt_eval_count: prompt_tokens = 0, eval_count: completion_tokens = 0 } = counts;
    const total_tokens = prompt_tokens + completion_tokens;
    return toEvent({
      choices: [{ delta, finish_reason: done ? (done_reason ?? 'stop') : null }],
      ...(done && { usage: { prompt_tokens, completion_tokens, total_tokens } }),
    });
  }

  const events = new TransformStream<string, string>({
    transform(text, output) {
      const lines = (unfinished + text).split('\n');
      unfinished = lines.pop() ?? '';
      for (const line of lines) output.enqueue(translate(line));
    },
    flush(output) {
      output.enqueue(translate(unfinished));
    },
  });
  const stream = body
    .pipeThrough(new TextDecoderStream() as TransformStream<Uint8Array, string>)
    .pipeThrough(events)
    .pipeThrough(new TextEncoderStream());
  return new Response(stream, { headers: { 'Content-Type': 'text/event-stream' } });
}

function toEvent(data: object): string {
  return `data: ${JSON.stringify(data)}\n\n`;
}
