/*
 * Wraps the cloud's remote-control endpoints: creating, reading, extending and revoking a session,
 * and reading its steps, snapshot and events. Apart from creation, each request takes a
 * LinkAccess, puts the session id into the path and sends the link token through headersFor.
 * Creation gives back an address completed by resolveRemoteControlUrl. An ended link shows up as
 * status 404 or 410, which isRevokedSessionError recognises for callers and for the revocation
 * here.
 */
import {
  LINK_TOKEN_HEADER,
  type NewRemoteControlSession,
  type RemoteControlSession,
} from '#api/remote-control.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import {
  cloudDelete,
  cloudGet,
  cloudPost,
  getCloudBaseUrl,
} from '#page/foundation/requests/cloud.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { RequestError } from '#page/foundation/requests/service-response.ts';

const EVENTS_PER_PAGE = 1000;
const GONE = 410;

/** The session that a link leads to, and the secret that opens it. */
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
  // The configured web base loses one trailing slash, because the path brings its own. If that
  // leaves nothing, the cloud's base address is used.
  return (buildSettings.remoteControlWebBaseUrl.replace(/\/$/, '') || getCloudBaseUrl()) + url;
}

export async function getRemoteControlSession({
  sessionId,
  linkToken,
}: LinkAccess): Promise<RemoteControlSession> {
  const path = at('/api/v1/remote-control/sessions/{sessionId}', { sessionId });
  const session = await cloudGet(path, {}, headersFor(linkToken));
  // A cloud may keep the record of a link that has ended.
  if (session.status !== 'active') {
    // Raised as 410 so that isRevokedSessionError treats a kept record just like a refusal by the
    // cloud.
    throw new RequestError('The link has ended', { status: GONE, response: session });
  }
  return session;
}

export function extendRemoteControlSession({ sessionId, linkToken }: LinkAccess, seconds: number) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/extend', { sessionId });
  return cloudPost(path, { extend_seconds: seconds }, headersFor(linkToken));
}

/** Also succeeds if the link has ended already. */
export async function revokeRemoteControlSession({
  sessionId,
  linkToken,
}: LinkAccess): Promise<void> {
  const path = at('/api/v1/remote-control/sessions/{sessionId}', { sessionId });
  try {
    await cloudDelete(path, undefined, headersFor(linkToken));
  } catch (error) {
    // With 404 or 410 there is nothing left to revoke, so a repeated call succeeds too; other
    // errors reach the caller.
    if (!isRevokedSessionError(error)) throw error;
  }
}

/** The first steps of the session. */
export function listRemoteControlSteps({ sessionId, linkToken }: LinkAccess, limit: number) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/steps', { sessionId });
  return cloudGet(path, { since: 0, limit, order: 'asc' }, headersFor(linkToken));
}

export function getRemoteControlSnapshot(
  { sessionId, linkToken }: LinkAccess,
  { projectId, eventLimit }: { projectId: string; eventLimit: number },
) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/snapshot', { sessionId });
  // An empty project id becomes undefined, so it isn't passed on as a filter with an empty value.
  const query = { project_id: projectId || undefined, event_limit: eventLimit };
  return cloudGet(path, query, headersFor(linkToken));
}

export function listRemoteControlEvents(
  { sessionId, linkToken }: LinkAccess,
  { projectId, afterCursor }: { projectId: string; afterCursor: number },
) {
  const path = at('/api/v1/remote-control/sessions/{sessionId}/events', { sessionId });
  const query = {
    project_id: projectId || undefined,
    after_cursor: afterCursor,
    limit: EVENTS_PER_PAGE,
  };
  return cloudGet(path, query, headersFor(linkToken));
}

export function headersFor(linkToken: string): Record<string, string> {
  // An empty token yields no header at all rather than an empty one.
  return linkToken ? { [LINK_TOKEN_HEADER]: linkToken } : {};
}

/** The link was revoked or has expired. */
export function isRevokedSessionError(error: unknown): boolean {
  // Anything can be thrown, even null or a plain string, so the status is read without assuming an
  // Error.
  const status = (error as { status?: unknown } | null)?.status;
  return status === 404 || status === GONE;
}
