import type { IncomingMessage } from 'node:http';
import type { ChatRunRequest } from '#api/backend.ts';
import { type CompletionRequest, type Message, textOf } from './conversation.ts';
import {
  type Body,
  chatCompletions,
  type Dress,
  hasForeignThoughts,
  messages,
  ollamaChat,
  type Protocol,
  responses,
} from './protocols.ts';

export interface Refusal {
  status: number;
  body: unknown;
}

/** Returns what the service answers to a question that breaks the rule. */
type Rule = (body: Body, request: IncomingMessage) => Refusal | false;

export interface StrictService {
  /** How the user saved it. The address is that below its host. */
  saved: Partial<ChatRunRequest>;
  /** Where it is asked, and how. */
  protocols: Record<string, Protocol>;
  /** What it tells about itself, by address. */
  pages?: Record<string, (isLoaded: boolean) => object>;
  /** Each of them may be broken once, because only the refusal tells of it. */
  rules?: Record<string, Rule>;
  /** Nobody should ever send these. */
  faults?: Record<string, Rule>;
  /** How many tokens it takes. */
  size: number;
  /** Its answer to longer questions. Without one, it says nothing. */
  tooLong?: Refusal;
  /** Returns what its model gets to read, if that isn't all. */
  cut?(question: CompletionRequest, body: Body): CompletionRequest;
  /** In tokens. */
  thoughtLength?: number;
  /** Its model doesn't think before each call. */
  thinksRarely?: boolean;
  /** It doesn't want its model's thoughts back. */
  forgetsThoughts?: boolean;
  /** The work log shows its model's thoughts, because that is all it says between calls. */
  thinksAloud?: boolean;
  /** It can't be told how hard to think. */
  refusesEffort?: boolean;
}

/** Four of the long letters fit, five don't. */
const SIZE = 20_000;

const refusal = (status: number, message: string, more: object = {}): Refusal => ({
  status,
  body: { error: { message, ...more } },
});

const madeCalls = (sent: Body): Body[] =>
  sent.filter(({ tool_calls }: Message) => tool_calls?.length);

const unknownIn = (sent: object, known: string) =>
  Object.keys(sent).find((field) => !known.split(' ').includes(field));

/** The thoughts stand in a field of their own. */
const inField =
  (field: string): Dress =>
  ({ thoughts }) =>
    thoughts ? { first: { [field]: thoughts } } : {};

const chat = (dress: Dress, address = '/v1') => ({
  [`${address}/chat/completions`]: chatCompletions(dress),
});

const MISTRAL_FIELDS =
  'model messages tools tool_choice stream stream_options max_tokens reasoning_effort temperature top_p';

/** Mistral gives its reasons only in details like these. */
const mistralFault = (loc: (string | number)[], msg: string): Refusal => ({
  status: 422,
  body: {
    ...{ object: 'error', type: 'invalid_request_error', param: null, code: null },
    message: { detail: [{ type: 'extra_forbidden', loc: ['body', ...loc], msg }] },
  },
});

/** Since GPT-5.6. */
const openaiRules = {
  'tools at /v1/responses': (body: Body, { url }: IncomingMessage) =>
    !!url?.includes('/chat/completions') &&
    !!body.tools &&
    refusal(
      400,
      'Function tools with reasoning_effort are not supported for this model in /v1/chat/completions. To use function tools, use /v1/responses or set reasoning_effort to none.',
    ),
};
const openaiFaults = {
  'a parameter that thinking models refuse': (body: Body, { url }: IncomingMessage) => {
    const known =
      'model input tools tool_choice stream store include reasoning max_output_tokens text instructions parallel_tool_calls';
    const unknown = url?.includes('/responses') && unknownIn(body, known);
    return !!unknown && refusal(400, `Unsupported parameter: '${unknown}'`);
  },
  'something that would have to be stored': ({ input = [], store }: Body) => {
    const stored = input.find(
      ({ type, encrypted_content }: Body) =>
        type === 'item_reference' || (type === 'reasoning' && !encrypted_content),
    );
    const message = `Item with id '${stored?.id}' not found. Items are not persisted when \`store\` is set to false.`;
    return (!!stored || (input.length > 0 && store !== false)) && refusal(404, message);
  },
  'a call without its thoughts': ({ input = [] }: Body) => {
    const ids = input.map(({ id }: Body) => id);
    const call = input.find(
      ({ type, call_id }: Body) =>
        type === 'function_call' && !ids.includes(`rs_${call_id.slice(0, -1)}`),
    );
    const message = `Item 'fc_${call?.call_id}' of type 'function_call' was provided without its required 'reasoning' item.`;
    return !!call && refusal(400, message);
  },
};
const openaiTooLong = refusal(
  400,
  'Your input exceeds the context window of this model. Please adjust your input and try again.',
  { code: 'context_length_exceeded' },
);

