import type { MiddlewareHandler } from 'hono';
import { isFromOwnProgram } from '../http/own-program.ts';
import { Refused } from '../http/routes.ts';

export const WEBHOOKS_PATH = '/api/v1/webhook/';
/** All requests from devices with a link start with this path. */
export const LINKS_PATH = '/api/v1/remote-control/sessions/';
export const REMOTE_PAGE_PATH = '/remote-control/';
export const ASSETS_PATH = '/assets/';

const OPEN_PATHS = [WEBHOOKS_PATH, REMOTE_PAGE_PATH, LINKS_PATH, ASSETS_PATH];

/** Whether other users of this computer may use the address. Only those who were told know it. */
export function isForEverybody(path: string): boolean {
  return OPEN_PATHS.some((open) => path.startsWith(open));
}

/** Otherwise every user of this computer could sign up here and fill the owner's disk. */
export const refuseOtherUsers: MiddlewareHandler = async (context, next) => {
  if (!isForEverybody(context.req.path) && !(await isFromOwnProgram(context))) {
    throw new Refused(403, 'This service belongs to another user of this computer');
  }
  await next();
};
