import { createHash, type Hash } from 'node:crypto';
import type { AssistantModelMessage, ModelMessage } from 'ai';
import type { Tool } from '../tools/tool.ts';

type Part = Exclude<AssistantModelMessage['content'], string>[number];
type Thought = Extract<Part, { type: 'reasoning' }>;

/** Some services sign thoughts, and refuse them once anything that stood before them has changed. */
function isSigned(part: Part): part is Thought {
  if (part.type !== 'reasoning') return false;
  return Boolean(part.providerOptions?.anthropic || part.providerOptions?.bedrock);
}

/** The signed thoughts are a summary for the user, the others are the model's own. */
export function remarkIn(parts: Part[]): string {
  const thoughts = parts.filter(isSigned).map(({ text }) => text.trim());
  return thoughts.filter(Boolean).join('\n\n');
}

/** Notes in an answer's thoughts which question they belong to. */
export function bindThoughts(parts: Part[], question: string): Part[] {
  const note = (thought: Thought) => ({
    ...thought,
    providerOptions: { ...thought.providerOptions, quelix: { question } },
  });
  return parts.map((part) => (isSigned(part) ? note(part) : part));
}

/**
 * Leaves out the thoughts that belong to another question than what stands before them now, and
 * returns what identifies this one.
 */
export function keepBoundThoughts({
  instructions,
  tools,
  messages,
}: {
  instructions: string;
  tools: Record<string, Tool>;
  messages: ModelMessage[];
}): { messages: ModelMessage[]; question: string } {
  const offered = Object.entries(tools).map(([name, { description, schema }]) => [
    name,
    description,
    schema,
  ]);
  const before = createHash('sha256').update(JSON.stringify([instructions, offered]));
  const kept = messages.map((message) => {
    const valid = message.role === 'assistant' ? withValidThoughts(message, idOf(before)) : message;
    add(before, valid);
    return valid;
  });
  return { messages: kept, question: idOf(before) };
}

function withValidThoughts(
  message: AssistantModelMessage,
  question: string,
): AssistantModelMessage {
  if (typeof message.content === 'string') return message;
  const isValid = message.content.every(
    (part) => !isSigned(part) || part.providerOptions?.quelix?.question === question,
  );
  return isValid ? message : withoutReasoning(message);
}

export function withoutReasoning(message: AssistantModelMessage): AssistantModelMessage {
  if (typeof message.content === 'string') return message;
  return { ...message, content: message.content.filter(({ type }) => type !== 'reasoning') };
}

function idOf(hash: Hash): string {
  return hash.copy().digest('base64url').slice(0, 16);
}

function add(hash: Hash, { role, content }: ModelMessage): void {
  hash.update(role);
  for (const part of typeof content === 'string' ? [content] : content) {
    // A picture written as JSON would be very long.
    const data = typeof part === 'object' && part.type === 'file' && part.data;
    hash.update(data instanceof Uint8Array ? data : JSON.stringify(part));
  }
}
