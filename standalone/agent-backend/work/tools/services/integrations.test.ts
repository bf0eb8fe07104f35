/*
 * Checks the Lark tools against a local server that plays both the cloud with the user's settings
 * and Lark itself. `startLark` stores the given app id in the settings, lets `findIntegrations`
 * read them and returns a function that lists the chats.
 */
import { createServer } from 'node:http';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnLoopback } from '#loopback/listen.ts';
import { findOutsideServices } from '../../../outside-services.ts';
import type { Run } from '../../../runs/run.ts';
import { findIntegrations } from './integrations.ts';

/** Has 130 chats, and knows only the app "ours". */
async function startLark(app: string) {
  const service = createServer(async (request, response) => {
    const { pathname, searchParams: asked } = new URL(request.url ?? '', 'http://lark');
    const answer = async () => {
      if (pathname === '/configs') {
        return Object.entries({ LARK_APP_ID: app, LARK_APP_SECRET: 'lark-key' }).map(
          ([config_name, config_value]) => ({ config_name, config_value }),
        );
      }
      if (pathname.endsWith('/internal')) {
        const { app_id } = (await json(request)) as { app_id: string };
        // The refusal also has HTTP status 200, so only its `code` shows the failure.
        return app_id === 'ours'
          ? { code: 0, msg: 'ok', tenant_access_token: 'tenant' }
          : { code: 10003, msg: 'invalid param' };
      }
      // The first request has an empty token, which becomes 0. With a page size of 100, it gets
      // chats 0 to 99 and the token 100, and the second gets the remaining 30.
      const first = Number(asked.get('page_token'));
      const next = first + Number(asked.get('page_size') ?? 20);
      const chats = Array.from({ length: 130 }, (_, number) => ({ chat_id: `c${number}` }));
      const has_more = next < chats.length;
      return {
        code: 0,
        data: { items: chats.slice(first, next), has_more, page_token: `${next}` },
      };
    };
    response.end(JSON.stringify(await answer()));
  });
  const address = `http://127.0.0.1:${await listenOnLoopback(service)}`;
  onTestFinished(() => void service.close());
  const { signal } = new AbortController();
  const run = { request: { server_url: address }, authorization: 'Bearer me', signal } as Run;
  const services = findOutsideServices({ QUELIX_LARK_URL: address });
  const { lark_toolkit } = await findIntegrations(run, services);
  const how = { signal, print() {}, wrote() {} };
  return { listChats: () => lark_toolkit?.lark_list_chats?.use({}, how) };
}

test('agents see all chats of a Lark app', async () => {
  const chats = String(await (await startLark('ours')).listChats()).split('\n');
  expect(chats).toHaveLength(130);
  // The length alone would not reveal a page that was read twice in place of another.
  expect(new Set(chats).size).toBe(130);
});

test('the user reads where an app from the other platform works', async () => {
  // The local address is neither of the two known sites, so the advice names the first one.
  await expect((await startLark('theirs')).listChats()).rejects.toThrow(
    'If it was made at https://open.feishu.cn, start Quelix with QUELIX_LARK_URL=https://open.feishu.cn.',
  );
});
