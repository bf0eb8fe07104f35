import {
  LINK_TOKEN_HEADER,
  type NewRemoteControlSession,
  type RemoteControlSession,
} from '#api/remote-control.ts';
import { cloudBaseUrl, cloudDelete, cloudGet, cloudPost } from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { settings } from '#page/foundation/settings.ts';

/** Where a link leads, and the secret that opens it. */
export interface LinkAccess {
  sessionId: string;
  linkToken: string;
}

export async function createRemoteControlSession(body: NewRemoteControlSession) {
  const created = await cloudPost('/api/v1/remote-control/sessions', body);
  return { ...created, url: resolveRemoteControlUrl(created.url) };
}

/** A cloud may leave out the address of the page that a link opens. */
function resolveRemoteControlUrl(url: string): string {
  if (!url.startsWith('/')) return url;
  return (settings.remoteControlWebBaseUrl.replace(/\/$/, '') || cloudBaseUrl()) + url;
}

export function getRemoteControlSession({
  sessionId,
  linkToken,
}: LinkAccess): Promise<RemoteControlSession> {
  const path = at('/api/v1/remote-control/sessions/{sessionId}', { sessionId });
  return cloudGet(path, {}, headersFor(linkToken));
}

export function extendRemoteControlSession({ sessionId, linkToken }: LinkAccess, seconds: number) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/extend', { sessionId });
  return cloudPost(path, { extend_seconds: seconds }, headersFor(linkToken));
}

export function revokeRemoteControlSession({ sessionId, linkToken }: LinkAccess) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}', { sessionId });
  return cloudDelete(path, undefined, headersFor(linkToken));
}

export function listRemoteControlSteps(
  { sessionId, linkToken }: LinkAccess,
  { since = 0, limit = 200 } = {},
) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/steps', { sessionId });
  return cloudGet(path, { since, limit, order: 'asc' }, headersFor(linkToken));
}

export function getRemoteControlSnapshot(
  { sessionId, linkToken }: LinkAccess,
  { projectId, eventLimit = 1000 }: { projectId?: string; eventLimit?: number },
) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/snapshot', { sessionId });
  const query = { project_id: projectId || undefined, event_limit: eventLimit };
  return cloudGet(path, query, headersFor(linkToken));
}

export function listRemoteControlEvents(
  { sessionId, linkToken }: LinkAccess,
  {
    projectId,
    afterCursor,
    limit = 1000,
  }: { projectId: string; afterCursor: number; limit?: number },
) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/events', { sessionId });
  const query = { project_id: projectId || undefined, after_cursor: afterCursor, limit };
  return cloudGet(path, query, headersFor(linkToken));
}

export function headersFor(linkToken: string): Record<string, string> {
  return linkToken ? { [LINK_TOKEN_HEADER]: linkToken } : {};
}

/** The link was revoked or has expired. */
export function isRevokedSessionError(error: unknown): boolean {
  const status = (error as { status?: unknown } | null)?.status;
  return status === 404 || status === 410;
}
