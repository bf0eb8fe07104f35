/*
 * Sends requests to the cloud service. JSON calls and form uploads both end in `askCloud`, which
 * adds the language and the sign-in token, then hands `askService` a function that does the actual
 * fetch. The token comes from the account store, and an answer of 401 reports it back there as
 * expired. Socket addresses are derived from the same base address.
 */
import type { CloudRequests } from '#api/cloud.ts';
import { CLOUD_PORT } from '#api/cloud-environment.ts';
import { CLOUD_REPETITION } from '#api/repetition.ts';
import { getAuthStore } from '../account/auth-store.ts';
import { buildSettings } from '../build-settings.ts';
import { languageOfTexts } from '../texts/translation.ts';
import { askService, type ServiceRequest } from './ask-service.ts';
import { isRelativeRequestPath, toQuery } from './paths.ts';
import { type FormCall, type HeaderMap, type RequestOptions, typed } from './typed-call.ts';

export const cloudGet = typed<CloudRequests, 'GET'>(cloudRequest, 'GET');
export const cloudPost = typed<CloudRequests, 'POST'>(cloudRequest, 'POST');
export const cloudPut = typed<CloudRequests, 'PUT'>(cloudRequest, 'PUT');
export const cloudPatch = typed<CloudRequests, 'PATCH'>(cloudRequest, 'PATCH');
export const cloudDelete = typed<CloudRequests, 'DELETE'>(cloudRequest, 'DELETE');

/**
 * Drops one slash at the end, since paths bring their own. An empty setting falls through to the
 * local port.
 */
export function getCloudBaseUrl(): string {
  // The default is the cloud service that comes with the application.
  return buildSettings.cloudBaseUrl.replace(/\/$/, '') || `http://127.0.0.1:${CLOUD_PORT}`;
}

export function cloudSocketAddress(path: string): string {
  return getCloudBaseUrl().replace(/^http/, 'ws') + path;
}

async function cloudRequest(
  method: string,
  path: string,
  data?: unknown,
  extraHeaders?: HeaderMap,
  { signal }: RequestOptions = {},
): Promise<unknown> {
  // A GET carries its data in the query and has no body.
  const isRead = method === 'GET';
  return askCloud(path + (isRead ? toQuery(data) : ''), {
    method,
    headers: { 'Content-Type': 'application/json', ...extraHeaders },
    body: isRead || !data ? undefined : JSON.stringify(data),
    signal,
  });
}

export const cloudMultipartPost: FormCall<CloudRequests> = async (path, form, headers = {}) => {
  // The browser sets the type itself, together with the form's boundary.
  const others = Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-type');
  return askCloud(path, {
    method: 'POST',
    headers: Object.fromEntries(others),
    body: form,
  }) as never;
};

const UNAUTHORIZED = 401;

function askCloud(path: string, request: ServiceRequest): Promise<unknown> {
  // Read once per call, so `expireToken` gets the very token that was refused, even if the store
  // has a newer one by then. Paths that fail the check go out without it.
  const token = isRelativeRequestPath(path) ? getAuthStore().token : null;
  const headers = {
    ...request.headers,
    // The user reads the service's messages.
    'Accept-Language': languageOfTexts(),
    ...(token && { Authorization: `Bearer ${token}` }),
  };
  return askService(CLOUD_REPETITION, path, request, async () => {
    const response = await fetch(addressOf(path), { ...request, headers });
    if (token && response.status === UNAUTHORIZED) getAuthStore().expireToken(token);
    return response;
  });
}

/**
 * Whole addresses are used as they are; anything else is appended to the base.
 */
function addressOf(path: string): string {
  return /^https?:\/\//.test(path) ? path : getCloudBaseUrl() + path;
}
