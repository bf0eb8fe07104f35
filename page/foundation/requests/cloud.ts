import type { CloudRequests } from '#api/cloud.ts';
import { CLOUD_PORT } from '#api/cloud-environment.ts';
import { getAuthStore } from '../account/auth-store.ts';
import { settings } from '../settings.ts';
import { languageOfTexts } from '../texts/translation.ts';
import { isRelativeRequestPath, toQuery } from './paths.ts';
import { parseServiceResponse } from './service-response.ts';
import { type FormCall, type HeaderMap, type RequestOptions, typed } from './typed-call.ts';

export const cloudGet = typed<CloudRequests, 'GET'>(cloudRequest, 'GET');
export const cloudPost = typed<CloudRequests, 'POST'>(cloudRequest, 'POST');
export const cloudPut = typed<CloudRequests, 'PUT'>(cloudRequest, 'PUT');
export const cloudPatch = typed<CloudRequests, 'PATCH'>(cloudRequest, 'PATCH');
export const cloudDelete = typed<CloudRequests, 'DELETE'>(cloudRequest, 'DELETE');

export function cloudBaseUrl(): string {
  // The default is the cloud service that comes with the application.
  return settings.cloudBaseUrl.replace(/\/$/, '') || `http://127.0.0.1:${CLOUD_PORT}`;
}

export function cloudSocketAddress(path: string): string {
  return cloudBaseUrl().replace(/^http/, 'ws') + path;
}

async function cloudRequest(
  method: string,
  path: string,
  data?: unknown,
  extraHeaders?: HeaderMap,
  { signal }: RequestOptions = {},
): Promise<unknown> {
  const isRead = method === 'GET';
  return parseServiceResponse(
    fetch(addressOf(path) + (isRead ? toQuery(data) : ''), {
      method,
      headers: { 'Content-Type': 'application/json', ...extraHeaders, ...ownHeaders(path) },
      body: isRead || !data ? undefined : JSON.stringify(data),
      signal,
    }),
  );
}

export const cloudMultipartPost: FormCall<CloudRequests> = async (path, form, headers = {}) => {
  // The browser sets the type itself, together with the form's boundary.
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type');
  return parseServiceResponse(
    fetch(addressOf(path), {
      method: 'POST',
      headers: { ...Object.fromEntries(others), ...ownHeaders(path) },
      body: form,
    }),
  ) as never;
};

function addressOf(path: string): string {
  return /^https?:\/\//.test(path) ? path : cloudBaseUrl() + path;
}

function ownHeaders(path: string): HeaderMap {
  const { token } = getAuthStore();
  return {
    // The user reads the service's messages.
    'Accept-Language': languageOfTexts(),
    ...(token && isRelativeRequestPath(path) && { Authorization: `Bearer ${token}` }),
  };
}
