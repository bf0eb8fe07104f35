/*
 * Describes an Ollama server for the server in strict-server.ts: its addresses, what it tells
 * about itself, what it refuses and how it shortens long questions. A question is asked either at
 * `/api/chat` or in the manner of chat completions, and `cut` applies to both. The checks see the
 * body as it was sent, while the model only reads what `cut` leaves of it.
 */
import { type CompletionRequest, type Message, textOf } from './conversation.ts';
import { type Body, ollamaChat } from './protocols.ts';
import {
  chat,
  countTokens,
  inField,
  type Refusal,
  type StrictService,
  USUAL_SIZE,
  unknownIn,
} from './strict-server.ts';

/**
 * The saved settings, the pages and the check for unknown models share this name, so they have to
 * change together.
 */
const MODEL = 'qwen3:latest';
/**
 * Separated by single spaces, as `unknownIn` splits them. `num_ctx` is missing, but a check that
 * comes earlier already refuses it with status 500.
 */
const OLLAMA_OPTIONS =
  'num_predict temperature top_p top_k min_p seed stop presence_penalty frequency_penalty repeat_penalty';

/** Ollama with a model that is loaded with a context of this size. */
export function ollama(size = USUAL_SIZE): StrictService {
  // Here `error` is the text itself, not an object with a message.
  const complain = (error: string, status = 400): Refusal => ({ status, body: { error } });
  return {
    wants: 'to be asked at its own address, as it cuts long questions elsewhere',
    saved: { model_platform: 'ollama', model_type: MODEL, api_url: '/v1' },
    protocols: { ...chat(inField('reasoning')), '/api/chat': ollamaChat },
    pages: {
      '/api/version': () => ({ version: '0.33.0' }),
      '/api/tags': () => ({ models: [{ name: MODEL, model: MODEL }] }),
      '/api/ps': (isLoaded) => ({
        models: isLoaded ? [{ name: MODEL, model: MODEL, context_length: size }] : [],
      }),
      '/api/generate': () => ({ done: true, done_reason: 'load' }),
      // What it was trained for says nothing about the size with which it is loaded.
      '/api/show': () => ({
        capabilities: ['completion', 'tools', 'thinking'],
        model_info: { 'general.architecture': 'qwen3', 'qwen3.context_length': 40_960 },
      }),
    },
    size,
    tooLong: complain('the input length exceeds the context length'),
    // Only an explicit `false` prevents the cut. The question then keeps its length, and the
    // server answers with `tooLong` if it exceeds the size.
    cut: (question, { truncate }) =>
      truncate === false ? question : { ...question, ...cutFromFront(question, size) },
    rules: {
      'an effort that it knows': ({ think = true }) =>
        ![true, false, 'low', 'medium', 'high'].includes(think) &&
        complain(
          `invalid think value: "${think}" (must be "high", "medium", "low", true, or false)`,
        ),
    },
    faults: {
      'an unknown model': ({ model }) =>
        model !== MODEL && complain(`model '${model}' not found`, 404),
      'another size, which loads the model anew': ({ options }) =>
        options?.num_ctx !== undefined && complain('out of memory', 500),
      'an unknown option': ({ options = {} }) => {
        const unknown = unknownIn(options, OLLAMA_OPTIONS);
        return !!unknown && complain(`invalid option provided: ${unknown}`);
      },
      'a message in parts': ({ messages: sent }, { url }) =>
        url === '/api/chat' &&
        sent.some(({ content }: Message) => Array.isArray(content)) &&
        complain('json: cannot unmarshal array into Go struct field of type string'),
      // Its model learns only from this which tool a result is from.
      'a result without the name of its tool': ({ messages: sent }, { url }) =>
        url === '/api/chat' &&
        sent.some(({ role, tool_name }: Body) => role === 'tool' && !tool_name) &&
        complain('a result names no tool'),
    },
  };
}

/** Instructions and the last message stay. If even they are too long, only the end of them does. */
function cutFromFront(
  { messages: sent, tools }: CompletionRequest,
  size: number,
): Pick<CompletionRequest, 'messages' | 'tools'> {
  // Drops one more message from the front each time, so the first fit keeps the most. Of system,
  // user, assistant and user, the steps keep all four, all four again, then three, then the first
  // and the last.
  for (const start of sent.keys()) {
    const kept = sent.filter(({ role }, at) => at >= start || role === 'system');
    if (countTokens([kept, tools]) <= size) return { messages: kept, tools };
  }
  // `countTokens` takes four characters for a token, so this is about half of the size: with
  // 20,000 tokens, the last 40,000 characters, or roughly 10,000 tokens. Instructions and tools
  // are gone then.
  const end = textOf(sent.at(-1)).slice(-2 * size);
  return { messages: [{ role: 'user', content: end }], tools: [] };
}
