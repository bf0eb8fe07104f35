/*
 * Translates between the protocols of several model services and one common form in the manner of
 * chat completions. The server in strict-server.ts picks a protocol by the request's path, lets
 * `read` turn the body into a question, and later hands the same body to `write`, which turns what
 * the model said into the pieces of a stream. Nothing is remembered here between requests. What
 * Anthropic's protocol must know later travels with the client: `write` puts a hash of the
 * conversation into the signature of the thoughts, and `hasForeignThoughts` computes it again from
 * the body that comes back.
 */
import { createHash } from 'node:crypto';
import type { CompletionRequest, Message, Part } from './conversation.ts';

/** What a model says, with the ids that its service gives to the calls. */
export interface Said {
  /** Its thoughts, or whatever the service puts in their place, hold it. */
  mark: string;
  /**
   * Empty if the model didn't think this time. Otherwise the server writes the mark into this
   * text, and searches later requests for it to see whether the thoughts came back.
   */
  thoughts: string;
  text?: string;
  /**
   * The arguments are JSON as text. Ollama's `write` parses them, the others pass them on as they
   * are.
   */
  calls: { id: string; name: string; arguments: string }[];
  end: 'stop' | 'tool_calls' | 'length';
  tokens: { question: number; answer: number };
}

// biome-ignore lint/suspicious/noExplicitAny: What clients send is checked by the services' rules.
export type Body = any;

/** How a service is asked, and how it answers. */
export interface Protocol {
  type: string;
  /** Returns the question as chat completions would put it. */
  read(body: Body): CompletionRequest;
  /** Returns the parts of the answer's stream. */
  write(said: Said, body: Body): string[];
}

/**
 * An empty line ends an event. JSON.stringify escapes line breaks, so one `data:` line holds
 * everything.
 */
const event = (data: object) => `data: ${JSON.stringify(data)}\n\n`;
const namedEvent = (type: string, more: object) => `event: ${type}\n${event({ type, ...more })}`;

/** What an answer carries beside text and calls. Each service does it in its own way. */
export type Dress = (said: Said) => { first?: object; firstCall?: object; end?: string };

/**
 * Services that share this format differ in how they send thoughts, signatures or the end. `dress`
 * supplies that anew for each answer.
 */
export const chatCompletions = (dress: Dress): Protocol => ({
  type: 'text/event-stream',
  // The body is spread last, so its own `reasoning_effort` wins. `{ reasoning: { effort: 'low' }
  // }` alone gives 'low', but with `reasoning_effort: 'high'` beside it the result is 'high'.
  read: (body) => ({ reasoning_effort: body.reasoning?.effort, ...body }),
  write(said, { model }) {
    const { text, calls, tokens } = said;
    // A dress can replace the end: Gemini's says 'stop' even if there are calls.
    const { first, firstCall, end = said.end } = dress(said);
    const chunk = (more: object) =>
      event({ id: 'chat-1', object: 'chat.completion.chunk', created: 0, model, ...more });
    const tell = (delta: object, finish_reason: string | null = null) =>
      chunk({ choices: [{ index: 0, delta, finish_reason }] });
    // `called` is what remains without the id: the name and the arguments. For later calls the
    // spread of `false` adds nothing.
    const tool_calls = calls.map(({ id, ...called }, index) => ({
      ...{ index, id, type: 'function', function: called },
      ...(index === 0 && firstCall),
    }));
    const usage = {
      prompt_tokens: tokens.question,
      completion_tokens: tokens.answer,
      total_tokens: tokens.question + tokens.answer,
    };
    // `first` is spread last, so it can replace the empty content, as Mistral's dress does. The
    // usage has a chunk of its own with an empty list of choices, after the one with the reason.
    return [
      tell({ role: 'assistant', content: '', ...first }),
      ...(text ? [tell({ content: text })] : []),
      ...(calls.length > 0 ? [tell({ tool_calls })] : []),
      tell({}, end),
      chunk({ choices: [], usage }),
      'data: [DONE]\n\n',
    ];
  },
});

