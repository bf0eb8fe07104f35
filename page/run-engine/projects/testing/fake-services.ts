import { vi } from 'vitest';
import { setConnectionConfig } from '#page/foundation/requests/connection.ts';
import { memoryStorage } from '#page/foundation/testing/memory-storage.ts';

export interface SentRequest {
  /** For example "GET /runs". */
  name: string;
  query: Record<string, string>;
  body: unknown;
}

type Answer = (request: SentRequest) => unknown;

/**
 * Both services of the page. Each answer is asked for by the start of a request's name, the last given
 * first; an answer that throws is a refusal, and one that waits is slow. What has no answer is refused.
 */
export function fakeServices() {
  const answers: [string, Answer][] = [];
  const sent: SentRequest[] = [];
  vi.stubGlobal('localStorage', memoryStorage());
  setConnectionConfig({ backendEndpoint: 'http://localhost:5001' });
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    const url = new URL(address);
    const request: SentRequest = {
      name: `${init.method ?? 'GET'} ${url.pathname}`,
      query: Object.fromEntries(url.searchParams),
      body: init.body && JSON.parse(String(init.body)),
    };
    sent.push(request);
    const [, answer] = answers.findLast(([start]) => request.name.startsWith(start)) ?? [];
    try {
      if (!answer) throw new Error(`no answer to ${request.name}`);
      return Response.json(await answer(request));
    } catch (error) {
      return Response.json({ detail: (error as Error).message }, { status: 500 });
    }
  });
  return {
    answer: (start: string, answer: Answer) => void answers.push([start, answer]),
    sent: (start: string) => sent.filter(({ name }) => name.startsWith(start)),
  };
}

/** An answer that comes when the test says so. */
export function heldAnswer() {
  let give: (answer: unknown) => void = () => {};
  let refuse: () => void = () => {};
  const promise = new Promise((resolve, reject) => {
    give = resolve;
    refuse = () => reject(new Error('refused'));
  });
  return { promise, give, refuse };
}
