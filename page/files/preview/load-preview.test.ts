/*
 * Runs `loadFilePreview` against a real HTTP server on the loopback address and against stubbed
 * desktop bridges. The server answers from `FILES` and obeys switches that the tests set: whether
 * it honours ranges and whether it tells the total size. These switches and the byte counter are
 * shared, so they are reset before each test and the tests have to run one after another.
 */
import { createServer, type Server } from 'node:http';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DesktopIpc } from '#bridge/contract.ts';
import { PreviewLimits } from '#bridge/preview-limits.ts';
import { listenOnLoopback } from '#loopback/listen.ts';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { loadFilePreview } from './load-preview.ts';

/**
 * The sizes and bytes matter. The log is 5 bytes over the text limit, and the big table has 4 +
 * 600,000 × 4 = 2,400,004 bytes. In the old table, `\xdf` followed by `e` isn't valid UTF-8, so
 * its decoder has to fall back to another encoding.
 */
const FILES: Record<string, string | Buffer> = {
  '/small.md': '# Grüße',
  '/small.unknown': 'short',
  '/long.log': 'x'.repeat(PreviewLimits.textBytes + 5),
  '/table.csv': `a;b\n${'1;2\n'.repeat(600_000)}`,
  '/old-table.csv': Buffer.from('Stra\xdfe;Nr\nM\xfchlweg;7\n', 'latin1'),
  '/empty.txt': '',
  '/paper.pdf': '%PDF',
  '/letter.docx': 'PK',
  '/old.avi': 'RIFF',
  '/program': 'ELF\0\x01',
};

let server: Server;
let origin: string;
let servesRanges = true;
let tellsSize = true;
/**
 * Counts the bytes of partial answers only; an answer with the whole file adds nothing.
 */
let sentBytes = 0;

beforeAll(async () => {
  server = createServer((request, response) => {
    const file = FILES[request.url ?? ''] ?? '';
    const body = typeof file === 'string' ? Buffer.from(file) : file;
    // `bytes=0-4` gives "0" and "4". Without such a header `last` stays undefined, and the whole
    // file is sent.
    const [, first, last] = /^bytes=(\d+)-(\d+)$/.exec(request.headers.range ?? '') ?? [];
    if (!(request.url && request.url in FILES)) return response.writeHead(404).end();
    if (servesRanges) response.setHeader('Accept-Ranges', 'bytes');
    if (!servesRanges || last === undefined) {
      response.setHeader('Content-Length', body.length);
      return response.end(request.method === 'HEAD' ? undefined : body);
    }
    // An empty file has no first byte, so no range fits it. The total of 0 in the header lets
    // `readStart` return an empty text instead of failing.
    if (body.length === 0) return response.writeHead(416, { 'Content-Range': 'bytes */0' }).end();
    // The end of a range is inclusive, that of `subarray` is not, hence the 1. `subarray` also
    // stops at the end of the file: `bytes=0-99` of "short" gives 5 bytes and the header `bytes
    // 0-4/5`.
    const part = body.subarray(Number(first), Number(last) + 1);
    sentBytes += part.length;
    response.writeHead(206, {
      'Content-Range': `bytes ${first}-${Number(first) + part.length - 1}/${tellsSize ? body.length : '*'}`,
      'Content-Length': part.length,
    });
    return response.end(part);
  });
  origin = `http://127.0.0.1:${await listenOnLoopback(server)}`;
});
afterAll(() => {
  // Connections that are still open would keep the server from closing.
  server.closeAllConnections();
  server.close();
});
beforeEach(() => {
  servesRanges = true;
  tellsSize = true;
  sentBytes = 0;
});

const load = (path: string) => loadFilePreview(previewFileAt(origin + path), {});