/** OpenAI's newer protocol: a conversation is a list of items. */
export const responses: Protocol = {
  type: 'text/event-stream',
  // Reasoning items have no role and match none of the branches, so thoughts that come back don't
  // show up in the messages.
  read({ input, model, tools = [], reasoning, max_output_tokens }) {
    const messages: Message[] = [];
    for (const item of input) {
      const { role, type, call_id, name, output } = item;
      const last = messages.at(-1);
      if (type === 'function_call') {
        const called = {
          id: call_id,
          type: 'function',
          function: { name, arguments: item.arguments },
        };
        // Calls in a row belong to one message. An assistant's text followed by two
        // `function_call` items becomes a single assistant message with two `tool_calls`; after a
        // result or a user's message, a new one begins.
        if (last?.role === 'assistant') last.tool_calls = [...(last.tool_calls ?? []), called];
        else messages.push({ role: 'assistant', tool_calls: [called] });
      }
      if (type === 'function_call_output') {
        messages.push({ role: 'tool', tool_call_id: call_id, content: output });
      }
      if (role)
        messages.push({
          role: role === 'developer' ? 'system' : role,
          content: partsOf(item.content),
        });
    }
    // A tool is flat in this protocol, with its name beside its type, so it goes whole under
    // `function`.
    return {
      ...{ model, messages, max_tokens: max_output_tokens, reasoning_effort: reasoning?.effort },
      tools: tools.map((tool: { name: string }) => ({ type: 'function', function: tool })),
    };
  },
  write({ mark, thoughts, text, calls, end, tokens }, { model, include = [] }) {
    // Without being asked for it, the service keeps the thoughts to itself.
    const encrypted_content = include.includes('reasoning.encrypted_content') ? thoughts : null;
    // The ids are derived from one mark. With mark 00000012 the thoughts are `rs_00000012` and the
    // first call, if ids begin with `call_`, is `call_000000120`. The OpenAI checks in
    // strict-services.ts rely on this to find the thoughts of a call.
    const items = [
      { type: 'reasoning', id: `rs_${mark}`, encrypted_content, summary: [] },
      ...(text ? [{ type: 'message', id: `msg_${mark}`, role: 'assistant', content: [] }] : []),
      ...calls.map(({ id, ...called }) => ({
        ...{ type: 'function_call', id: `fc_${id}`, call_id: id, status: 'completed' },
        ...called,
      })),
    ];
    const usage = { input_tokens: tokens.question, output_tokens: tokens.answer };
    const incomplete_details = end === 'length' ? { reason: 'max_output_tokens' } : null;
    // An item's place in the list is its `output_index`. Text arrives only as a delta, because its
    // item has empty content, while calls carry their whole arguments in the item.
    return [
      { type: 'response.created', response: { id: 'resp_1', created_at: 0, model } },
      ...items.flatMap((item, output_index) => [
        { type: 'response.output_item.added', output_index, item },
        ...(item.type === 'message'
          ? [{ type: 'response.output_text.delta', item_id: item.id, output_index, delta: text }]
          : []),
        { type: 'response.output_item.done', output_index, item },
      ]),
      {
        type: end === 'length' ? 'response.incomplete' : 'response.completed',
        response: { incomplete_details, usage },
      },
    ].map(({ type, ...more }) => namedEvent(type, more));
  },
};

interface ForeignPart {
  type: string;
  text?: string;
  image_url?: string;
  source?: { data: string };
}

/** Other protocols name the parts of a message differently. */
function partsOf(content: string | ForeignPart[]): string | Part[] {
  if (typeof content === 'string') return content;
  return content.flatMap(({ text, image_url, source }): Part[] => {
    // An address comes as plain text in one protocol, and as data within `source` in another.
    // Either way it ends up as the `url`.
    const url = image_url ?? source?.data;
    if (url) return [{ type: 'image_url', image_url: { url } }];
    // Empty text is dropped, so a list can come back empty. Anthropic's `read` uses that to leave
    // out messages without content.
    return text ? [{ type: 'text', text }] : [];
  });
}

