import type { CDPSession, Protocol } from 'puppeteer-core';
import { localFilePath, toLocalFileTwin } from '#bridge/local-file-address.ts';
import { isPageAddress, PAGE_ORIGIN } from './page-address.ts';
import { RELAYED_ADDRESSES, relay, relays } from './relayed-requests.ts';

type Paused = Protocol.Fetch.RequestPausedEvent;

/** Requests of the page that the host answers instead of a server. */
export interface PageRequests {
  /** Returns a loopback address that streams the local file at `address`, or null to refuse it. */
  findLocalFile(address: string): Promise<string | null>;
}

export interface PageFile {
  body: Uint8Array;
  type: string;
}

export interface RequestOptions extends PageRequests {
  mainFrameId: string;
  /** `path` includes the query. */
  readPageFile(path: string): Promise<PageFile | null>;
  /** The page tried to go to an address outside the application. */
  onOutsideAddress(address: string): void;
  /** A frame or another page did. */
  onOtherDocument(frameId: string, address: string): void;
}

const LOCAL_FILE_ORIGIN = new URL(toLocalFileTwin('')).origin;

/**
 * Answers requests of the page and its frames that no server on the network should see. `session`
 * must be the browser's: a cross-origin frame starts loading before its own session can be
 * prepared.
 */
export async function answerRequests(session: CDPSession, options: RequestOptions): Promise<void> {
  session.on('Fetch.requestPaused', (paused) => {
    // The frame may be gone before it is answered.
    answer(session, paused, options).catch(() => {});
  });
  await session.send('Fetch.enable', {
    patterns: [
      { urlPattern: `${PAGE_ORIGIN}/*` },
      { urlPattern: '*', resourceType: 'Document' },
      { urlPattern: 'localfile:*' },
      { urlPattern: `${LOCAL_FILE_ORIGIN}/*` },
      ...RELAYED_ADDRESSES.map((urlPattern) => ({ urlPattern })),
    ],
  });
}

async function answer(session: CDPSession, paused: Paused, options: RequestOptions): Promise<void> {
  const { requestId, request, frameId, resourceType, responseStatusCode } = paused;
  if (responseStatusCode !== undefined) return shareWithPage(session, paused);
  if (isPageAddress(request.url)) return sendPageFile(session, paused, options);
  if (isLocalFile(request.url)) return sendLocalFile(session, paused, options);

  const isPage = frameId === options.mainFrameId;
  if (resourceType === 'Document') {
    // Another page forgets its own address when its request fails.
    if (!isPage) options.onOtherDocument(frameId, request.url);
    await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (isPage) options.onOutsideAddress(request.url);
    return;
  }
  if (isPage && relays(request)) return relay(session, paused);
  await session.send('Fetch.continueRequest', { requestId });
}

async function sendPageFile(
  session: CDPSession,
  { requestId, request }: Paused,
  { readPageFile }: RequestOptions,
): Promise<void> {
  const path = request.url.slice(PAGE_ORIGIN.length);
  // Answered in any case: the page would wait forever.
  const file = await readPageFile(path).catch(() => null);
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: file ? 200 : 404,
    responseHeaders: [
      { name: 'Content-Type', value: file?.type ?? 'text/plain' },
      { name: 'Cache-Control', value: 'no-store' },
    ],
    body: file ? Buffer.from(file.body).toString('base64') : '',
  });
}

/** Streamed by the host's file server, because it may be a long video. */
async function sendLocalFile(
  session: CDPSession,
  paused: Paused,
  { findLocalFile, mainFrameId }: RequestOptions,
): Promise<void> {
  const { requestId, request, resourceType } = paused;
  const mayLoad = mayLoadLocalFile(paused, mainFrameId);
  const url = mayLoad ? await findLocalFile(request.url).catch(() => null) : null;
  if (!url) {
    await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    return;
  }
  const isRead = resourceType === 'XHR' || resourceType === 'Fetch';
  await session.send('Fetch.continueRequest', { requestId, url, interceptResponse: isRead });
}

function isLocalFile(address: string): boolean {
  return address.startsWith('localfile:') || address.startsWith(`${LOCAL_FILE_ORIGIN}/`);
}

/**
 * Previewed documents may load local files through `localfile:`, which Chromium lets no script
 * read. Through the https form, a web page could read every other local file, so only the page
 * itself may use that form, and a frame only for PDF files.
 */
function mayLoadLocalFile(
  { request, resourceType, frameId }: Paused,
  mainFrameId: string,
): boolean {
  const isDocument = resourceType === 'Document';
  if (request.url.startsWith('localfile:')) return !isDocument;
  // No other document can send the page's address as its referrer; a sandboxed one sends none.
  const { Referer: asker = '' } = request.headers;
  if (!isPageAddress(asker)) return false;
  if (!isDocument) return true;
  return frameId !== mainFrameId && /\.pdf$/i.test(localFilePath(request.url) ?? '');
}

/**
 * The file server allows no web page to read its files, so the permission for our page is added
 * here.
 */
async function shareWithPage(
  session: CDPSession,
  { requestId, responseStatusCode, responseHeaders = [] }: Paused,
): Promise<void> {
  const headers = {
    'Access-Control-Allow-Origin': PAGE_ORIGIN,
    'Access-Control-Expose-Headers': 'Accept-Ranges, Content-Range',
  };
  const added = Object.entries(headers).map(([name, value]) => ({ name, value }));
  await session.send('Fetch.continueResponse', {
    requestId,
    responseCode: responseStatusCode,
    responseHeaders: [...responseHeaders, ...added],
  });
}
