import { spawn } from 'node:child_process';
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { connect } from 'node:net';
import { pipeline } from 'node:stream';
import { listenOnLoopback } from '#loopback/listen.ts';

/** For all sites below. It comes from an authority that no computer knows by itself. */
export const CERTIFICATE = {
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgZUqXuu/5nynclg1w
sGWlvUiXDa4n57K0noegrogpo7yhRANCAAT4WAJwb5hwbgpFXuAbB/vWBbYyqPVA
RdqC+kXbhjoStXOJE5VoJUs31OlzdujI0HYaFCIYvGfwPM/i3L+Hsnep
-----END PRIVATE KEY-----`,
  cert: `-----BEGIN CERTIFICATE-----
MIIBpTCCAUugAwIBAgIUVq1GjUmXlOSpgh7/ZBon0LfHHXUwCgYIKoZIzj0EAwIw
EjEQMA4GA1UEAwwHQ29tcGFueTAgFw0yNjEyMjcxOTQ4MTFaGA8yMTI2MTIwMzE5
NDgxMVowEjEQMA4GA1UEAwwHQ29tcGFueTBZMBMGByqGSM49AgEGCCqGSM49AwEH
A0IABPhYAnBvmHBuCkVe4BsH+9YFtjKo9UBF2oL6RduGOhK1c4kTlWglSzfU6XN2
6MjQdhoUIhi8Z/A8z+Lcv4eyd6mjfTB7MB0GA1UdDgQWBBQHW/tU+6QjcZuAKZ+m
6oo1cX7CSjAfBgNVHSMEGDAWgBQHW/tU+6QjcZuAKZ+m6oo1cX7CSjAPBgNVHRMB
Af8EBTADAQH/MCgGA1UdEQQhMB+CDW1jcC5xdWVyaXQuYWmCDiouY29tcGFueS50
ZXN0MAoGCCqGSM49BAMCA0gAMEUCIF+0iv7mzLSod3bWGmnp4Hu0ciRXWxYQXze6
5mtjEnLzAiEApWSBvwMCPAUDAGfuryICIvSK/Z7n4GF1ew1pTfewqtU=
-----END CERTIFICATE-----`,
};

const SIGN_IN = `Basic ${btoa('ann:pass word')}`;

const WANTS_PASSWORD = 'Proxy-Authenticate: Basic realm="Company"';

/**
 * A network like that of many companies. The sites in `sites`, which are given with the ports of
 * this computer that stand in for them, can only be reached through a proxy. It wants a password, and
 * allows tunnels to port 443 only. `git.company.test` has the Git repositories in `repositories`.
 */
export async function openCompanyNetwork(sites: Record<string, number>, repositories: string) {
  const asked: string[] = [];
  function answer(incoming: IncomingMessage, response: ServerResponse): void {
    const url = new URL(incoming.url ?? '', `http://${incoming.headers.host}`);
    if (url.hostname === 'git.company.test') {
      answerGit(incoming, response, url, repositories);
      return;
    }
    const { method, headers } = incoming;
    const options = { port: sites[url.hostname], path: url.pathname + url.search, method, headers };
    const outgoing = request({ host: '127.0.0.1', ...options }, (answered) => {
      response.writeHead(answered.statusCode ?? 502, answered.headers);
      pipeline(answered, response, () => {});
    });
    pipeline(incoming, outgoing, () => {});
  }

  const secure = createSecureServer(CERTIFICATE, answer);
  const securePort = await listenOnLoopback(secure);
  const proxy = createServer((incoming, response) => {
    const isKnown = incoming.headers['proxy-authorization'] === SIGN_IN;
    if (!isKnown) return void response.writeHead(407, WANTS_PASSWORD.split(': ')).end();
    asked.push(String(incoming.url));
    answer(incoming, response);
  });
  proxy.on('connect', ({ url = '', headers }: IncomingMessage, client) => {
    const isKnown = headers['proxy-authorization'] === SIGN_IN;
    const isAllowed = isKnown && url.endsWith(':443');
    asked.push(url);
    if (!isAllowed) {
      const status = isKnown ? '403 Forbidden' : '407 Proxy Authentication Required';
      const lines = [
        `HTTP/1.1 ${status}`,
        WANTS_PASSWORD,
        'Content-Length: 0',
        'Connection: close',
      ];
      return void client.end(`${lines.join('\r\n')}\r\n\r\n`);
    }
    client.write('HTTP/1.1 200 Connected\r\n\r\n');
    const far = connect(securePort, '127.0.0.1');
    pipeline(client, far, client, () => {});
  });
  const port = await listenOnLoopback(proxy);
  return {
    /** What the proxy was asked for. */
    asked,
    proxy: `http://ann:pass%20word@127.0.0.1:${port}`,
    close() {
      for (const server of [proxy, secure]) {
        server.close();
        server.closeAllConnections();
      }
    },
  };
}

function answerGit(
  incoming: IncomingMessage,
  response: ServerResponse,
  { pathname, search }: URL,
  folder: string,
): void {
  const git = spawn('git', ['http-backend'], {
    env: {
      ...process.env,
      GIT_PROJECT_ROOT: folder,
      GIT_HTTP_EXPORT_ALL: '1',
      PATH_INFO: pathname,
      QUERY_STRING: search.slice(1),
      REQUEST_METHOD: incoming.method,
      CONTENT_TYPE: incoming.headers['content-type'],
      REMOTE_USER: 'ann',
    },
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  pipeline(incoming, git.stdin, () => {});
  const parts: Buffer[] = [];
  git.stdout.on('data', (part: Buffer) => parts.push(part));
  git.on('close', () => {
    const output = Buffer.concat(parts);
    const end = output.indexOf('\r\n\r\n');
    for (const line of output.toString('latin1', 0, end).split('\r\n')) {
      const [name = '', value = ''] = line.split(': ');
      if (name === 'Status') response.statusCode = Number.parseInt(value, 10);
      else response.setHeader(name, value);
    }
    response.end(output.subarray(end + 4));
  });
}
