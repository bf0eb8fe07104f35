import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { listenOnLoopback } from '#loopback/listen.ts';

const ANSWERS: Record<string, object> = {
  '/v1/search': { results: { result: [{ title: 'Milk', url: 'https://milk.test' }] } },
  '/customsearch/v1': { items: [{ title: 'Tea', link: 'https://tea.test', snippet: 'Is hot.' }] },
  '/search': { results: [{ title: 'Coffee', url: 'https://coffee.test', text: 'Is black.' }] },
  '/open-apis/auth/v3/tenant_access_token/internal': { code: 0, tenant_access_token: 'tenant' },
  '/open-apis/im/v1/messages': { code: 0 },
};

interface SeenRequest {
  path: string;
  key?: string;
  body: string;
}

/** Stands in for all internet services that agents use. Requests to the paths in `failing` fail. */
export async function startOutsideServices(failing: string[] = []) {
  const seen: SeenRequest[] = [];
  const server = createServer(async (request, response) => {
    const { url = '', headers } = request;
    const key = headers['x-api-key'] ?? headers['x-goog-api-key'] ?? headers.authorization;
    seen.push({ path: url, key: key?.toString(), body: await text(request) });
    const [path = ''] = url.split('?');
    const answer = failing.includes(path) ? undefined : ANSWERS[path];
    response.statusCode = answer ? 200 : 503;
    response.end(JSON.stringify(answer ?? { error_msg: 'Busy' }));
  });
  const port = await listenOnLoopback(server);
  const address = `http://127.0.0.1:${port}`;
  return {
    seen,
    /** Makes the agent backend use this server. */
    env: {
      QUELIX_QUERIT_URL: address,
      QUELIX_GOOGLE_SEARCH_URL: `${address}/`,
      QUELIX_EXA_URL: address,
      QUELIX_LARK_URL: address,
    },
    close: () => server.close(),
  };
}

export type OutsideStandIn = Awaited<ReturnType<typeof startOutsideServices>>;
