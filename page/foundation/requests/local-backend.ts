import type { BackendRequests } from '#api/backend.ts';
import { buildLocalHeaders, resolveLocalBaseUrl, trackSessionId } from './connection.ts';
import { type FilledPath, type PathOf, toQuery } from './paths.ts';
import { failure, parseServiceResponse } from './service-response.ts';
import { type FormCall, type HeaderMap, type RequestOptions, typed } from './typed-call.ts';

export const localGet = typed<BackendRequests, 'GET'>(localRequest, 'GET');
export const localPost = typed<BackendRequests, 'POST'>(localRequest, 'POST');
export const localPut = typed<BackendRequests, 'PUT'>(localRequest, 'PUT');
export const localPatch = typed<BackendRequests, 'PATCH'>(localRequest, 'PATCH');
export const localDelete = typed<BackendRequests, 'DELETE'>(localRequest, 'DELETE');

async function localRequest(
  method: string,
  path: string,
  data?: unknown,
  extraHeaders?: HeaderMap,
  { signal }: RequestOptions = {},
): Promise<unknown> {
  const isRead = method === 'GET';
  const base = await resolveLocalBaseUrl();
  const response = fetch(base + path + (isRead ? toQuery(data) : ''), {
    method,
    headers: await buildLocalHeaders(path, extraHeaders),
    body: isRead || !data ? undefined : JSON.stringify(data),
    signal,
  });
  return parseServiceResponse(response.then(trackSessionId));
}

export const localMultipartPost: FormCall<BackendRequests> = async (path, form, extraHeaders) => {
  const base = await resolveLocalBaseUrl();
  const headers = await buildLocalHeaders(path, extraHeaders, false);
  const response = fetch(base + path, { method: 'POST', headers, body: form });
  return parseServiceResponse(response.then(trackSessionId)) as never;
};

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
  const base = await resolveLocalBaseUrl();
  const headers = await buildLocalHeaders(path, { Accept: '*/*' }, false);
  const response = trackSessionId(await fetch(base + path + toQuery(query), { headers, signal }));
  if (!response.ok) throw await failure(response);
  return response.blob();
}
