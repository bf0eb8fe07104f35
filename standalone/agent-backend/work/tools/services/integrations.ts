/*
 * Builds the Exa and Lark tools from the keys that the user has stored in the cloud.
 * `findIntegrations` reads these settings once, and the tools keep the values they were built
 * with. An integration whose keys are missing gets an empty set of tools. The requests to both
 * services go through `askOutside`, which throws if they are refused, so the code after it only
 * handles answers that succeeded.
 */
import type { ConfigEntry } from '#api/cloud.ts';
import { say } from '../../../../texts/index.ts';
import type { OutsideServices } from '../../../outside-services.ts';
import type { Run } from '../../../runs/run.ts';
import { withTimeLimit } from '../../../time-limit.ts';
import { createTool, type Tool } from '../tool.ts';
import { askOutside } from './outside-request.ts';

/**
 * Limits the text of each search result, not of the whole answer.
 */
const LONGEST_TEXT = 2000;
const SETTINGS_LIMIT_MS = 10_000;
/** Each of them knows only the apps that were made there. */
const LARK_SITES = ['https://open.feishu.cn', 'https://open.larksuite.com'];

type Values = Record<string, string | undefined>;

/**
 * Returns the tools of the integrations that the user has set up, by the name that workers use for
 * them.
 */
export async function findIntegrations(
  run: Run,
  services: OutsideServices,
): Promise<Record<string, Record<string, Tool>>> {
  const values = await readValues(run);
  return {
    exa_toolkit: exaTools(services.exa, values),
    lark_toolkit: larkTools(services.lark, values),
  };
}

/** The cloud stores the user's keys. */
async function readValues({ request, authorization, signal }: Run): Promise<Values> {
  const { server_url = '' } = request;
  // Without an authorization or a usable address, there are no settings, and so no tools. An empty
  // `server_url` can't be parsed either.
  if (!authorization || !URL.canParse(server_url)) return {};
  try {
    const response = await fetch(`${server_url}/configs`, {
      headers: { Authorization: authorization },
      signal: withTimeLimit(signal, SETTINGS_LIMIT_MS),
    });
    const entries = (await response.json()) as ConfigEntry[];
    // A value of nothing but spaces becomes empty here and then counts as missing. If a name
    // occurs twice, the last entry wins. An answer that isn't a list makes `map` throw, which ends
    // in the `catch` below.
    return Object.fromEntries(entries.map((one) => [one.config_name, one.config_value.trim()]));
  } catch (error) {
    // A stopped run must end here. Other failures, such as the time limit, only cost the user the
    // integrations.
    signal.throwIfAborted();
    console.error("The integrations' settings could not be read:", (error as Error).message);
    return {};
  }
}

function exaTools(service: string, { EXA_API_KEY: key }: Values): Record<string, Tool> {
  interface Answer {
    results?: { title?: string; url?: string; text?: string }[];
  }
  if (!key) return {};
  return {
    exa_search: createTool('exa_search', {
      label: ({ query }) => ({ kit: 'Search Toolkit', method: 'search exa', input: query }),
      async use({ query }, { signal }) {
        const { results = [] } = await askOutside<Answer>({
          service: 'Exa',
          address: `${service}/search`,
          headers: { 'x-api-key': key },
          body: { query, contents: { text: { maxCharacters: LONGEST_TEXT } } },
          signal,
        });
        // Missing parts are left out, so that a result without a title doesn't begin with a blank
        // line. Blank lines separate the results.
        const found = results.map(({ title, url, text }) =>
          [title, url, text].filter(Boolean).join('\n'),
        );
        return found.join('\n\n') || 'Nothing was found.';
      },
    }),
  };
}

function larkTools(
  service: string,
  { LARK_APP_ID: app_id, LARK_APP_SECRET: app_secret }: Values,
): Record<string, Tool> {
  interface Answer {
    tenant_access_token?: string;
    data?: {
      items?: { chat_id: string; name?: string }[];
      has_more?: boolean;
      page_token?: string;
    };
  }
  if (!app_id || !app_secret) return {};

  // Signs in and returns a function for further requests with that token. The tools call this on
  // every use, so no token is kept between uses.
  async function signIn(signal: AbortSignal) {
    const address = `${service}/open-apis`;
    const { tenant_access_token } = await askOutside<Answer>({
      service: 'Lark',
      address: `${address}/auth/v3/tenant_access_token/internal`,
      body: { app_id, app_secret },
      // Names the first site that isn't the current one: with open.feishu.cn as the service that
      // is open.larksuite.com, with any other address it is open.feishu.cn.
      advise: () =>
        say(
          'Check the app in Settings > Connectors. If it was made at {address}, start Quelix with QUELIX_LARK_URL={address}.',
          { address: LARK_SITES.find((site) => site !== service) },
        ),
      signal,
    });
    const headers = { Authorization: `Bearer ${tenant_access_token}` };
    // `askOutside` uses POST if there is a body and GET otherwise, so the callers choose the
    // method by passing one or not.
    return (path: string, body?: object) =>
      askOutside<Answer>({ service: 'Lark', address: address + path, headers, body, signal });
  }
  const label = (method: string, input = '') => ({ kit: 'Lark Toolkit', method, input });

  return {
    lark_list_chats: createTool('lark_list_chats', {
      label: () => label('list chats'),
      async use(_, { signal }) {
        const ask = await signIn(signal);
        const chats: string[] = [];
        let page = '';
        do {
          const { data } = await ask(`/im/v1/chats?page_size=100&page_token=${page}`);
          chats.push(...(data?.items ?? []).map(({ chat_id, name = '' }) => `${chat_id}: ${name}`));
          // The loop ends on an empty token, even if the service says that there is more.
          // Otherwise it would start again at the first page.
          page = data?.has_more ? encodeURIComponent(data.page_token ?? '') : '';
        } while (page);
        return chats.join('\n') || 'The app is in no chat.';
      },
    }),
    lark_send_message: createTool('lark_send_message', {
      label: ({ text }) => label('send message', text),
      approval: async ({ chat_id, text }) => ({
        kind: 'act',
        title: say('Send a Lark message'),
        question: say('Send this to the Lark chat {name}?', { name: chat_id }),
        details: text,
        target: chat_id,
        key: `lark ${chat_id}`,
        covers: say('A yes for the task covers every message to this chat.'),
        lasting: { appliesTo: chat_id },
      }),
      asksAhead: true,
      async use({ chat_id, text }, { signal }) {
        const ask = await signIn(signal);
        // `content` is JSON within the JSON of the body, so it is turned into a string separately.
        // A refusal throws, so "Sent." is returned only after the service has accepted the
        // message.
        await ask('/im/v1/messages?receive_id_type=chat_id', {
          receive_id: chat_id,
          msg_type: 'text',
          content: JSON.stringify({ text }),
        });
        return 'Sent.';
      },
    }),
  };
}
