import type { OutsideServices } from '../../outside-services.ts';
import { askOutside } from './outside-request.ts';
import { createTool, type Tool } from './tool.ts';

const MOST_RESULTS = 10;

interface Found {
  title?: string;
  address?: string;
  passage?: string;
}

type Search = (query: string, signal: AbortSignal) => Promise<Found[]>;

/** Returns no tool unless the user has chosen a search service. */
export function searchTools(
  config: Record<string, string> = {},
  services: OutsideServices,
): Record<string, Tool> {
  const { QUERIT_ENABLED, QUERIT_API_KEY, GOOGLE_API_KEY, SEARCH_ENGINE_ID } = config;
  const searches: Search[] = [];
  if (QUERIT_ENABLED === 'true') searches.push(querit(services.querit, QUERIT_API_KEY));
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
            return describe(await search(query, signal));
          } catch (error) {
            signal.throwIfAborted();
            failures.push((error as Error).message);
          }
        }
        throw new Error(failures.join(' '));
      },
    }),
  };
}

/** Also works without a key, but with a lower rate limit. */
function querit(service: string, key?: string): Search {
  interface Answer {
    results?: { result?: { title?: string; url?: string; snippet?: string }[] };
  }
  return async (query, signal) => {
    const { results } = await askOutside<Answer>({
      service: 'Querit',
      address: `${service}/v1/search`,
      headers: key ? { Authorization: `Bearer ${key}` } : {},
      body: { query, count: MOST_RESULTS },
      signal,
    });
    return (results?.result ?? []).map(({ title, url, snippet }) => ({
      title,
      address: url,
      passage: snippet,
    }));
  };
}

function google(service: string, key: string, engine: string): Search {
  interface Answer {
    items?: { title?: string; link?: string; snippet?: string }[];
  }
  return async (query, signal) => {
    const asked = new URLSearchParams({ cx: engine, q: query, num: String(MOST_RESULTS) });
    const { items = [] } = await askOutside<Answer>({
      service: 'Google',
      address: `${service}/customsearch/v1?${asked}`,
      headers: { 'X-Goog-Api-Key': key },
      signal,
    });
    return items.map(({ title, link, snippet }) => ({ title, address: link, passage: snippet }));
  };
}

function describe(found: Found[]): string {
  return (
    found
      .map(({ title, address, passage }) => [title, address, passage].filter(Boolean).join('\n'))
      .join('\n\n') || 'Nothing was found.'
  );
}
