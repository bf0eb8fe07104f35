import { once } from 'node:events';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { createServer as createHttpServer, type IncomingMessage, request } from 'node:http';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import { text } from 'node:stream/consumers';
import { getGlobalDispatcher, setGlobalDispatcher } from 'undici';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { findFolders } from '#host/folders.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { openProxy } from './proxy.ts';

const direct = getGlobalDispatcher();
let folder: string;
let lines: string[];
let servers: Server[];
/** A site that answers with the requested address. */
let site: number;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quelix-proxy-'));
  lines = [];
  servers = [];
  site = await listen(
    createHttpServer(async (request, response) => {
      const { authorization, ...rest } = await readRequest(request);
      response.setHeader('X-Proxy-Key', authorization);
      response.end(JSON.stringify(rest));
    }),
  );
});
afterEach(async () => {
  setGlobalDispatcher(direct);
  for (const server of servers) server.close();
  await rm(folder, { recursive: true, force: true });
});

async function use(environment: string) {
  const folders = findFolders({ platform: 'linux', env: {}, home: folder });
  const globalEnv = join(folder, '.env');
  await writeFile(globalEnv, environment);
  const write = (line: string) => void lines.push(line);
  const log = { info: write, warn: write, error: write };
  return openProxy({ folders: { ...folders, globalEnv }, log });
}

test.each([
  { text: 'HTTP_PROXY="http://proxy.test:8080"\n', proxy: 'http://proxy.test:8080' },
  { text: 'HTTP_PROXY=\nHTTPS_PROXY=https://other.test', proxy: 'https://other.test' },
  { text: 'HTTP_PROXY=http://me:secret@proxy.test', proxy: 'http://me:secret@proxy.test' },
  { text: 'HTTP_PROXY=http://me:100%@proxy.test', proxy: 'http://me:100%25@proxy.test' },
  { text: 'HTTP_PROXY=ftp://me:secret@proxy.test', proxy: null },
  { text: 'HTTP_PROXY=me:secret@proxy.test:80', proxy: null },
  { text: 'OTHER=http://proxy.test', proxy: null },
])('$text gives $proxy, and the log contains no password', async ({ text, proxy }) => {
  expect(await use(text)).toBe(proxy);
  expect(lines.join()).not.toContain('secret');
});

test('the host uses the proxy, except for this computer', async () => {
  await use(`HTTP_PROXY=http://me%40work:a%3Ab@127.0.0.1:${site}`);
  const answer = await fetch('http://example.test/there');
  expect(await answer.json()).toMatchObject({ url: 'http://example.test/there' });
  expect(answer.headers.get('X-Proxy-Key')).toBe(`Basic ${btoa('me@work:a:b')}`);
  const own = await fetch(`http://localhost:${site}/here`);
  expect(await own.json()).toMatchObject({ url: '/here' });
});

test("a SOCKS proxy with credentials can be used like an ordinary one, but only with the relay's password", async () => {
  const asked: string[] = [];
  const socks = await listen(createSocksServer(asked));
  const proxy = await use(`HTTP_PROXY=socks5://me:secret@127.0.0.1:${socks}`);

  const answer = await fetch('http://example.test/form?a=1', { method: 'POST', body: 'text' });
  expect(await answer.json()).toEqual({ url: '/form?a=1', body: 'text' });
  expect(asked).toEqual(['me:secret example.test:80']);
  expect(lines.join()).not.toContain('secret');

  // As browsers do for https.
  const { hostname, port, username, password } = new URL(proxy ?? '');
  const path = 'example.test:443';
  const how = { hostname, port, path, method: 'CONNECT' };
  const stranger = await once(request(how).end(), 'connect');
  expect(stranger[0]).toMatchObject({ statusCode: 407 });
  const key = `Basic ${btoa(`${username}:${password}`)}`;
  const own = request({ ...how, headers: { 'Proxy-Authorization': key } });
  const [, socket] = (await once(own.end(), 'connect')) as [IncomingMessage, Socket];
  socket.write('GET /secure HTTP/1.1\r\nHost: example.test\r\nConnection: close\r\n\r\n');
  expect(await text(socket)).toContain('"url":"/secure"');
  expect(asked.at(-1)).toBe('me:secret example.test:443');
});

test('an upload to a site that disconnects fails with 502', async () => {
  site = await listen(createServer((client) => client.once('data', () => client.destroy())));
  await use(`HTTP_PROXY=socks5://me:secret@127.0.0.1:${await listen(createSocksServer([]))}`);
  const body = 'x'.repeat(10_000_000);
  const answer = await fetch('http://example.test/', { method: 'POST', body });
  expect(answer.status).toBe(502);
});

function listen(server: Server): Promise<number> {
  servers.push(server);
  return listenOnLoopback(server);
}

async function readRequest(request: IncomingMessage) {
  let body = '';
  for await (const part of request) body += part;
  return { url: request.url, body, authorization: request.headers['proxy-authorization'] ?? '' };
}

/** Requires a name and a password, and connects every client to the site. */
function createSocksServer(asked: string[]): Server {
  return createServer((client) => {
    let step = 0;
    let who = '';
    client.on('error', () => {});
    client.on('data', (data) => {
      step += 1;
      if (step === 1) client.write(Buffer.from([5, 2]));
      if (step === 2) {
        const length = data[1] ?? 0;
        who = `${data.subarray(2, 2 + length)}:${data.subarray(3 + length)}`;
        client.write(Buffer.from([1, 0]));
      }
      if (step !== 3) return;
      const end = 5 + (data[4] ?? 0);
      asked.push(`${who} ${data.subarray(5, end)}:${data.readUInt16BE(end)}`);
      client.removeAllListeners('data');
      const far = connect(site, '127.0.0.1', () => {
        client.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]));
        pipeline(client, far, client, () => {});
      });
    });
  });
}
