import { answersOn } from '#browsers/devtools.ts';
import { isPort } from '#browsers/entries.ts';
import type { Pool } from '#browsers/pool.ts';
import { Refused } from '../../http/routes.ts';
import type { BackendRoutes } from '../account.ts';
import type { LoginBrowsers } from './login-browser.ts';

/** For pages without a host. Otherwise the host manages the browsers. */
export function poolRoutes(pool: Pool): BackendRoutes {
  return {
    'GET /browser/cdp/list': ({ caller }) => pool.list(caller),
    'POST /browser/cdp/launch': ({ caller }) => pool.launch(caller),
    'POST /browser/cdp/connect': async ({ caller, body: { port, name } }) => {
      if (!isPort(port) || !(await answersOn(port)))
        throw new Refused(404, `No browser answers on port ${port}`);
      const added = await pool.add(caller, { port, isExternal: true, name });
      return added.success ? { success: true } : added;
    },
    'DELETE /browser/cdp/{port}': async ({ caller, parameters }) => {
      const browser = (await pool.list(caller)).find(
        ({ port }) => port === Number(parameters.port),
      );
      const removed = await pool.remove(caller, browser?.id ?? '');
      return removed.success ? { success: true } : removed;
    },
  };
}

export function cookieRoutes(browsers: LoginBrowsers): BackendRoutes {
  return {
    'POST /browser/login': async ({ caller }) => {
      const login = await browsers.of(caller);
      return login.open().then(
        () => ({ success: true }),
        (error: Error) => ({ success: false, error: error.message }),
      );
    },
    'GET /browser/status': async ({ caller }) => ({ is_open: (await browsers.of(caller)).isOpen }),
    'GET /browser/cookies': async ({ caller }) => {
      const { cookies } = await browsers.of(caller);
      return { success: true, domains: await cookies.count() };
    },
    'DELETE /browser/cookies': async ({ caller }) => {
      const login = await browsers.of(caller);
      await login.deleteCookies(null);
      return { success: true };
    },
    'DELETE /browser/cookies/{domain}': async ({ caller, parameters }) => {
      const login = await browsers.of(caller);
      await login.deleteCookies(parameters.domain);
      return { success: true };
    },
  };
}
