import { createHash } from 'node:crypto';
import type { AssistantModelMessage, ModelMessage } from 'ai';
import type { Route } from './providers.ts';
import { withoutReasoning } from './signed-thoughts.ts';

/** How a service wants to be asked for one of its models, as its refusals have shown. */
export interface Quirks extends Route {
  /** Whether `reasoning_content` has to stand in every answer that goes back, or in none. */
  thoughts?: 'everywhere' | 'nowhere';
  /** Whether the user may only speak after an answer, and not right after a tool's result. */
  wantsAnswerBetween?: true;
  /** Whether calls need ids of nine letters or digits, as in Mistral's templates. */
  shortIds?: true;
  /** Whether the model can't be asked to sum up its thoughts for the user. */
  hidesThoughts?: true;
  /** Whether it can't keep a question for the next one. */
  keepsNothing?: true;
  /** How many pictures it takes at once, if that is fewer than usual. */
  mostPictures?: number;
  /** How many tools it takes at once. */
  mostTools?: number;
  refusedEfforts?: string[];
  /** How many tokens an answer may have, if that is fewer than we ask for. */
  longestAnswer?: number;
  /** How many tokens a question and its answer may have together. */
  contextWindow?: number;
}

interface Refusal {
  reason: string;
  /** The parameter that it is about, if the service names it apart. */
  parameter: string;
  messages: ModelMessage[];
  effort: string | undefined;
  /** How many tokens the answer could have had, if we chose that. */
  longestAnswer: number | undefined;
}

/** Kept until the backend ends, so that each rule costs one refusal. */
const known = new Map<string, Quirks>();
/** Answers whose thoughts aren't taken back any more. */
const thoughtless = new WeakSet<ModelMessage>();

/**
 * What a refusal says, and what the service wants instead. Null means that this can't be the reason.
 * The first that is new counts, because many refusals also mention the thinking effort.
 */
const WORKAROUNDS: [says: RegExp, (refusal: Refusal, quirks: Quirks) => Quirks | null][] = [
  [/(isn.t|is not) supported on this route/i, () => ({ usesOtherPrefix: true })],
  [/\/responses\b|support the '\S+\/chat\/completions' API/i, () => ({ usesResponses: true })],
  [
    /reasoning_content/,
    ({ reason }) => {
      const isExtra = /extra|permitted|allowed|supported|unknown|unexpected|unrecognized/i;
      return { thoughts: isExtra.test(reason) ? 'nowhere' : 'everywhere' };
    },
  ],
  [/\bids?\b.*(\b9\b|\bnine\b)/i, () => ({ shortIds: true })],
  [/\buser\b.{0,9} after .{0,9}\btool\b/, () => ({ wantsAnswerBetween: true })],
  [/adaptive|thinking\.(type|display)|temperature.*thinking/, () => ({ hidesThoughts: true })],
  [/cach/i, () => ({ keepsNothing: true })],
  [/max\w*tokens|output tokens/i, shortenAnswer],
  [
    /effort|reasoning|\bthink/i,
    ({ effort }, { refusedEfforts = [] }) =>
      effort ? { refusedEfforts: [...refusedEfforts, effort] } : null,
  ],
];
/** Thoughts may be signed or encrypted, for example for another key. */
const SPOILT_THOUGHTS = /invalid.{0,9}signature|encrypted|thinking.{0,9} blocks?\b/i;

/** What every model can write, and every service takes. In tokens. */
const SHORT_ANSWER = 4096;
/** A model whose context window takes this many answers needs a shorter question, not a shorter answer. */
const LARGE_WINDOW = 4;

function shortenAnswer({ reason, longestAnswer }: Refusal): Quirks | null {
  if (!longestAnswer) return null;
  // Many services refuse what the question and the longest answer have together.
  const isTogether = /context|input|prompt/i.test(reason);
  const isLargeWindow = numbersIn(reason).some((number) => number > longestAnswer * LARGE_WINDOW);
  if (isTogether && !isLargeWindow) return { longestAnswer: SHORT_ANSWER };
  const limit = limitIn(reason, longestAnswer);
  if (limit < longestAnswer) return { longestAnswer: limit };
  return isTogether ? null : { longestAnswer: SHORT_ANSWER };
}

