import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, join } from 'node:path';
import { text } from 'node:stream/consumers';

export interface Site {
  address: string;
  /** The values of each submitted form. */
  submitted: Record<string, string>[];
  close(): void;
}

/** Serves the pages in a folder as a small web site. */
export async function openSite(folder: string): Promise<Site> {
  const submitted: Site['submitted'] = [];
  const server = createServer(async (request, response) => {
    if (request.method === 'POST') {
      submitted.push(Object.fromEntries(new URLSearchParams(await text(request))));
    }
    const file = basename(request.url ?? '') || 'index.html';
    const page = await readFile(join(folder, file)).catch(() => null);
    response
      .writeHead(page ? 200 : 404, { 'Content-Type': 'text/html; charset=utf-8' })
      .end(page ?? 'Not found');
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    submitted,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
