import type { Context, MiddlewareHandler } from 'hono';
import { CAPABILITY_HEADER } from '#api/backend-environment.ts';
import { Refused } from '../http/routes.ts';
import { isSameSecret } from '../http/same-secret.ts';

/**
 * Lets in who knows the capability: the application's page and its host. A plain web page has none;
 * there its origin alone lets it in.
 */
export function requireAccess(origins: string[], capability: string | null): MiddlewareHandler {
  return async (context, next) => {
    const given = context.req.header(CAPABILITY_HEADER);
    // A wrong one never passes: whoever sends it means another backend.
    if (given !== undefined && capability !== null) {
      if (!isSameSecret(given, capability)) throw missing();
    } else if (!isFree(context) && !isFileOfPage(context, origins)) {
      if (capability !== null) throw missing();
      if (!context.req.header('origin')) throw new Refused(403, 'Forbidden');
    }
    await next();
  };
}

const missing = () => new Refused(401, 'The local capability is missing or wrong');

/** The page looks for the backend before it knows the capability. */
function isFree({ req }: Context): boolean {
  return req.method === 'GET' && req.path === '/health';
}

/** Pictures, players and frames of the page can't send a header, but say which page they belong to. */
function isFileOfPage({ req }: Context, origins: string[]): boolean {
  if (!/^(GET|HEAD)$/.test(req.method) || !/^\/files\/(stream|preview\/)/.test(req.path))
    return false;
  const referrer = req.header('referer') ?? '';
  const origin = URL.canParse(referrer) ? new URL(referrer).origin : req.header('origin');
  return origin !== undefined && [...origins, new URL(req.url).origin].includes(origin);
}
