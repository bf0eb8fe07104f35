import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { SocksClient } from 'socks';
import { listenOnLoopback } from '#loopback/listen.ts';

/**
 * Starts an HTTP proxy on this computer that forwards everything to a SOCKS proxy, because browsers
 * and most programs can't sign in to one. It runs as long as the process. The password in its
 * address keeps others out.
 */
export async function openSocksRelay(proxy: string): Promise<string> {
  const password = randomBytes(24).toString('base64url');
  const key = `Basic ${Buffer.from(`quelix:${password}`).toString('base64')}`;
  const isAllowed = ({ headers }: IncomingMessage) => headers['proxy-authorization'] === key;

  const server = createServer((asked, answer) => {
    if (!isAllowed(asked)) {
      answer.writeHead(407, { 'Proxy-Authenticate': 'Basic realm="Quelix"' }).end();
      return;
    }
    forward(proxy, asked, answer).catch(() => {
      if (answer.headersSent) answer.destroy();
      else answer.writeHead(502).end();
    });
  });
  server.on('connect', (asked, client, head) => {
    // The client may disconnect at any moment.
    client.on('error', () => {});
    if (!isAllowed(asked)) {
      const question = 'Proxy-Authenticate: Basic realm="Quelix"\r\nContent-Length: 0';
      client.end(`HTTP/1.1 407 Proxy Authentication Required\r\n${question}\r\n\r\n`);
      return;
    }
    connect(proxy, `http://${asked.url}`).then(
      (server) => {
        client.write('HTTP/1.1 200 Connection Established\r\n\r\n');
        server.write(head);
        pipeline(client, server, client).catch(() => server.destroy());
      },
      () => client.end('HTTP/1.1 502 Bad Gateway\r\n\r\n'),
    );
  });
  const port = await listenOnLoopback(server);
  server.unref();
  return `http://quelix:${password}@127.0.0.1:${port}`;
}

async function forward(
  proxy: string,
  asked: IncomingMessage,
  answer: ServerResponse,
): Promise<void> {
  const { pathname, search } = new URL(asked.url ?? '');
  const socket = await connect(proxy, asked.url ?? '');
  const {
    'proxy-authorization': _key,
    'proxy-connection': _connection,
    ...headers
  } = asked.headers;
  const forwarded = request({
    method: asked.method,
    path: pathname + search,
    headers,
    createConnection: () => socket,
  });
  const [[response]] = (await Promise.all([
    once(forwarded, 'response'),
    pipeline(asked, forwarded),
  ])) as [[IncomingMessage], unknown];
  answer.writeHead(response.statusCode ?? 502, response.headers);
  await pipeline(response, answer);
}

/** Lets the proxy resolve the server's name. */
async function connect(proxy: string, address: string): Promise<Socket> {
  const { protocol, hostname, port, username, password } = new URL(proxy);
  const server = new URL(address);
  const { socket } = await SocksClient.createConnection({
    command: 'connect',
    proxy: {
      type: protocol === 'socks4:' ? 4 : 5,
      host: hostname,
      port: Number(port || 1080),
      userId: decodeURIComponent(username),
      password: decodeURIComponent(password),
    },
    destination: { host: server.hostname, port: Number(server.port || 80) },
  });
  return socket;
}
