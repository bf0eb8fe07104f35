import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { setTimeout as sleep } from 'node:timers/promises';
import { listenOnLoopback } from '#loopback/listen.ts';
import { type CompletionRequest, Conversation, findFault, textOf } from './conversation.ts';
import type { Answer, Recording } from './recording.ts';

/** Short enough to split words and JSON. */
const PIECE_LENGTH = 24;
const CHARACTERS_PER_TOKEN = 4;

export interface ModelServer {
  /**
   * Returns the address of a service that answers with this recording, and whose model takes so many
   * tokens at once.
   */
  play(name: string, recording: Recording, contextWindow?: number): string;
  /** Returns the requests that the recording of this name received. */
  requestsTo(name: string): CompletionRequest[];
  /** Returns how many requests were cancelled before the answer was complete. */
  abandoned(name: string): number;
  /** Returns the largest number of requests that were open at the same time. */
  mostAtOnce(name: string): number;
  close(): void;
}

interface Playing {
  abandoned: number;
  open: number;
  mostAtOnce: number;
  recording: Recording;
  contextWindow: number | undefined;
  requests: CompletionRequest[];
  /** How often the same messages were sent, by the answers that were due. */
  attempts: Map<string, number>;
}

/**
 * A model service with the chat-completions protocol that gives recorded answers. The next answer
 * depends only on the messages, so that several agents can ask at once and interrupted ones can
 * start over.
 */
