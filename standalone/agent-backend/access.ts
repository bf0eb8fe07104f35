import type { Context, MiddlewareHandler } from 'hono';
import { CAPABILITY_HEADER } from '#api/backend-environment.ts';
import { isFromOwnProgram } from '../http/own-program.ts';
import { Refused } from '../http/routes.ts';
import { isSameSecret } from '../http/same-secret.ts';

/** Lets in requests with the capability, which only the application's page and its host know. */
export function requireAccess(origins: string[], capability: string): MiddlewareHandler {
  return async (context, next) => {
    const given = context.req.header(CAPABILITY_HEADER);
    // A wrong capability is always refused: it was meant for another backend.
    const isAllowed =
      given === undefined
        ? isFree(context) || (isFileOfPage(context, origins) && (await isFromOwnProgram(context)))
        : isSameSecret(given, capability);
    if (!isAllowed) throw new Refused(401, 'The local capability is missing or wrong');
    await next();
  };
}

/** The page looks for the backend before it knows the capability. */
function isFree({ req }: Context): boolean {
  return req.method === 'GET' && req.path === '/health';
}

/** Images, players and frames can't send the header, but their Referer or Origin names the page. */
function isFileOfPage({ req }: Context, origins: string[]): boolean {
  if (!/^(GET|HEAD)$/.test(req.method) || req.path !== '/files/stream') return false;
  const referrer = req.header('referer') ?? '';
  const origin = URL.canParse(referrer) ? new URL(referrer).origin : req.header('origin');
  return origin !== undefined && [...origins, new URL(req.url).origin].includes(origin);
}
