/*
 * Offers one web search tool that hides which services answer it. `searchTools` turns the user's
 * settings into a list of `Search` functions, and the tool asks them in order until one succeeds.
 * Querit is asked through its API or, without a key, through its MCP server, and Google through
 * its API. Their answers are brought into the common shape `Found` and turned into text by
 * `describe`. Searches without a key also share `nextTurn`, which spaces them out.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { isRecord } from '#api/json.ts';
import { say } from '../../../../texts/index.ts';
import type { OutsideServices } from '../../../outside-services.ts';
import { messageIn, parsed } from '../../failures/meaning-of-refusals.ts';
import { explainConnectorFailure } from '../connectors/connector-failure.ts';
import { createTool, type Tool } from '../tool.ts';
import { askOutside, hasFailed } from './outside-request.ts';

const MOST_RESULTS = 10;
const LIMIT_MS = 30_000;
/** Querit allows two searches a second without a key. */
const PAUSE_MS = 500;

interface Found {
  title?: string;
  address?: string;
  passage?: string;
}

type Search = (query: string, signal: AbortSignal) => Promise<string>;

/** Returns no tool unless the user has chosen a search service. */
export function searchTools(
  config: Record<string, string> = {},
  services: OutsideServices,
): Record<string, Tool> {
  const { QUERIT_ENABLED, QUERIT_API_KEY, GOOGLE_API_KEY, SEARCH_ENGINE_ID } = config;
  // The order matters: Querit is asked first, and Google only if Querit fails.
  const searches: Search[] = [];
  if (QUERIT_ENABLED === 'true') {
    searches.push(
      QUERIT_API_KEY
        ? querit(services.querit, QUERIT_API_KEY)
        : queritWithoutKey(services.queritWithoutKey),
    );
  }
  // Google needs both values. With only one of them it is left out without an error.
  if (GOOGLE_API_KEY && SEARCH_ENGINE_ID) {
    searches.push(google(services.google, GOOGLE_API_KEY, SEARCH_ENGINE_ID));
  }
  if (searches.length === 0) return {};
  return {
    search_web: createTool('search_web', {
      label: ({ query }) => ({ kit: 'Search Toolkit', method: 'search web', input: query }),
      async use({ query }, { signal }) {
        const failures: string[] = [];
        for (const search of searches) {
          try {
            // An empty result is a success as well, so the next service isn't asked then.
            return (await search(query, signal)) || 'Nothing was found.';
          } catch (error) {
            // Without this, a stopped run would count as a failure of the service and the next one
            // would be asked.
            signal.throwIfAborted();
            failures.push((error as Error).message);
          }
        }
        // Reached only if every service has failed. The user reads all the reasons, one after the
        // other.
        throw new Error(failures.join('\n'));
      },
    }),
  };
}

interface QueritAnswer {
  results?: { result?: { title?: string; url?: string; snippet?: string }[] };
}

function querit(service: string, key: string): Search {
  return async (query, signal) => {
    const answer = await askOutside<QueritAnswer>({
      service: 'Querit',
      address: `${service}/v1/search`,
      headers: { Authorization: `Bearer ${key}` },
      body: { query, count: MOST_RESULTS },
      signal,
    });
    return describeQuerit(answer);
  };
}

function describeQuerit({ results }: QueritAnswer): string {
  // An answer without results gives an empty text, which the tool replaces with "Nothing was
  // found."
  return describe(
    (results?.result ?? []).map(({ title, url, snippet }) => ({
      title,
      address: url,
      passage: snippet,
    })),
  );
}

/** Querit serves people without a key only at this MCP server. */
function queritWithoutKey(url: string): Search {
  return async (query, signal) => {
    // Waits before connecting, so the time limit of the requests doesn't include the wait.
    await takeTurn(signal);
    // The MCP client is loaded only when somebody searches without a key.
    const { Client } = await import('@modelcontextprotocol/sdk/client/index.js');
    const { StreamableHTTPClientTransport } = await import(
      '@modelcontextprotocol/sdk/client/streamableHttp.js'
    );
    const client = new Client({ name: 'quelix', version: '1' });
    const how = { signal, timeout: LIMIT_MS };
    try {
      await client.connect(new StreamableHTTPClientTransport(new URL(url)) as Transport, how);
      const call = { name: 'querit_search', arguments: { query } };
      const { content, isError } = await client.callTool(call, undefined, how);
      const text = (content as { text?: string }[]).flatMap((part) => part.text ?? []).join('\n');
      const answer = parsed(text);
      if (isError || (isRecord(answer) && hasFailed(answer))) throw refusal(messageIn(answer));
      // Text that isn't JSON with `results` is passed on as it came.
      return isRecord(answer) && isRecord(answer.results) ? describeQuerit(answer) : text;
    } catch (error) {
      signal.throwIfAborted();
      const { code } = error as { code?: unknown };
      // Codes from 400 are HTTP statuses, such as 429 for too many searches. The error codes of
      // JSON-RPC itself are negative and go to the general explanation.
      throw typeof code === 'number' && code >= 400
        ? refusal(`HTTP ${code}`)
        : explainConnectorFailure(error as Error, { url });
    } finally {
      // Nobody waits for the closing, and its failure must not replace the result or the error of
      // the search.
      client.close().catch(() => {});
    }
  };
}

function refusal(reason: string): Error {
  const advice = say(
    'Without a key, Querit allows only a few dozen searches a day. You can enter one in Settings > Connectors.',
  );
  return new Error(
    `${say('{host} refused the request: {reason}', { host: 'Querit', reason })}\n${advice}`,
  );
}

/**
 * Shared by all searches in this process, because a limit per search would not space them out.
 */
let nextTurn = 0;

async function takeTurn(signal: AbortSignal): Promise<void> {
  const now = Date.now();
  // Three searches at time 1000 get the turns 1000, 1500 and 2000, so they wait 0, 500 and 1000
  // milliseconds. There is no `await` before `nextTurn` is set, so two searches can't get the same
  // turn. A search that is stopped while waiting doesn't give its turn back.
  const turn = Math.max(now, nextTurn);
  nextTurn = turn + PAUSE_MS;
  await sleep(turn - now, undefined, { signal });
}

function google(service: string, key: string, engine: string): Search {
  interface Answer {
    items?: { title?: string; link?: string; snippet?: string }[];
  }
  return async (query, signal) => {
    // `URLSearchParams` escapes the query, so characters such as & can't add parameters.
    const asked = new URLSearchParams({ cx: engine, q: query, num: String(MOST_RESULTS) });
    const { items = [] } = await askOutside<Answer>({
      service: 'Google',
      address: `${service}/customsearch/v1?${asked}`,
      headers: { 'X-Goog-Api-Key': key },
      // Where this returns undefined, as for 401, `askOutside` falls back to its own hint. An
      // unknown status becomes 0, which is in no list.
      advise: (status = 0) =>
        [403, 404, 410].includes(status)
          ? say(
              "Google's search is closed to new customers, and to everybody from January 1, 2027. Choose another service in Settings > Connectors.",
            )
          : undefined,
      signal,
    });
    return describe(
      items.map(({ title, link, snippet }) => ({ title, address: link, passage: snippet })),
    );
  };
}

function describe(found: Found[]): string {
  return found
    .map(({ title, address, passage }) => [title, address, passage].filter(Boolean).join('\n'))
    .join('\n\n');
}
