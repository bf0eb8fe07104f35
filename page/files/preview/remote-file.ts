import { decodeText } from '#api/decode-text.ts';
import type { PreviewMetadata } from '#bridge/records.ts';
import { getConnectionConfig } from '#page/foundation/requests/connection.ts';
import { failure, RequestError } from '#page/foundation/requests/service-response.ts';

/** Browsers would go on showing an old file for days, even after it has changed or is gone. */
const FRESH = { credentials: 'same-origin', cache: 'no-store' } as const satisfies RequestInit;

export interface FileStart {
  text: string;
  bytesRead: number;
  /** Null when unknown. */
  totalBytes: number | null;
}

/** Only these files may change, and their addresses take another parameter. */
export function isServedByBackend(address: string): boolean {
  const { backendEndpoint } = getConnectionConfig();
  return backendEndpoint !== '' && address.startsWith(`${backendEndpoint}/files/stream?`);
}

/**
 * Asks a server for a file's size and whether it can send parts. Fails only when aborted, or when the
 * agents' backend says that the file is gone.
 */
export async function probeFileMetadata(
  address: string,
  signal?: AbortSignal,
): Promise<PreviewMetadata> {
  const head = await request(address, { method: 'HEAD', signal });
  const known: PreviewMetadata | undefined = head?.ok ? factsOf(head) : undefined;
  if (known && known.size !== null && known.supportsRanges) return known;

  const start = await request(address, { headers: { Range: 'bytes=0-0' }, signal });
  if (!start) return known ?? { size: null, supportsRanges: false };
  const isOfBackend = start.headers.get('content-type')?.includes('json');
  if (start.status === 404 && isOfBackend) throw await failure(start);
  // The server may be sending the whole file.
  void start.body?.cancel();
  const range = start.headers.get('content-range') ?? '';
  const supportsRanges = start.status === 206 && /^bytes +0-0\//i.test(range);
  return {
    size: (start.ok ? totalSize(start) : null) ?? known?.size ?? null,
    mimeType: start.headers.get('content-type') ?? known?.mimeType,
    modifiedAt: known?.modifiedAt,
    supportsRanges,
  };
}

/**
 * Reads no more than the first `limit` bytes, even from a server that sends all of them.
 *
 * @param size The file's size as far as it is known, because servers may hide it.
 */
export async function readStart(
  address: string,
  limit: number,
  size: number | null,
  signal?: AbortSignal,
): Promise<FileStart> {
  const response = await fetch(address, {
    headers: { Range: `bytes=0-${Math.max(limit - 1, 0)}` },
    ...FRESH,
    signal,
  });
  const servedSize = totalSize(response);
  // No part of an empty file can be sent.
  if (response.status === 416 && servedSize === 0) return { text: '', bytesRead: 0, totalBytes: 0 };
  const { status } = response;
  if (!response.ok) throw new RequestError(`HTTP ${status}`, { status, response });

  const reader = response.body?.getReader();
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let bytesRead = 0;
  while (reader && bytesRead < limit) {
    const { done, value } = await reader.read();
    if (done) break;
    const kept = value.subarray(0, limit - bytesRead);
    bytesRead += kept.length;
    pieces.push(kept);
  }
  void reader?.cancel();
  const bytes = new Uint8Array(await new Blob(pieces).arrayBuffer());
  // It may have grown since its size was known, or been compressed on the way.
  const possible = [size, servedSize].find((total) => total !== null && total >= bytesRead);
  const totalBytes = bytesRead < limit ? bytesRead : (possible ?? null);
  return { text: decodeText(bytes), bytesRead, totalBytes };
}

export async function fetchAsDataUrl(address: string): Promise<string> {
  const response = await fetch(address, FRESH);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return toDataUrl(await response.blob());
}

export function toDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

async function request(address: string, options: RequestInit): Promise<Response | undefined> {
  try {
    return await fetch(address, { ...FRESH, ...options });
  } catch (error) {
    options.signal?.throwIfAborted();
    console.warn('Failed to ask for a file:', error);
    return undefined;
  }
}

function factsOf({ headers }: Response): PreviewMetadata {
  const modifiedAt = Date.parse(headers.get('last-modified') ?? '');
  return {
    size: toSize(headers.get('content-length')),
    mimeType: headers.get('content-type') ?? undefined,
    ...(!Number.isNaN(modifiedAt) && { modifiedAt }),
    supportsRanges: headers.get('accept-ranges')?.toLowerCase() === 'bytes',
  };
}

function totalSize({ headers, status }: Response): number | null {
  const [, total] = /\/(\d+)$/.exec(headers.get('content-range') ?? '') ?? [];
  // The length of a part says nothing about the rest.
  return toSize(total ?? (status === 206 ? null : headers.get('content-length')));
}

function toSize(text: string | null): number | null {
  const size = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(size) && size >= 0 ? size : null;
}
