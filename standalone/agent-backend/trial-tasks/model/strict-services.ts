/*
 * Describes model services as data: where each is asked, in which protocol it answers, and which
 * requests it refuses with which error. The server in strict-server.ts runs the `faults` of an
 * entry before its `rules`, and the first check that returns a refusal decides the answer, while
 * `false` lets the request pass. The checks read the body as the client sent it. Several of them
 * depend on what protocols.ts put into earlier answers, such as ids, signatures and encrypted
 * thoughts, so a change of format there has to be followed here.
 */
import type { IncomingMessage } from 'node:http';
import type { Message } from './conversation.ts';
import { type Body, hasForeignThoughts, messages, responses } from './protocols.ts';
import { ollama } from './strict-ollama.ts';
import {
  chat,
  inField,
  type Refusal,
  refusal,
  type StrictService,
  USUAL_SIZE,
  unknownIn,
} from './strict-server.ts';

/**
 * Messages with an empty list of calls are left out too, so the checks can rely on a first call in
 * each message that they get.
 */
const madeCalls = (sent: Body): Body[] =>
  sent.filter(({ tool_calls }: Message) => tool_calls?.length);

/**
 * The fields that a body may have at its top level, separated by single spaces because `unknownIn`
 * splits them there. Anything else in the body is refused with status 422.
 */
const MISTRAL_FIELDS =
  'model messages tools tool_choice stream stream_options max_tokens reasoning_effort temperature top_p stop parallel_tool_calls';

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
/** It says only apart from its message what this is about. */
const refusedEffort = {
  'an effort that the model has': ({ reasoning }: Body) =>
    reasoning?.effort === 'max' &&
    refusal(400, "Unsupported value: 'max' is not supported with the 'gpt-5.6' model.", {
      param: 'reasoning.effort',
    }),
};
/**
 * Shared by the services that offer the Responses protocol. The server runs these checks for chat
 * completions as well, where the body has no `input`; the empty default lets such a body pass the
 * two checks that read it.
 */
const openaiFaults = {
  'a parameter that thinking models refuse': (body: Body, { url }: IncomingMessage) => {
    // These are refused only at addresses with `/responses`. Chat completions at the same service
    // may still have them.
    const refused = ['temperature', 'top_p', 'max_tokens', 'reasoning_effort'];
    // Being there is enough: a parameter that is sent as null counts as well. The refusal names
    // the first match in the order of the list, not of the body.
    const one = refused.find((parameter) => parameter in body);
    return (
      !!url?.includes('/responses') && !!one && refusal(400, `Unsupported parameter: '${one}'`)
    );
  },
  'something that would have to be stored': ({ input = [], store }: Body) => {
    // A reference points to something that the service would have to keep, and so do thoughts
    // without their encrypted content. The latter is null in an answer unless the request asked
    // for it with `include`, so a client that forgets to ask fails here with its next question.
    const stored = input.find(
      ({ type, encrypted_content }: Body) =>
        type === 'item_reference' || (type === 'reasoning' && !encrypted_content),
    );
    // Built before it is known whether there is such an item, hence the `?.`.
    const message = `Item with id '${stored?.id}' not found. Items are not persisted when \`store\` is set to false.`;
    // Leaving `store` out isn't enough. As soon as there is any input, it must be exactly `false`.
    return (!!stored || (input.length > 0 && store !== false)) && refusal(404, message);
  },
  'a call without its thoughts': ({ input = [] }: Body) => {
    // Taken from items of all types. It matters only that the thoughts are somewhere in the input,
    // not that they stand before their call.
    const ids = input.map(({ id }: Body) => id);
    // Finds a call whose thoughts are missing by deriving their id from its own. The pattern takes
    // off `call_` and the last character, which is the index of the call: `call_000000120` and
    // `call_000000121` both lead to `rs_00000012`. So one reasoning item covers all calls of its
    // answer, as long as the index has a single digit.
    const call = input.find(
      ({ type, call_id }: Body) =>
        type === 'function_call' && !ids.includes(call_id.replace(/^call_(.*).$/, 'rs_$1')),
    );
    // The `fc_` before the call's id is how `responses` names the item when it sends it.
    const message = `Item 'fc_${call?.call_id}' of type 'function_call' was provided without its required 'reasoning' item.`;
    return !!call && refusal(400, message);
  },
};
/**
 * The code tells what went wrong apart from the message. OpenAI, Azure and Bedrock share this one
 * object, so it must not be changed for one of them.
 */
