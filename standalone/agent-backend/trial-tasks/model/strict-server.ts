import { createServer, type IncomingMessage } from 'node:http';
import { json } from 'node:stream/consumers';
import type { ChatRunRequest } from '#api/backend.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { type CompletionRequest, Conversation, findFault, isSummaryDue } from './conversation.ts';
import { type Body, chatCompletions, type Dress, type Protocol, type Said } from './protocols.ts';
import type { Answer } from './recording.ts';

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

/** A question, as its model could read it. */
export interface Asked {
  path: string;
  sent: Conversation;
  isSummary: boolean;
  /** As the user chose them. */
  settings: Pick<CompletionRequest, 'reasoning_effort' | 'max_tokens'>;
  /** The rule that it broke. */
  broke?: string;
  /** Its model's thoughts behind earlier calls that didn't come back. */
  lostThoughts: string[];
}

/** In tokens. */
const USUAL_THOUGHTS = 100;
const ANSWER = 50;
/** Of all services together, so that none of them mistakes another one's thoughts for its own. */
let answers = 0;

/** A model service that refuses what the real one refuses. `answer` is its model. */
export async function startStrictService(
  service: StrictService,
  answer: (sent: Conversation) => Answer,
) {
  const { rules, faults, size = USUAL_SIZE, tooLong, callId = 'call_' } = service;
  const { thoughtLength = USUAL_THOUGHTS, roomForThoughts = 0, thinksRarely } = service;
  const asked: Asked[] = [];
  const marks: string[] = [];
  let isLoaded = false;

  function judge(
    question: CompletionRequest,
    body: Body,
    request: IncomingMessage,
  ): [broke: string, Refusal] | null {
    const fault = findFault(question);
    if (fault) return [fault, { status: 400, body: { error: { message: fault } } }];
    for (const [name, rule] of Object.entries({ ...faults, ...rules })) {
      const refusal = rule(body, request);
      if (refusal) return [name, refusal];
    }
    return null;
  }

  /** Returns the model's answer, or only thoughts if there is no room for it. */
  function think(question: CompletionRequest): Said {
    answers += 1;
    const mark = String(answers).padStart(8, '0');
    const isSilent = thinksRarely && asked.length % 2 === 0;
    const words = `I look up what is due (${mark}).`.padEnd(4 * thoughtLength, ' Let me see.');
    const thoughts = isSilent ? '' : words;
    const length = countTokens([question.messages, question.tools]);
    const tokens = { question: length, answer: thoughtLength + ANSWER };
    const room = size - length - thoughtLength - ANSWER;
    if (room < roomForThoughts) {
      return { mark, thoughts, calls: [], end: length > size ? 'stop' : 'length', tokens };
    }
    const { text, calls = [] } = answer(new Conversation(question));
    if (thoughts && calls.length > 0) marks.push(mark);
    return {
      ...{ mark, thoughts, text, tokens },
      calls: calls.map((call, index) => ({ id: `${callId}${mark}${index}`, ...call })),
      end: calls.length > 0 ? 'tool_calls' : 'stop',
    };
  }

  const server = createServer(async (request, response) => {
    const path = new URL(request.url ?? '', 'http://service').pathname;
    const send = ({ status, body }: Refusal) =>
      response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
    isLoaded ||= /chat|generate/.test(path);
    const page = service.pages?.[path];
    if (page) return send({ status: 200, body: page(isLoaded) });
    const notFound = { status: 404, body: { error: { message: 'Not found' } } };
    if (request.method !== 'POST') return send(notFound);

    const body = (await json(request)) as Body;
    const protocol = service.protocols[path];
    const question: CompletionRequest = protocol?.read(body) ?? { model: '', messages: [] };
    const read = service.cut?.(question, body) ?? question;
    const text = JSON.stringify(body);
    const { reasoning_effort, max_tokens } = question;
    const one: Asked = {
      ...{ path, sent: new Conversation(read), settings: { reasoning_effort, max_tokens } },
      isSummary: isSummaryDue(question),
      lostThoughts: marks.filter((mark) => !text.includes(`(${mark})`)),
    };
    asked.push(one);
    const [broke, refusal] = protocol
      ? (judge(question, body, request) ?? [])
      : [`no ${path}`, notFound];
    one.broke = broke;
    if (refusal || !protocol) return send(refusal ?? notFound);
    const said = think(read);
    if (!said.text && said.calls.length === 0) one.broke = 'size';
    if (said.tokens.question > size && tooLong) return send(tooLong);
    response.writeHead(200, { 'Content-Type': protocol.type });
    for (const part of protocol.write(said, body)) response.write(part);
    response.end();
  });
  const port = await listenOnLoopback(server);
  return {
    address: `http://127.0.0.1:${port}`,
    asked,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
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
