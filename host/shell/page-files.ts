import { readFile } from 'node:fs/promises';
import { join, normalize } from 'node:path';
import mime from 'mime';
import { isInside } from '#disk/inside.ts';
import type { PageFile } from '#host/platform/index.ts';

/** An empty page, shown after too many crashes so that there is something to draw a question on. */
export const EMPTY_PAGE = '/stopped';

interface PageSource {
  folder: string;
  /** The development server, which replaces the folder. */
  server: string | null;
}

/** Reads one of the page's own files. `path` includes the query. */
export async function readPageFile(
  { folder, server }: PageSource,
  path: string,
): Promise<PageFile | null> {
  if (path === EMPTY_PAGE) {
    const html =
      '<meta name=color-scheme content="light dark"><title>Quelix</title>' +
      "<script>postMessage({ payload: 'removeLoading' })</script>";
    return { type: 'text/html', body: Buffer.from(html) };
  }
  if (server) return fetchFile(server, path);

  const { pathname } = new URL(path, 'file:');
  const name = pathname === '/' ? 'index.html' : decodeURIComponent(pathname);
  const file = normalize(join(folder, name));
  if (!isInside(folder, file)) return null;
  try {
    const type = mime.getType(file) ?? 'application/octet-stream';
    const charset = type.startsWith('text/') ? '; charset=utf-8' : '';
    return { type: type + charset, body: await readFile(file) };
  } catch {
    return null;
  }
}

async function fetchFile(server: string, path: string): Promise<PageFile | null> {
  const response = await fetch(new URL(path, server));
  if (!response.ok) return null;
  return {
    type: response.headers.get('content-type') ?? 'application/octet-stream',
    body: new Uint8Array(await response.arrayBuffer()),
  };
}