export const SERVICES: Record<string, StrictService> = {
  'DeepSeek: thoughts back, also empty ones': {
    saved: { model_platform: 'deepseek' },
    protocols: chat(inField('reasoning_content')),
    thinksRarely: true,
    size: SIZE,
    tooLong: refusal(400, "This model's maximum context length is 20000 tokens."),
    rules: {
      'thoughts back': ({ messages: sent }) =>
        madeCalls(sent).some((message) => !('reasoning_content' in message)) &&
        refusal(
          400,
          'The `reasoning_content` in the thinking mode must be passed back to the API.',
        ),
    },
  },

  'Moonshot: thoughts back, none of them empty': {
    saved: { model_platform: 'moonshot', api_url: '/v1' },
    protocols: chat(inField('reasoning_content')),
    thinksRarely: true,
    size: SIZE,
    tooLong: refusal(400, 'Invalid request: Your request exceeded model token limit: 20000'),
    rules: {
      'thoughts back': ({ messages: sent }) =>
        madeCalls(sent).some((message) => !message.reasoning_content) &&
        refusal(
          400,
          'thinking is enabled but reasoning_content is missing in assistant tool call message at index 2',
        ),
    },
  },

  'Gemini: signatures back': {
    saved: { model_platform: 'gemini', api_url: '/v1beta/openai/' },
    protocols: chat(
      ({ thoughts }) => ({
        firstCall: { extra_content: { google: { thought_signature: thoughts } } },
        end: 'stop',
      }),
      '/v1beta/openai',
    ),
    size: SIZE,
    tooLong: {
      status: 400,
      body: [
        {
          error: {
            code: 400,
            message:
              'The input token count (25000) exceeds the maximum number of tokens allowed (20000).',
            status: 'INVALID_ARGUMENT',
          },
        },
      ],
    },
    faults: {
      'a call without its signature': ({ messages: sent }) => {
        const turn = sent.slice(sent.findLastIndex(({ role }: Message) => role === 'user'));
        const isBare = ({ tool_calls: [first] }: Body) =>
          !first.extra_content?.google?.thought_signature;
        const message = 'Function call is missing a thought_signature in functionCall parts.';
        return (
          madeCalls(turn).some(isBare) && {
            status: 400,
            body: [{ error: { code: 400, message, status: 'INVALID_ARGUMENT' } }],
          }
        );
      },
    },
  },

  'Mistral: no unknown fields, and no message right after a result': {
    saved: { model_platform: 'mistral' },
    protocols: chat(({ thoughts }) => ({
      first: { content: [{ type: 'thinking', thinking: [{ type: 'text', text: thoughts }] }] },
    })),
    forgetsThoughts: true,
    size: SIZE,
    tooLong: refusal(
      400,
      'Prompt contains 25000 tokens, too large for model with 20000 maximum context length',
    ),
    rules: {
      'no unknown fields': (body) => {
        const field = unknownIn(body, MISTRAL_FIELDS);
        if (field) return mistralFault([field], 'Extra inputs are not permitted');
        for (const [at, message] of body.messages.entries()) {
          const unknown = unknownIn(message, 'role content tool_calls tool_call_id name');
          if (unknown) {
            const place = ['messages', at, message.role, unknown];
            return mistralFault(place, 'Extra inputs are not permitted');
          }
        }
        return false;
      },
      'an answer after each result': ({ messages: sent }) =>
        sent.some(
          ({ role }: Message, at: number) => role === 'user' && sent[at - 1].role === 'tool',
        ) && {
          status: 400,
          body: {
            ...{ object: 'error', type: 'invalid_request_message_order', code: '3230' },
            message: "Unexpected role 'user' after role 'tool'",
          },
        },
    },
    faults: {
      'an id of another form': ({ messages: sent }) =>
        madeCalls(sent).some(({ tool_calls }) =>
          tool_calls.some(({ id }: Body) => !/^[a-zA-Z0-9]{9}$/.test(id)),
        ) && refusal(400, 'Tool call id must be a-z, A-Z, 0-9, with a length of 9.'),
    },
  },

  'OpenAI: tools only at /v1/responses': {
    saved: { model_platform: 'openai', api_url: '/v1' },
    protocols: { ...chat(inField('none')), '/v1/responses': responses },
    size: SIZE,
    tooLong: openaiTooLong,
    rules: openaiRules,
    faults: openaiFaults,
  },

  'Azure: the same, below another address': {
    saved: {
      model_platform: 'azure',
      extra_params: { api_version: '2024-10-21', azure_deployment_name: 'mine' },
    },
    protocols: {
      ...chat(inField('none'), '/openai/deployments/mine'),
      '/openai/v1/responses': responses,
    },
    size: SIZE,
    tooLong: openaiTooLong,
    rules: openaiRules,
    faults: {
      ...openaiFaults,
      'a wrong key, deployment or version': ({ model }, { url, headers }) =>
        (headers['api-key'] !== 'sk-test' ||
          (!!url?.includes('/v1/') && (model !== 'mine' || /version=\d/.test(url)))) &&
        refusal(404, 'Resource not found'),
    },
  },

  'OpenRouter: details of thoughts back, and reasons from behind it': {
    saved: { model_platform: 'openrouter', api_url: '/api/v1' },
    protocols: chat(
      ({ thoughts }) => ({
        first: {
          reasoning: thoughts,
          reasoning_details: [
            {
              ...{ type: 'reasoning.encrypted', data: thoughts, index: 0 },
              format: 'google-gemini-v1',
            },
          ],
        },
      }),
      '/api/v1',
    ),
    size: SIZE,
    tooLong: refusal(400, 'Provider returned error', {
      code: 400,
      metadata: {
        raw: '{"error":{"message":"The input token count (25000) exceeds the maximum number of tokens allowed (20000)."}}',
      },
    }),
    faults: {
      'a call without the details of its thoughts': ({ messages: sent }) =>
        madeCalls(sent).some(({ reasoning_details }) => !reasoning_details?.length) &&
        refusal(400, 'Provider returned error', {
          code: 400,
          metadata: { raw: 'Function call is missing a thought_signature.' },
        }),
    },
  },

  'Anthropic: thoughts bound to what stood before them': {
    saved: { model_platform: 'anthropic' },
    protocols: { '/v1/messages': messages },
    thinksAloud: true,
    size: SIZE,
    tooLong: refusal(400, 'prompt is too long: 25000 tokens > 20000 maximum', {
      type: 'invalid_request_error',
    }),
    rules: {
      'no thoughts from another conversation': (body) =>
        hasForeignThoughts(body) &&
        refusal(
          400,
          'messages.3.content.0: Invalid `signature` in `thinking` block. The block is bound to a different conversation. Remove the block, or set `thinking.block_binding.prefix_mismatch_behavior` to "drop_block".',
          { type: 'invalid_request_error' },
        ),
    },
    faults: {
      'a parameter that thinking models refuse': ({ temperature, top_p }) =>
        (temperature ?? top_p) !== undefined &&
        refusal(400, '`temperature` is deprecated for this model.'),
    },
  },

  'Grok: no effort': {
    saved: { model_platform: 'grok', api_url: '/v1' },
    protocols: chat(inField('reasoning_content')),
    refusesEffort: true,
    size: SIZE,
    tooLong: {
      status: 400,
      body: {
        code: 'Client specified an invalid argument',
        error: "This model's maximum prompt length is 20000 but the request contains 25000 tokens.",
      },
    },
    rules: {
      'no effort': ({ reasoning_effort }) =>
        reasoning_effort !== undefined && {
          status: 400,
          body: {
            code: 'Client specified an invalid argument',
            error: 'Model grok-4 does not support parameter reasoningEffort.',
          },
        },
    },
  },

  'thoughts that fill the remaining room': {
    saved: { model_platform: 'openai-compatible-model' },
    protocols: chat(inField('reasoning_content')),
    thoughtLength: 3500,
    size: SIZE,
  },

  'LM Studio: nothing, if the question is too long': {
    saved: { model_platform: 'lmstudio', api_url: '/v1' },
    protocols: chat(inField('reasoning_content')),
    pages: {
      '/api/v1/models': () => ({
        models: [
          {
            ...{ type: 'llm', key: 'strict', max_context_length: 262_144 },
            loaded_instances: [{ id: 'strict', config: { context_length: SIZE } }],
          },
        ],
      }),
    },
    size: SIZE,
  },

  'Ollama: a silent cut, but not at its own address': ollama(SIZE),

  'Ollama, too old for its own address': {
    ...ollama(Number.POSITIVE_INFINITY),
    pages: {},
    rules: {
      'no own address': (_, { url }) =>
        url === '/api/chat' && { status: 404, body: '404 page not found' },
    },
  },
};