const openaiTooLong = refusal(
  400,
  'Your input exceeds the context window of this model. Please adjust your input and try again.',
  { code: 'context_length_exceeded' },
);

/**
 * The keys name the services. Without a `size`, `USUAL_SIZE` applies. DeepSeek's rule asks with
 * `in` and so takes an empty `reasoning_content`, but Moonshot's refuses it. Mistral's empty
 * `callId` leaves the eight digits of the mark and one for the index, such as 000000120, which
 * fits the nine characters that it demands. The long thinker has 25,000 tokens and wants 5000
 * free: with 150 for its usual thoughts and answer, a question of 19,850 tokens gets an answer,
 * and one of 19,851 only thoughts.
 */
export const SERVICES: Record<string, StrictService> = {
  DeepSeek: {
    wants: 'thoughts back, if need be empty ones',
    saved: { model_platform: 'deepseek' },
    protocols: chat(inField('reasoning_content')),
    thinksRarely: true,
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

  Moonshot: {
    wants: 'thoughts back, and none of them empty',
    saved: { model_platform: 'moonshot', api_url: '/v1' },
    protocols: chat(inField('reasoning_content')),
    thinksRarely: true,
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

  Gemini: {
    wants: 'signatures back',
    saved: { model_platform: 'gemini', api_url: '/v1beta/openai/' },
    protocols: chat(
      ({ thoughts }) => ({
        firstCall: { extra_content: { google: { thought_signature: thoughts } } },
        end: 'stop',
      }),
      '/v1beta/openai',
    ),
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
        // Only the current turn is checked, from the last message of the user on. Calls of earlier
        // turns may have lost their signatures. Without a message of the user, the index is -1,
        // and the slice holds just the last message.
        const turn = sent.slice(sent.findLastIndex(({ role }: Message) => role === 'user'));
        // Looks at the first call of a message alone, because the dress above gives a signature to
        // no other. Calls that were made together with it may come back without one.
        const isBare = ({ tool_calls: [first] }: Body) =>
          !first.extra_content?.google?.thought_signature;
        const message = 'Function call is missing a thought_signature in functionCall parts.';
        // `some` gives false if nothing is missing, which lets the request pass. The error stands
        // in a list here, as in `tooLong` above, so a client that expects an object at the top
        // doesn't find its message.
        return (
          madeCalls(turn).some(isBare) && {
            status: 400,
            body: [{ error: { code: 400, message, status: 'INVALID_ARGUMENT' } }],
          }
        );
      },
    },
  },

  Mistral: {
    wants: 'no unknown fields, and no message right after a result',
    saved: { model_platform: 'mistral' },
    protocols: chat(({ thoughts }) => ({
      first: { content: [{ type: 'thinking', thinking: [{ type: 'text', text: thoughts }] }] },
    })),
    forgetsThoughts: true,
    callId: '',
    tooLong: refusal(
      400,
      'Prompt contains 25000 tokens, too large for model with 20000 maximum context length',
    ),
    rules: {
      'no unknown fields': (body) => {
        // The top level comes first, so a body with an unknown field there is refused for it
        // before its messages are looked at.
        const field = unknownIn(body, MISTRAL_FIELDS);
        if (field) return mistralFault([field], 'Extra inputs are not permitted');
        // The index is needed for the refusal, which says where the field stands.
        for (const [at, message] of body.messages.entries()) {
          // Thoughts in a field of their own, such as `reasoning_content`, aren't in this list. A
          // client that sends them back as it does to other services is refused.
          const unknown = unknownIn(message, 'role content tool_calls tool_call_id name');
          if (unknown) {
            // With `reasoning_content` in the third message, from the assistant, the whole `loc`
            // is body, messages, 2, assistant, reasoning_content. `mistralFault` puts the body in
            // front. Only the first unknown field is reported, so a request with several is
            // refused again until all are gone.
            const place = ['messages', at, message.role, unknown];
            return mistralFault(place, 'Extra inputs are not permitted');
          }
        }
        // A rule has to return false to let the request pass, so the loop needs this end.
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

  OpenAI: {
    wants: 'tools only at /v1/responses',
    saved: {
      ...{ model_platform: 'openai', api_url: '/v1', thinking_effort: '' },
      model_config_dict: { max_completion_tokens: 5000, reasoning_effort: 'high' },
    },
    protocols: { ...chat(inField('none')), '/v1/responses': responses },
    tooLong: openaiTooLong,
    rules: openaiRules,
    faults: openaiFaults,
  },

  Azure: {
    wants: 'tools only at /openai/v1/responses, and no effort that its model lacks',
    saved: {
      ...{ model_platform: 'azure', thinking_effort: 'max' },
      extra_params: { api_version: '2024-10-21', azure_deployment_name: 'mine' },
    },
    protocols: {
      ...chat(inField('none'), '/openai/deployments/mine'),
      '/openai/v1/responses': responses,
    },
    refusesEffort: true,
    tooLong: openaiTooLong,
    rules: { ...openaiRules, ...refusedEffort },
    faults: {
      ...openaiFaults,
      'a wrong key, deployment or version': ({ model }, { url, headers }) =>
        (headers['api-key'] !== 'sk-test' ||
          (!!url?.includes('/v1/') && (model !== 'mine' || /version=\d/.test(url)))) &&
        refusal(404, 'Resource not found'),
    },
  },

  'AWS Bedrock': {
    wants: 'newer models only at /openai/v1/responses',
    saved: { model_platform: 'aws-bedrock', api_url: '/v1' },
    protocols: {
      ...chat(inField('none')),
      ...chat(inField('none'), '/openai/v1'),
      '/openai/v1/responses': responses,
    },
    tooLong: openaiTooLong,
    rules: {
      'the path of its model': (_, { url }) =>
        !!url?.startsWith('/v1/') &&
        refusal(404, "The model 'openai.gpt-5.5' isn't supported on this route."),
      'the protocol of its model': (_, { url }) =>
        url === '/openai/v1/chat/completions' &&
        refusal(400, `The model 'openai.gpt-5.5' does not support the '${url}' API`),
    },
    faults: openaiFaults,
  },

  OpenRouter: {
    wants: 'the details of thoughts back',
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
      'a parameter unknown behind it': ({ seed }) =>
        seed !== undefined &&
        refusal(400, 'Provider returned error', {
          code: 400,
          metadata: { raw: '{"error":{"message":"seed is not supported"}}' },
        }),
    },
  },

  Anthropic: {
    wants: 'only thoughts that still belong to what stands before them',
    saved: { model_platform: 'anthropic', model_type: 'claude-opus-5-6' },
    protocols: { '/v1/messages': messages },
    thinksAloud: true,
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

  MiniMax: {
    wants: "Anthropic's protocol below its own address",
    saved: { model_platform: 'anthropic', model_type: 'MiniMax-M3', api_url: '/anthropic' },
    protocols: { '/anthropic/v1/messages': messages },
    thinksAloud: true,
    tooLong: refusal(400, 'invalid params, context window exceeds limit'),
  },

  Grok: {
    wants: 'to be asked without an effort',
    saved: { model_platform: 'grok', api_url: '/v1' },
    protocols: chat(inField('reasoning_content')),
    refusesEffort: true,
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

  'A long thinker': {
    wants: 'room for its thoughts',
    saved: { model_platform: 'openai-compatible-model' },
    protocols: chat(inField('reasoning_content')),
    roomForThoughts: 5000,
    size: USUAL_SIZE + 5000,
  },

  Ollama: ollama(USUAL_SIZE + 1000),

  'An old Ollama': {
    ...ollama(Number.POSITIVE_INFINITY),
    wants: 'to be asked like others',
    pages: {},
    rules: {
      'no own address': (_, { url }) =>
        url === '/api/chat' && { status: 404, body: '404 page not found' },
    },
  },
};

/** Each stands behind a path, as some gateways have it. */
const local = (
  model_platform: string,
  address: string,
  page: (isLoaded: boolean) => object,
): StrictService => ({
  wants: 'to be asked for its size',
  saved: { model_platform, api_url: '/llm/v1' },
  protocols: chat(inField('reasoning_content'), '/llm/v1'),
  pages: { [`/llm${address}`]: page },
});

/** They tell their real size. What is longer, they don't answer. */
export const LOCAL_SERVERS: StrictService[] = [
  ollama(),
  // The first question loads its model.
  local('lmstudio', '/api/v1/models', (isLoaded) => ({
    models: [
      {
        ...{ type: 'llm', key: 'lmstudio', max_context_length: 262_144 },
        loaded_instances: isLoaded
          ? [{ id: 'lmstudio', config: { context_length: USUAL_SIZE } }]
          : [],
      },
    ],
  })),
  local('llama.cpp', '/props', () => ({ default_generation_settings: { n_ctx: USUAL_SIZE } })),
  local('vllm', '/v1/models', () => ({ data: [{ id: 'vllm', max_model_len: USUAL_SIZE }] })),
];
