import { answersOn } from '#browsers/devtools.ts';
import { isPort } from '#browsers/entries.ts';
import type { Pool } from '#browsers/pool.ts';
import { Refused } from '../../http/routes.ts';
import type { BackendRoutes } from '../account.ts';
import type { LoginBrowser } from './login-browser.ts';
import type { SavedCookies } from './saved-cookies.ts';

/** For pages without a host. Otherwise the host manages the browsers. */
export function poolRoutes(pool: Pool): BackendRoutes {
  return {
    'GET /browser/cdp/list': pool.list,
    'POST /browser/cdp/launch': pool.launch,
    'POST /browser/cdp/connect': async ({ body: { port, name } }) => {
      if (!isPort(port) || !(await answersOn(port)))
        throw new Refused(404, `No browser answers on port ${port}`);
      const added = await pool.add({ port, isExternal: true, name });
      return added.success ? { success: true } : added;
    },
    'DELETE /browser/cdp/{port}': async ({ parameters }) => {
      const browser = (await pool.list()).find(({ port }) => port === Number(parameters.port));
      const removed = await pool.remove(browser?.id ?? '');
      return removed.success ? { success: true } : removed;
    },
  };
}

export function cookieRoutes(cookies: SavedCookies, login: LoginBrowser): BackendRoutes {
  return {
    'POST /browser/login': () =>
      login.open().then(
        () => ({ success: true }),
        (error: Error) => ({ success: false, error: error.message }),
      ),
    'GET /browser/status': () => ({ is_open: login.isOpen }),
    'GET /browser/cookies': async () => ({ success: true, domains: await cookies.count() }),
    'DELETE /browser/cookies': async () => {
      await login.keepOnly(() => false);
      return { success: true };
    },
    'DELETE /browser/cookies/{domain}': async ({ parameters }) => {
      await login.keepOnly(({ domain }) => domain !== parameters.domain);
      return { success: true };
    },
  };
}
