import type { IncomingMessage } from 'node:http';
import type { ChatRunRequest } from '#api/backend.ts';
import type { CompletionRequest } from './conversation.ts';
import { type Body, chatCompletions, type Dress, type Protocol } from './protocols.ts';

export interface Refusal {
  status: number;
  body: unknown;
}

/** Returns what the service answers to a question that breaks the rule. */
type Rule = (body: Body, request: IncomingMessage) => Refusal | false;

/** In tokens. */
export const USUAL_SIZE = 20_000;

export interface StrictService {
  wants: string;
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
  /** How many tokens it takes, if that isn't `USUAL_SIZE`. */
  size?: number;
  /** Its answer to longer questions. Without one, it says nothing. */
  tooLong?: Refusal;
  /** Returns what its model gets to read, if that isn't all. */
  cut?(question: CompletionRequest, body: Body): CompletionRequest;
  /** In tokens. */
  thoughtLength?: number;
  /** If there is less room than this, in tokens, the model fills it with thoughts. */
  roomForThoughts?: number;
  /** How the ids of calls begin. */
  callId?: string;
  /** Its model doesn't think before each call. */
  thinksRarely?: boolean;
  /** It doesn't want its model's thoughts back. */
  forgetsThoughts?: boolean;
  /** The work log shows its model's thoughts, because that is all it says between calls. */
  thinksAloud?: boolean;
  /** It can't be told how hard to think. */
  refusesEffort?: boolean;
}

export const refusal = (status: number, message: string, more: object = {}): Refusal => ({
  status,
  body: { error: { message, ...more } },
});

export const unknownIn = (sent: object, known: string) =>
  Object.keys(sent).find((field) => !known.split(' ').includes(field));

/** The thoughts stand in a field of their own. */
export const inField =
  (field: string): Dress =>
  ({ thoughts }) =>
    thoughts ? { first: { [field]: thoughts } } : {};

export const chat = (dress: Dress, address = '/v1') => ({
  [`${address}/chat/completions`]: chatCompletions(dress),
});

/** Roughly as models count them. Pictures are left out. */
export function countTokens(sent: unknown): number {
  const text = JSON.stringify(sent, (key, value) => (key === 'image_url' ? '' : value));
  return Math.ceil(text.length / 4);
}