/**
 * One type for blocks of all kinds. Which fields are really there depends on `type`, although most
 * are declared as required, so check the type first.
 */
interface Block extends ForeignPart {
  id: string;
  name: string;
  input: object;
  tool_use_id: string;
  content: string | ForeignPart[];
  signature?: string;
}

/**
 * Text and a list with one text block become the same, so both give the same hash.
 */
const blocksOf = (content: string | Block[]): Block[] =>
  typeof content === 'string' ? [{ type: 'text', text: content } as Block] : content;

/** Returns what thoughts after these messages are bound to: everything before them. */
function bindingOf({ system, tools, messages }: Body): string {
  // Thoughts are left out, so that dropping old ones doesn't change the hash of what remains.
  const said = messages.map(({ role, content }: Body) => [
    role,
    blocksOf(content).filter(({ type }) => type !== 'thinking'),
  ]);
  // Only instructions, tools and messages count. Another `max_tokens` keeps the binding, but a
  // changed tool description breaks it.
  const all = JSON.stringify([blocksOf(system ?? []), tools, said], (key, value) =>
    // Marks for the service's cache don't count.
    key === 'cache_control' ? undefined : value,
  );
  return createHash('sha256').update(all).digest('hex').slice(0, 16);
}

/** A signature holds what its thoughts are bound to: what stood before them, and earlier thoughts. */
function signaturesIn({ messages }: Body) {
  return messages.flatMap(({ content }: Body, place: number) =>
    blocksOf(content).flatMap(({ type, signature = '' }) => {
      // The first piece is the thoughts themselves, which therefore must not contain a colon.
      // Without a signature, `own` is undefined and matches no hash.
      const [, own, previous] = signature.split(':');
      return type === 'thinking' ? [{ place, own, previous }] : [];
    }),
  );
}

/** Whether thoughts came back with another conversation than the one that they were thought in. */
export function hasForeignThoughts(body: Body): boolean {
  const all = signaturesIn(body);
  // Thoughts in message 3 were bound when only messages 0 to 2 existed, hence the slice. Each must
  // also name the thoughts before it: of A, B and C, dropping A passes, because the first one left
  // isn't compared, but dropping B fails, because C still names B.
  return all.some(
    ({ place, own, previous }: Body, index: number) =>
      own !== bindingOf({ ...body, messages: body.messages.slice(0, place) }) ||
      (index > 0 && previous !== all[index - 1].own),
  );
}

