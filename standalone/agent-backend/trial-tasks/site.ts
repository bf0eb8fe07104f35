/*
 * Serves the files of one folder over local HTTP and keeps the fields of each posted form for the
 * test to read. A POST is recorded first and then answered with a page, just like a GET.
 */
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { basename, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { listenOnLoopback } from '#loopback/listen.ts';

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
    // Only the last part of the path counts, so `/shop/tea.html` serves `tea.html` from the folder
    // itself, and `/` serves `index.html`.
    const file = basename(request.url ?? '') || 'index.html';
    // A file that can't be read becomes null, and so a 404 instead of a rejected handler.
    const page = await readFile(join(folder, file)).catch(() => null);
    response
      .writeHead(page ? 200 : 404, { 'Content-Type': 'text/html; charset=utf-8' })
      .end(page ?? 'Not found');
  });
  const port = await listenOnLoopback(server);
  return {
    address: `http://127.0.0.1:${port}/`,
    submitted,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
