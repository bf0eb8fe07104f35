/*
 * Runs one local HTTP server that plays several internet services at once, told apart by the path
 * of the request. Each request is recorded with its key and body before an answer is chosen, so
 * refused ones are recorded too. Callers pass `env` to the backend to direct it here, and read
 * `seen` afterwards.
 */
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { listenOnLoopback } from '#loopback/listen.ts';

/**
 * The keys are paths without their query, since the query is cut off before the lookup.
 */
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

/** What an MCP server answers, by the method of the request. */
const MCP_ANSWERS: Record<string, object> = {
  initialize: {
    protocolVersion: '2025-06-18',
    capabilities: { tools: {} },
    serverInfo: { name: 'search', version: '1' },
  },
  'tools/list': { tools: [{ name: 'querit_search', inputSchema: { type: 'object' } }] },
  'tools/call': { content: [{ type: 'text', text: JSON.stringify(ANSWERS['/v1/search']) }] },
};

/** Stands in for all internet services that agents use. Paths in `refusals` get those answers. */
export async function startOutsideServices(
  refusals: Record<string, [status: number, answer: object]> = {},
) {
  const seen: SeenRequest[] = [];
  const server = createServer(async (request, response) => {
    const { url = '', headers } = request;
    // The services take their key in different headers, and the first one present counts. An
    // `authorization` value keeps its `Bearer` prefix.
    const key = headers['x-api-key'] ?? headers['x-goog-api-key'] ?? headers.authorization;
    const body = await text(request);
    seen.push({ path: url, key: key?.toString(), body });
    const [path = ''] = url.split('?');
    const usual = path === '/mcp' ? answerMcp(body) : ([200, ANSWERS[path]] as const);
    // A refusal wins over the usual answer, also for `/mcp`. A path that is in neither table gets
    // status 200 and an empty body.
    const [status, answer] = refusals[path] ?? usual;
    response.writeHead(status, { 'Content-Type': 'application/json' });
    response.end(JSON.stringify(answer));
  });
  const port = await listenOnLoopback(server);
  const address = `http://127.0.0.1:${port}`;
  return {
    seen,
    /** Makes the agent backend use this server. */
    env: {
      QUELIX_QUERIT_URL: address,
      QUELIX_QUERIT_MCP_URL: `${address}/mcp`,
      QUELIX_GOOGLE_SEARCH_URL: `${address}/`,
      QUELIX_EXA_URL: address,
      QUELIX_LARK_URL: address,
    },
    close: () => server.close(),
  };
}

function answerMcp(body: string): [status: number, answer?: object] {
  const { id, method } = body ? JSON.parse(body) : {};
  const result = MCP_ANSWERS[method];
  // A request without a body, such as a GET, has no method and ends here.
  if (!method) return [405];
  // A method that isn't in the table, such as a notification, is accepted with 202 and no body.
  return result ? [200, { jsonrpc: '2.0', id, result }] : [202];
}

export type OutsideStandIn = Awaited<ReturnType<typeof startOutsideServices>>;