/** `model` is the id of a connected model. */
export function quirksOf(model: string): Quirks {
  return known.get(model) ?? {};
}

export function remember(model: string, change: Quirks): void {
  known.set(model, { ...quirksOf(model), ...change });
}

/** Call this when the user has changed the settings, which may have been the reason for refusals. */
export function forget(model: string): void {
  known.delete(model);
}

/**
 * Returns what to change so that the service may accept the same question, or null. `asked` are the
 * quirks that it was asked with, and `tried` those of them that this question's refusals have shown.
 */
export function findWorkaround(refusal: Refusal, asked: Quirks, tried: Quirks): Quirks | null {
  const { reason, parameter, messages } = refusal;
  if (SPOILT_THOUGHTS.test(reason)) {
    const refused = messages.filter((one) => thoughtsIn(one) !== null && !thoughtless.has(one));
    for (const message of refused) thoughtless.add(message);
    if (refused.length > 0) return {};
  }
  for (const [says, workaround] of WORKAROUNDS) {
    const change = says.test(`${reason} ${parameter}`) && workaround(refusal, asked);
    if (!change) continue;
    const isNew = Object.entries(change).some(
      ([key, value]) => !(key in tried) && asked[key as keyof Quirks] !== value,
    );
    if (isNew) return change;
  }
  return null;
}

/**
 * Returns the limit that a refusal names, if any. The refused question was longer than that: `tokens`
 * is its estimated length.
 */
export function limitIn(reason: string, tokens: number): number {
  // Other numbers are a version, a date or an id. Those behind the limit and the length are parts of the length.
  const [first = tokens, second = tokens] = numbersIn(reason).filter(
    (number) => number > tokens / 4 && number < tokens * 4,
  );
  return Math.min(tokens, first, second);
}

function numbersIn(text: string): number[] {
  return (text.match(/\d[\d,]*/g) ?? []).map((number) => Number(number.replaceAll(',', '')));
}

const BETWEEN: AssistantModelMessage = {
  role: 'assistant',
  content: [{ type: 'text', text: 'I see.' }],
};

/** Returns the messages in the form that the service accepts. */
export function inForm(
  messages: ModelMessage[],
  { thoughts, wantsAnswerBetween, shortIds }: Quirks,
): ModelMessage[] {
  return messages.flatMap((given, index) => {
    const message = shortIds ? withShortIds(given) : given;
    if (message.role === 'assistant') {
      if (thoughts === 'nowhere' || thoughtless.has(message)) return withoutReasoning(message);
      return thoughts === 'everywhere' ? withSomeThought(message) : message;
    }
    const isAfterResult = message.role === 'user' && messages[index - 1]?.role === 'tool';
    return isAfterResult && wantsAnswerBetween ? [BETWEEN, message] : message;
  });
}

function withShortIds(message: ModelMessage): ModelMessage {
  if (typeof message.content === 'string') return message;
  const content = message.content.map((part) =>
    'toolCallId' in part ? { ...part, toolCallId: shortId(part.toolCallId) } : part,
  );
  return { ...message, content } as ModelMessage;
}

function shortId(id: string): string {
  return /^[a-z\d]{9}$/i.test(id) ? id : createHash('sha256').update(id).digest('hex').slice(0, 9);
}

function withSomeThought(message: AssistantModelMessage): AssistantModelMessage {
  if (typeof message.content === 'string' || thoughtsIn(message)) return message;
  // Not every service takes an empty text for a thought.
  const thought = { type: 'reasoning', text: ' ' } as const;
  return { ...message, content: [thought, ...message.content] };
}

/** Null if there are none. Encrypted ones have no text. */
function thoughtsIn({ role, content }: ModelMessage): string | null {
  if (role !== 'assistant' || typeof content === 'string') return null;
  const thoughts = content.flatMap((part) => (part.type === 'reasoning' ? part.text : []));
  return thoughts.length > 0 ? thoughts.join('') : null;
}