export async function startModelServer(): Promise<ModelServer> {
  const playing = new Map<string, Playing>();

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, name = '', ...path] = (request.url ?? '').split('/');
    const one = playing.get(name);
    if (one && path.join('/') === 'api/tags') {
      response.end(JSON.stringify({ models: [{ name: 'recorded' }] }));
      return;
    }
    if (one?.contextWindow && path.join('/') === 'v1/models') {
      const model = { id: 'recorded', max_model_len: one.contextWindow };
      response.end(JSON.stringify({ data: [model] }));
      return;
    }
    if (!one || path.join('/') !== 'v1/chat/completions') return refuse(response, 404, 'Not found');
    const body = (await json(request)) as CompletionRequest;
    // Whatever it was recorded for, it leaves risky steps to the user. It doesn't say why.
    if (isReview(body)) return send(response, { text: 'ask' }, body);
    one.requests.push(body);
    one.open += 1;
    one.mostAtOnce = Math.max(one.mostAtOnce, one.open);
    response.once('close', () => {
      one.open -= 1;
      if (!response.writableFinished) one.abandoned += 1;
    });
    const fault = findFault(body);
    if (fault) return refuse(response, 400, fault);
    try {
      await send(response, await nextAnswer(one, body), body);
    } catch (error) {
      refuse(response, 400, (error as Error).message);
    }
  }

  const server = createServer((request, response) => void answer(request, response));
  const port = await listenOnLoopback(server);
  return {
    play(name, recording, contextWindow) {
      const counts = { abandoned: 0, open: 0, mostAtOnce: 0 };
      playing.set(name, { recording, contextWindow, requests: [], attempts: new Map(), ...counts });
      return `http://127.0.0.1:${port}/${name}/v1`;
    },
    requestsTo: (name) => playing.get(name)?.requests ?? [],
    abandoned: (name) => playing.get(name)?.abandoned ?? 0,
    mostAtOnce: (name) => playing.get(name)?.mostAtOnce ?? 0,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

function isReview({ messages }: CompletionRequest): boolean {
  const last = messages.at(-1);
  return last !== undefined && /<\/step>\n(?:Answer|You have answered) "ask".*$/.test(textOf(last));
}

async function nextAnswer(
  { recording, attempts }: Playing,
  body: CompletionRequest,
): Promise<Answer> {
  const sent = new Conversation(body);
  const { role, turns, done } = findTurns(recording, sent);
  const turn = turns[done];
  if (!turn) throw new Error(`The recording of ${role} has no answer ${done + 1}`);

  const key = `${role} ${done}`;
  const attempt = attempts.get(key) ?? 0;
  attempts.set(key, attempt + 1);
  const next = Array.isArray(turn) ? (turn[attempt] ?? turn.at(-1)) : turn;
  return typeof next === 'function' ? next(sent) : (next ?? {});
}

/** Finds the agent's recording, and how many answers it has already received. */
function findTurns(recording: Recording, { messages, tools }: Conversation) {
  const answersAfter = (start: number) =>
    messages.slice(start + 1).filter(({ role }) => role === 'assistant').length;
  if (Array.isArray(recording))
    return { role: 'the agent', turns: recording, done: answersAfter(-1) };
  if (tools.includes('make_plan')) {
    return { role: 'the coordinator', turns: recording.coordinator ?? [], done: answersAfter(-1) };
  }
  const places = Object.entries(recording).map(([role, turns]) => {
    const place = messages.findLastIndex(
      (message) => message.role === 'user' && textOf(message).includes(role),
    );
    return { role, turns, place };
  });
  const [latest] = places.sort((a, b) => b.place - a.place);
  if (!latest || latest.place < 0) throw new Error('Nothing was recorded for this agent');
  return { ...latest, done: answersAfter(latest.place) };
}

async function send(
  response: ServerResponse,
  answer: Answer,
  request: CompletionRequest,
): Promise<void> {
  const { model, stream_options } = request;
  const { calls = [], status, message, afterMs, pieceMs, isCut, isTooLong } = answer;
  if (afterMs) await sleep(afterMs, undefined, { ref: false });
  if (status) return refuse(response, status, message ?? `The service answers ${status}`);

  response.writeHead(200, { 'Content-Type': 'text/event-stream' });
  const write = (more: object) => {
    const chunk = { id: 'chatcmpl-1', object: 'chat.completion.chunk', created: 0, model, ...more };
    response.write(`data: ${JSON.stringify(chunk)}\n\n`);
  };
  const tell = (delta: object, finish_reason: string | null = null) =>
    write({ choices: [{ index: 0, delta, finish_reason }] });

  const pieces = piecesOf(answer);
  const isHalf = isCut || isTooLong;
  for (const piece of isHalf ? pieces.slice(0, Math.ceil(pieces.length / 2)) : pieces) {
    if (pieceMs) await sleep(pieceMs, undefined, { ref: false });
    tell(piece);
  }
  if (isCut) {
    // Gives the client time to receive what was sent so far.
    await sleep(10);
    response.destroy();
    return;
  }
  tell({}, isTooLong ? 'length' : calls.length > 0 ? 'tool_calls' : 'stop');
  if (stream_options?.include_usage) {
    const prompt_tokens = Math.ceil(new Conversation(request).text.length / CHARACTERS_PER_TOKEN);
    const usage = { prompt_tokens, completion_tokens: 20, total_tokens: prompt_tokens + 20 };
    write({ choices: [], usage });
  }
  response.end('data: [DONE]\n\n');
}

/** Splits the answer into the pieces in which it is sent. */
function piecesOf({ text = '', calls = [] }: Answer): object[] {
  const split = (whole: string) => whole.match(new RegExp(`[^]{1,${PIECE_LENGTH}}`, 'gu')) ?? [];
  return [
    { role: 'assistant', content: '' },
    ...split(text).map((content) => ({ content })),
    ...calls.flatMap(({ name, arguments: parameters }, index) => [
      {
        tool_calls: [
          {
            index,
            id: `call_${randomUUID()}`,
            type: 'function',
            function: { name, arguments: '' },
          },
        ],
      },
      ...split(parameters).map((piece) => ({
        tool_calls: [{ index, function: { arguments: piece } }],
      })),
    ]),
  ];
}

function refuse(response: ServerResponse, status: number, message: string): void {
  const headers = { 'Content-Type': 'application/json', 'Retry-After': '0' };
  response.writeHead(status, headers).end(JSON.stringify({ error: { message } }));
}
