import { isRecord } from '#api/json.ts';

interface ToolCall {
  id: string;
  type: string;
  function: { name: string; arguments: string };
}

export type Part =
  { type: 'text'; text: string } | { type: 'image_url'; image_url: { url: string } };

export interface Message {
  role: 'system' | 'user' | 'assistant' | 'tool';
  content?: string | Part[] | null;
  tool_calls?: ToolCall[];
  tool_call_id?: string;
}

export interface CompletionRequest {
  model: string;
  stream?: boolean;
  stream_options?: { include_usage?: boolean };
  reasoning_effort?: string;
  max_tokens?: number;
  messages: Message[];
  tools?: { type: string; function: { name: string; parameters?: object } }[];
}

/**
 * The messages that a model received. Recorded answers pick texts from them, as a real model would.
 */
export class Conversation {
  readonly messages: Message[];
  readonly tools: string[];

  constructor(request: CompletionRequest) {
    this.messages = request.messages;
    this.tools = request.tools?.map((tool) => tool.function.name) ?? [];
  }

  /** Everything that was said, including the results of tools. */
  get text(): string {
    return this.messages.map(textOf).join('\n');
  }

  /** The result of the last tool call. */
  get result(): string {
    return textOf(this.messages.findLast(({ role }) => role === 'tool'));
  }

  /** All pictures, as data URLs. */
  get pictures(): string[] {
    const parts = this.messages.flatMap(({ content }) => (Array.isArray(content) ? content : []));
    return parts.flatMap((part) => (part.type === 'image_url' ? [part.image_url.url] : []));
  }

  /** Returns the newest match: its first group, or all of it. Fails if there is none. */
  find(pattern: RegExp): string {
    for (const message of this.messages.toReversed()) {
      const found = pattern.exec(textOf(message));
      if (found) return found[1] ?? found[0];
    }
    throw new Error(`The model was not told ${pattern}`);
  }
}

export function textOf(message: Message | undefined): string {
  const content = message?.content ?? '';
  if (typeof content === 'string') return content;
  return content.map((part) => (part.type === 'text' ? part.text : '')).join('\n');
}

/** Whether the agent wants a summary of its own work. */
export function isSummaryDue({ messages }: Pick<Conversation, 'messages'>): boolean {
  return /^Sum up/.test(textOf(messages.at(-1)));
}

/** Returns why a strict service would refuse these messages, or null if it would accept them. */
export function findFault({ messages, tools = [] }: CompletionRequest): string | null {
  for (const { function: tool } of tools) {
    if (!/^[a-z_][\w-]{0,63}$/i.test(tool.name)) return `"${tool.name}" can't name a tool`;
    const { type, ...rules } = (tool.parameters ?? {}) as Record<string, unknown>;
    const refused = ['anyOf', 'oneOf', 'allOf', 'enum', 'not'].find((rule) => rule in rules);
    if (type !== 'object' || refused) return `${tool.name} takes no object, or has ${refused}`;
  }
  let open = new Set<string>();
  for (const message of messages) {
    if (message.role === 'tool') {
      if (!open.delete(message.tool_call_id ?? '')) return 'A tool result belongs to no call';
      continue;
    }
    if (open.size > 0) return 'A tool call has no result';
    const calls = message.tool_calls ?? [];
    if (!textOf(message) && !Array.isArray(message.content) && calls.length === 0) {
      return `A message of the ${message.role} is empty`;
    }
    if (calls.some((call) => !holdsRecord(call.function.arguments))) {
      return 'The arguments of a tool call are no JSON object';
    }
    open = new Set(calls.map(({ id }) => id));
  }
  return open.size > 0 ? 'A tool call has no result' : null;
}

function holdsRecord(json: string): boolean {
  try {
    return isRecord(JSON.parse(json));
  } catch {
    return false;
  }
}