/** Anthropic's protocol. */
export const messages: Protocol = {
  type: 'text/event-stream',
  read({ model, system, tools = [], messages: sent, output_config, max_tokens }) {
    const read = sent.flatMap(({ role, content }: Body): Message[] => {
      const blocks = blocksOf(content);
      const calls = blocks.filter(({ type }) => type === 'tool_use');
      const results = blocks.filter(({ type }) => type === 'tool_result');
      const parts = partsOf(blocks.filter(({ type }) => type === 'text' || type === 'image'));
      const tool_calls = calls.map(({ id, name, input }) => ({
        ...{ id, type: 'function' },
        function: { name, arguments: JSON.stringify(input) },
      }));
      // One message can hold results and text. The results come first, so that they directly
      // follow the message with their calls. A message with nothing but results or thoughts adds
      // no further one.
      return [
        ...results.map(
          (result): Message => ({
            ...{ role: 'tool', tool_call_id: result.tool_use_id },
            content: partsOf(result.content),
          }),
        ),
        ...(parts.length || calls.length > 0 ? [{ role, content: parts, tool_calls }] : []),
      ];
    });
    return {
      model,
      messages: [{ role: 'system', content: partsOf(blocksOf(system ?? [])) }, ...read],
      tools: tools.map(({ name, input_schema: parameters }: Body) => ({
        type: 'function',
        function: { name, parameters },
      })),
      ...{ max_tokens, reasoning_effort: output_config?.effort },
    };
  },
  write({ thoughts, text, calls, end, tokens }, body) {
    const previous = signaturesIn(body).at(-1)?.own;
    // For the first thoughts `previous` is undefined, and `join` leaves the last piece empty. The
    // thoughts are part of the signature, so the server finds their mark even if their text was
    // never sent.
    const signature = [thoughts, bindingOf(body), previous].join(':');
    const blocks = [
      {
        content_block: { type: 'thinking', thinking: '', signature: '' },
        deltas: [
          // The text is only sent to those who ask for it.
          ...(/summarized|updates/.test(body.thinking?.display)
            ? [{ type: 'thinking_delta', thinking: thoughts }]
            : []),
          { type: 'signature_delta', signature },
        ],
      },
      ...(text
        ? [{ content_block: { type: 'text', text: '' }, deltas: [{ type: 'text_delta', text }] }]
        : []),
      ...calls.map(({ id, name, arguments: partial_json }) => ({
        content_block: { type: 'tool_use', id, name, input: {} },
        deltas: [{ type: 'input_json_delta', partial_json }],
      })),
    ];
    const stop_reason = { stop: 'end_turn', tool_calls: 'tool_use', length: 'max_tokens' }[end];
    // This count is only a start. The real one follows in `message_delta`.
    const usage = { input_tokens: tokens.question, output_tokens: 1 };
    const begun = { id: 'msg_1', type: 'message', role: 'assistant', content: [], usage };
    return [
      namedEvent('message_start', { message: { ...begun, model: body.model } }),
      ...blocks.flatMap(({ content_block, deltas }, index) => [
        namedEvent('content_block_start', { index, content_block }),
        ...deltas.map((delta) => namedEvent('content_block_delta', { index, delta })),
        namedEvent('content_block_stop', { index }),
      ]),
      namedEvent('message_delta', {
        delta: { stop_reason },
        usage: { output_tokens: tokens.answer },
      }),
      namedEvent('message_stop', {}),
    ];
  },
};

/** Ollama's own protocol. */
export const ollamaChat: Protocol = {
  type: 'application/x-ndjson',
  read({ model, tools, messages: sent, think, options }) {
    // Ollama takes arguments as objects and pictures beside the text, so both are brought into the
    // common form. `think` may be a boolean, and is passed on as such.
    return {
      ...{ model, tools, max_tokens: options?.num_predict, reasoning_effort: think },
      messages: sent.map(({ images = [], content, tool_calls, ...message }: Body) => ({
        ...message,
        content: [
          ...(content ? [{ type: 'text', text: content }] : []),
          ...images.map((url: string) => ({ type: 'image_url', image_url: { url } })),
        ],
        tool_calls: tool_calls?.map((made: Body) => ({
          ...made,
          function: { ...made.function, arguments: JSON.stringify(made.function.arguments) },
        })),
      })),
    };
  },
  write({ thoughts, text = '', calls, end, tokens }, { model }) {
    // The reverse of `read`: arguments must be valid JSON here, or parsing throws.
    const tool_calls = calls.map(({ id, name, arguments: input }, index) => ({
      ...{ id, function: { index, name, arguments: JSON.parse(input) } },
    }));
    const line = (message: object, more: object = { done: false }) =>
      `${JSON.stringify({ model, message: { role: 'assistant', content: '', ...message }, ...more })}\n`;
    // Each piece is a whole JSON line. Calls don't show in `done_reason`, which is 'stop' for them
    // too; a client has to look at the messages.
    return [
      line({ thinking: thoughts }),
      ...(text ? [line({ content: text })] : []),
      ...(calls.length > 0 ? [line({ tool_calls })] : []),
      line(
        {},
        {
          ...{ done: true, done_reason: end === 'length' ? 'length' : 'stop' },
          ...{ prompt_eval_count: tokens.question, eval_count: tokens.answer },
        },
      ),
    ];
  },
};
