/*
 * Sends requests to the local backend. JSON calls and forms build their headers first and then go
 * through `askBackend`, which leaves repetition to `askService`, while `localGetBlob` fetches
 * directly. Each of these ways finds the base address through the connection module and passes the
 * response to `trackSessionId`, so later headers can name the session.
 */
import type { BackendRequests } from '#api/backend.ts';
import { BACKEND_REPETITION } from '#api/repetition.ts';
import { askService, type ServiceRequest } from './ask-service.ts';
import { buildLocalHeaders, resolveLocalBaseUrl, trackSessionId } from './connection.ts';
import { type FilledPath, type PathOf, toQuery } from './paths.ts';
import { failure } from './service-response.ts';
import { type FormCall, type HeaderMap, type RequestOptions, typed } from './typed-call.ts';

export const localGet = typed<BackendRequests, 'GET'>(localRequest, 'GET');
export const localPost = typed<BackendRequests, 'POST'>(localRequest, 'POST');
export const localPut = typed<BackendRequests, 'PUT'>(localRequest, 'PUT');
export const localPatch = typed<BackendRequests, 'PATCH'>(localRequest, 'PATCH');
export const localDelete = typed<BackendRequests, 'DELETE'>(localRequest, 'DELETE');

/** Browsers refuse 64 KiB and more, and a character may take three bytes. */
const LONGEST_KEPT_ALIVE = 20_000;

/**
 * `keepalive` is dropped for a body of 20,000 characters or more. Below that, even three bytes
 * each stay under 60,000 bytes, within the browser's limit.
 */
async function localRequest(
  method: string,
  path: string,
  data?: unknown,
  extraHeaders?: HeaderMap,
  { signal, keepalive }: RequestOptions = {},
): Promise<unknown> {
  const isRead = method === 'GET';
  const body = isRead || !data ? undefined : JSON.stringify(data);
  return askBackend(path + (isRead ? toQuery(data) : ''), {
    method,
    headers: await buildLocalHeaders(path, extraHeaders),
    body,
    signal,
    keepalive: keepalive && (!body || body.length < LONGEST_KEPT_ALIVE),
  });
}

export const localMultipartPost: FormCall<BackendRequests> = async (path, form, extraHeaders) => {
  // With `false` no JSON content type is set, so the browser can add the form's own type with its
  // boundary.
  const headers = await buildLocalHeaders(path, extraHeaders, false);
  return askBackend(path, { method: 'POST', headers, body: form }) as never;
};

/** Repeated, it is still for the account that the headers name. */
function askBackend(path: string, request: ServiceRequest): Promise<unknown> {
  return askService(BACKEND_REPETITION, path, request, async () => {
    // Resolved inside the callback, so a repeated attempt can use an endpoint that became known in
    // the meantime.
    const base = await resolveLocalBaseUrl();
    return trackSessionId(await fetch(base + path, request));
  });
}

export function uploadFileToLocalBackend(file: File) {
  const form = new FormData();
  form.set('file', file);
  return localMultipartPost('/files', form);
}

/** The bytes of a file. */
export async function localGetBlob<Path extends PathOf<BackendRequests, 'GET'>>(
  path: Path | FilledPath<Path>,
  query?: object,
  { signal }: RequestOptions = {},
): Promise<Blob> {
  // This bypasses `askService`, so its repetition rules don't apply here.
  const base = await resolveLocalBaseUrl();
  const headers = await buildLocalHeaders(path, { Accept: '*/*' }, false);
  const response = trackSessionId(await fetch(base + path + toQuery(query), { headers, signal }));
  // Checked before the body is read as a file, so an error answer is thrown and never returned as
  // the file's bytes.
  if (!response.ok) throw await failure(response);
  return response.blob();
}
