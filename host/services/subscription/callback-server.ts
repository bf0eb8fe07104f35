/*
 * Listens on the loopback interface for one path, passes the query parameters of a matching GET
 * request to onCallback, and answers other requests with 404.
 */
import { createServer, type Server } from 'node:http';
import { texts } from '#host/texts/index.ts';
import { listenOnLoopback } from '#loopback/listen.ts';

const page = () => `<!doctype html>
<html dir="auto">
<meta charset="utf-8">
<title>Quelix</title>
<body style="font: 16px system-ui; margin: 20vh auto; max-width: 30em; text-align: center">
<p>${texts.signInDone}</p>
`;

/** Waits on this computer for the provider to redirect the browser back. */
export async function openCallbackServer(
  address: URL,
  onCallback: (parameters: URLSearchParams) => void,
): Promise<Server> {
  const server = createServer((request, response) => {
    response.setHeader('connection', 'close');
    const target = request.url ?? '';
    const url = URL.canParse(target, address) ? new URL(target, address) : null;
    if (request.method !== 'GET' || url?.pathname !== address.pathname) {
      response.writeHead(404).end();
      return;
    }
    response.writeHead(200, {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
      'referrer-policy': 'no-referrer',
      'cache-control': 'no-store',
    });
    response.end(page());
    // The page has gone out before the outcome is known, so it reads the same after a failed
    // sign-in.
    onCallback(url.searchParams);
  });
  // A URL leaves out the default port of its scheme, so for port 80 this is an empty string, which
  // Number turns into 0.
  await listenOnLoopback(server, Number(address.port) || 80);
  return server;
}