const OLLAMA_OPTIONS =
  'num_predict temperature top_p top_k min_p seed stop presence_penalty frequency_penalty repeat_penalty';

/** Ollama with a model that is loaded with a context of this size. */
export function ollama(size: number): StrictService {
  const complain = (error: string, status = 400): Refusal => ({ status, body: { error } });
  return {
    saved: { model_platform: 'ollama', api_url: '/v1' },
    protocols: { ...chat(inField('reasoning')), '/api/chat': ollamaChat },
    pages: {
      '/api/version': () => ({ version: '0.33.0' }),
      '/api/tags': () => ({ models: [{ name: 'strict', model: 'strict' }] }),
      '/api/ps': (isLoaded) => ({
        models: isLoaded ? [{ name: 'strict', model: 'strict', context_length: size }] : [],
      }),
      // What it was trained for says nothing about the size with which it is loaded.
      '/api/show': () => ({
        capabilities: ['completion', 'tools', 'thinking'],
        model_info: { 'general.architecture': 'qwen3', 'qwen3.context_length': 40_960 },
      }),
    },
    size,
    tooLong: complain('the input length exceeds the context length'),
    cut: (question, { truncate }) =>
      truncate === false ? question : { ...question, ...cutFromFront(question, size) },
    faults: {
      'another size, which loads the model anew': ({ options }) =>
        options?.num_ctx !== undefined && complain('out of memory', 500),
      'an unknown option': ({ options = {} }) => {
        const unknown = unknownIn(options, OLLAMA_OPTIONS);
        return !!unknown && complain(`invalid option provided: ${unknown}`);
      },
      'an unknown effort': ({ think = true }) =>
        ![true, false, 'low', 'medium', 'high', 'max'].includes(think) &&
        complain(`invalid think value: "${think}"`),
      'a message in parts': ({ messages: sent }, { url }) =>
        url === '/api/chat' &&
        sent.some(({ content }: Message) => Array.isArray(content)) &&
        complain('json: cannot unmarshal array into Go struct field of type string'),
    },
  };
}

/** Instructions and the last message stay. If even they are too long, only the end of them does. */
function cutFromFront(
  { messages: sent, tools }: CompletionRequest,
  size: number,
): Pick<CompletionRequest, 'messages' | 'tools'> {
  for (const start of sent.keys()) {
    const kept = sent.filter(({ role }, at) => at >= start || role === 'system');
    if (countTokens([kept, tools]) <= size) return { messages: kept, tools };
  }
  const end = textOf(sent.at(-1)).slice(-2 * size);
  return { messages: [{ role: 'user', content: end }], tools: [] };
}

/** Roughly as models count them. Pictures are left out. */
export function countTokens(sent: unknown): number {
  const text = JSON.stringify(sent, (key, value) => (key === 'image_url' ? '' : value));
  return Math.ceil(text.length / 4);
}
