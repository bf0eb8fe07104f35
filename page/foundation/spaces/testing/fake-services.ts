import { vi } from 'vitest';

type Answer = unknown | ((body: unknown) => unknown);

/**
 * Cloud and backend that answer what the test says, by method and path, and "not found" to all else.
 * Gives the requests in the order in which they came.
 */
export function fakeServices(answers: Record<string, Answer>): string[] {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (url: string, init: { method?: string; body?: string } = {}) => {
    const name = `${init.method ?? 'GET'} ${new URL(url).pathname}`;
    asked.push(name);
    const known = answers[name];
    const body = init.body && JSON.parse(init.body);
    const answer = typeof known === 'function' ? await known(body) : known;
    if (answer === undefined) return Response.json({ detail: 'Not found' }, { status: 404 });
    return Response.json(answer);
  });
  return asked;
}