describe.each([true, false])('a served file, in parts: %s', (inParts) => {
  // Runs after the outer hook, which has just set the switch back to true.
  beforeEach(() => {
    servesRanges = inParts;
  });

  test('is read whole when it is short', async () => {
    const file = await load('/small.md');
    // Seven characters but 9 bytes, since "ü" and "ß" take two each in UTF-8.
    expect(file).toMatchObject({ content: '# Grüße', size: 9 });
    expect(file.preview).toBeUndefined();
    expect((await load('/empty.txt')).content).toBe('');
    expect((await load('/old-table.csv')).preview).toMatchObject({
      columns: ['Straße', 'Nr'],
      rows: [['Mühlweg', '7']],
    });
    // The description is left out only for a file read whole in `full` mode. Here it is present
    // although all 5 of 5 bytes were read.
    const range = { kind: 'truncated-text', bytesRead: 5, totalBytes: 5 };
    expect(await load('/small.unknown')).toMatchObject({ content: 'short', preview: range });
  });

  test('is read up to the limit when it is long', async () => {
    const { content, preview } = await load('/long.log');
    const { textBytes, csvScanBytes, csvRows } = PreviewLimits;
    expect(content).toHaveLength(textBytes);
    expect(preview).toMatchObject({ bytesRead: textBytes, totalBytes: textBytes + 5 });
    const table = await load('/table.csv');
    expect(table.preview).toMatchObject({
      columns: ['a', 'b'],
      bytesRead: csvScanBytes,
      truncated: true,
    });
    expect(table.preview).toHaveProperty('rows.length', csvRows);
    // The 2 leaves room for a probe of one byte, `bytes=0-0`, for each of the two files.
    expect(sentBytes).toBeLessThanOrEqual(textBytes + csvScanBytes + 2);
  });
});

test('a file that is cut is not taken for a whole one when its server hides the size', async () => {
  tellsSize = false;
  const { textBytes, csvScanBytes } = PreviewLimits;
  const listed = (name: string, size: number) =>
    loadFilePreview({ ...previewFileAt(origin + name), size }, {});
  // A listed total is believed only if it isn't smaller than what was read: `textBytes + 5`
  // passes, while the 5 of the next case is dropped and leaves null.
  expect((await listed('/long.log', textBytes + 5)).preview).toMatchObject({
    bytesRead: textBytes,
    totalBytes: textBytes + 5,
  });
  // It has grown since it was listed.
  expect((await listed('/long.log', 5)).preview).toMatchObject({ totalBytes: null });
  expect((await listed('/small.md', 9)).preview).toBeUndefined();
  expect((await listed('/table.csv', csvScanBytes + 5)).preview).toMatchObject({
    totalBytes: csvScanBytes + 5,
    truncated: true,
  });
});

test("a served file that can't be shown is blocked before it is read", async () => {
  // For PDFs and films, `content` is the address itself, which the viewer loads on its own.
  expect((await load('/paper.pdf')).content).toBe(`${origin}/paper.pdf`);
  expect((await load('/old.avi')).content).toBe(`${origin}/old.avi`);
  // A served source has no `convert`, so nothing can turn the document into HTML.
  expect((await load('/letter.docx')).preview).toMatchObject({ reason: 'unsupported', size: 2 });
  expect((await load('/program')).preview).toMatchObject({ reason: 'unsupported', size: 5 });
  servesRanges = false;
  expect((await load('/paper.pdf')).preview).toMatchObject({ reason: 'unsupported' });
  // The probe lets this 404 pass, because the answer isn't JSON. The error comes from `readStart`,
  // when it asks for the text.
  await expect(load('/missing.md')).rejects.toThrow('HTTP 404');
});

test('an abandoned file is not read', async () => {
  const abandoned = new AbortController();
  // Aborts while the metadata is being fetched, so the check right after that step has to stop the
  // loading. The single recorded call shows that no read followed.
  const invoke = vi.fn(async () => {
    abandoned.abort();
    return { size: 3, supportsRanges: true };
  });
  const desktopIpc = { invoke } as unknown as DesktopIpc;
  const loading = loadFilePreview(previewFileAt('/notes/a.md'), {
    desktopIpc,
    signal: abandoned.signal,
  });
  await expect(loading).rejects.toThrow();
  expect(invoke.mock.calls).toEqual([['get-preview-metadata', '/notes/a.md']]);
});

test("without the host, a file on the computer isn't requested from the network", async () => {
  const file = await loadFilePreview(previewFileAt('/notes/a.md'), {});
  expect(file.preview).toMatchObject({ kind: 'blocked', reason: 'unsupported' });
});

test.each(['chart.png', 'letter.pdf'])(
  '%s gets another address once it has changed',
  async (name) => {
    // Hides the outer `load`. The time of change ends up in the address as `&modified=1`, so equal
    // times must give equal addresses and a later one a new address.
    const load = async (modifiedAt: number) => {
      const metadata = { size: 4, modifiedAt, supportsRanges: true };
      const desktopIpc = { invoke: async () => metadata } as unknown as DesktopIpc;
      return (await loadFilePreview(previewFileAt(`/shop/${name}`), { desktopIpc })).content;
    };
    const content = await load(1);
    expect(content).toContain(name);
    expect(await load(1)).toBe(content);
    expect(await load(2)).not.toBe(content);
  },
);
