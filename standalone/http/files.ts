import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { Readable } from 'node:stream';
import mime from 'mime';
import { readRange } from '#disk/byte-range.ts';
import { say } from '../texts/index.ts';
import { Refused } from './routes.ts';

interface FileAnswer {
  /** Replaces the file's own name. */
  name?: string;
  type?: string;
}

/** Streams a file, or the range that was requested. */
export async function answerWithFile(
  request: Request,
  path: string,
  { name = basename(path), type }: FileAnswer = {},
): Promise<Response> {
  const file = await open(path).catch(() => null);
  const stats = await file?.stat();
  if (!file || !stats?.isFile()) {
    await file?.close();
    throw new Refused(404, say('File not found'));
  }

  const contentType = type ?? mime.getType(name) ?? 'application/octet-stream';
  const headers = new Headers({
    'Accept-Ranges': 'bytes',
    // Browsers would show and save an old file for days, even after it has changed or is gone.
    'Cache-Control': 'no-cache',
    'Content-Disposition': `inline; filename*=UTF-8''${encodeURIComponent(name)}`,
    'Content-Type': contentType,
    'Last-Modified': stats.mtime.toUTCString(),
    'X-Content-Type-Options': 'nosniff',
  });
  // A page written by an agent must not run with the service's origin.
  const isPage = /html|xml|xsl/i.test(contentType);
  if (isPage) headers.set('Content-Security-Policy', 'sandbox allow-scripts');
  const range = readRange(request.headers.get('range') ?? undefined, stats.size);
  if (range === 'unsatisfiable') {
    await file.close();
    headers.set('Content-Range', `bytes */${stats.size}`);
    return new Response('Range Not Satisfiable', { status: 416, headers });
  }
  const { start, end } = range ?? { start: 0, end: stats.size - 1 };
  if (range) headers.set('Content-Range', `bytes ${start}-${end}/${stats.size}`);
  headers.set('Content-Length', String(end - start + 1));
  const status = range ? 206 : 200;
  if (request.method === 'HEAD' || stats.size === 0) {
    await file.close();
    return new Response(null, { status, headers });
  }
  // Another file may take its place meanwhile, which would have another length.
  const body = Readable.toWeb(file.createReadStream({ start, end }));
  return new Response(body as ReadableStream, { status, headers });
}
