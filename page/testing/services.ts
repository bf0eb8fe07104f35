import { vi } from 'vitest';
import type { BackendRequests } from '#api/backend.ts';
import type { CloudRequests } from '#api/cloud.ts';
import type { Answer } from '#api/requests.ts';
import { setConnectionConfig } from '#page/foundation/requests/connection.ts';

type Requests = BackendRequests & CloudRequests;

type Filled<Name> = Name extends `${infer Start}{${string}}${infer Rest}`
  ? `${Start}${string}${Filled<Rest>}`
  : Name;

/** For example "GET /runs/{runId}/events", or one with its places filled. */
export type RequestName = Filled<keyof Requests>;

type AnswerTo<Name> = {
  [Known in keyof Requests]: Name extends Filled<Known> ? Answer<Requests, Known> : never;
}[keyof Requests];

/** Tests give only the fields that matter to them. */
type Part<Whole> = Whole extends object
  ? { [Field in keyof Whole]?: Part<Whole[Field]> }
  : Whole extends string
    ? string
    : Whole;
/** A refusal has a code, or a status of its own. */
type Given<Name> = Part<AnswerTo<Name>> | { code: number; text: string };
type Answered<Name> = Given<Name> | Response | undefined;
/** A function that throws is a connection that breaks; one that returns nothing refuses. */
export type Reply<Name> =
  Given<Name> | ((request: SentRequest) => Answered<Name> | Promise<Answered<Name>>);

export interface SentRequest {
  /** Without the query. */
  name: string;
  method: string;
  /** With the query. */
  path: string;
  query: Record<string, string>;
  body?: Record<string, unknown>;
  signal?: AbortSignal | null;
}

/**
 * Cloud and backend for the page's own requests. They answer what the test says, the last given first,
 * and refuse everything else.
 */
export function startServices<Names extends RequestName = never>(
  answers?: { [Name in Names]: Reply<Name> },
) {
  const replies: [RegExp, unknown][] = [];
  const asked: SentRequest[] = [];
  const names: string[] = [];

  function answer<Name extends RequestName>(name: Name, reply: Reply<Name>): void {
    replies.push([patternOf(name), reply]);
  }
  for (const [name, reply] of Object.entries(answers ?? {})) replies.push([patternOf(name), reply]);

  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    init.signal?.throwIfAborted();
    const { hostname, pathname, search, searchParams } = new URL(address);
    // The page finds out whether streams may have names of their own.
    if (hostname === 's0.localhost') return Response.json({});
    const { method = 'GET', body, signal } = init;
    const request: SentRequest = {
      name: `${method} ${pathname}`,
      method,
      path: pathname + search,
      query: Object.fromEntries(searchParams),
      body: typeof body === 'string' ? JSON.parse(body) : undefined,
      signal,
    };
    asked.push(request);
    names.push(request.name);
    const [, reply] = replies.findLast(([pattern]) => pattern.test(request.name)) ?? [];
    const given = typeof reply === 'function' ? await reply(request) : reply;
    if (given === undefined) return refusal('Not found', 404);
    return given instanceof Response ? given : Response.json(given);
  });

  return {
    asked,
    /** Of what was asked, in its order. */
    names,
    /** From now on the request is answered so. */
    answer,
    /** How it has been answered until now, for a test that lets only the answer be lost. */
    replyTo(name: RequestName): (request: SentRequest) => unknown {
      const [, reply] =
        replies.findLast(([pattern]) => pattern.source === patternOf(name).source) ?? [];
      return (request) => (typeof reply === 'function' ? reply(request) : reply);
    },
    requestsTo(name: RequestName): SentRequest[] {
      const pattern = patternOf(name);
      return asked.filter((request) => pattern.test(request.name));
    },
  };
}

export type Services = ReturnType<typeof startServices>;

function patternOf(name: string): RegExp {
  const parts = name.split(/\{\w+\}/).map((part) => part.replace(/[.*+?^$()|[\]\\]/g, '\\$&'));
  return new RegExp(`^${parts.join('[^/]+')}$`);
}

export function refusal(detail: unknown, status = 500): Response {
  return Response.json({ detail }, { status });
}

/** An answer that comes when the test says so. */
export function heldAnswer<Value = object>() {
  let give: (answer: Value) => void = () => {};
  let refuse: () => void = () => {};
  const promise = new Promise<Value>((resolve, reject) => {
    give = resolve;
    refuse = () => reject(new Error('refused'));
  });
  return { promise, give, refuse };
}

/** Lets everything happen that waits for nothing else. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 10; turn += 1) await new Promise((resolve) => setImmediate(resolve));
}
