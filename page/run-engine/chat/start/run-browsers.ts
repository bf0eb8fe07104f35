/*
 * Decides whether a run needs a browser, and finds the desktop application's views that it can
 * control. The two functions are separate steps: the caller passes the answer of needsBrowser to
 * resolveRunBrowserTargets, which reports the port even when the answer is no.
 */
import type { RunBrowser, SessionMode } from '#api/backend.ts';
import type { OwnWorker } from '#page/foundation/account/workers.ts';
import { getHost } from '#page/foundation/host.tsx';

interface RunBrowsers {
  browser_port?: number;
  cdp_browsers: RunBrowser[];
}

/** The application's own browser views that a run's agents may control. */
export async function resolveRunBrowserTargets(needsBrowser: boolean): Promise<RunBrowsers> {
  const { desktopIpc } = getHost();
  if (!desktopIpc) return { cdp_browsers: [] };
  const browser_port = Number(await desktopIpc.invoke('get-browser-port'));
  if (!needsBrowser) return { browser_port, cdp_browsers: [] };

  const runtime = await desktopIpc.invoke('describe-embedded-browsers');
  // A view without an address can't be offered, as its address becomes the targetUrl.
  const targets = runtime.targets.filter(({ url }) => url);
  if (!runtime.targetAvailable || targets.length === 0) {
    console.warn('The embedded browser has no free automation view');
    return { browser_port, cdp_browsers: [] };
  }
  // Zero or a port that isn't a number falls back to the general browser port.
  const port = Number(runtime.port) || browser_port;
  return {
    browser_port: port,
    cdp_browsers: targets.map(({ url, webContentsId }) => ({
      id: `desktop-webview-${webContentsId ?? 'owned'}`,
      port,
      endpoint: `http://127.0.0.1:${port}`,
      isExternal: false,
      managedBy: 'desktop',
      targetUrl: url,
    })),
  };
}

/**
 * The word boundaries matter: "Open the website" matches, but "Reopen the browserless case"
 * doesn't. An http or https address anywhere in the question is enough.
 */
const ASKS_FOR_BROWSER =
  /https?:\/\/|\b(browser agent|use (the )?browser|open (the )?(browser|url|page|website|site)|visit (the )?(url|page|website|site))\b/i;

/** Workforces bring a browser agent; a single agent gets a browser if the question asks for one. */
export function needsBrowser(workers: OwnWorker[], mode: SessionMode, question: string): boolean {
  // The workers count in both modes, the wording of the question only for a single agent.
  return (
    workers.some(
      ({ type, agent_id, tools }) =>
        type === 'browser_agent' ||
        agent_id === 'browser_agent' ||
        tools?.includes('Browser Toolkit'),
    ) ||
    (mode === 'single-agent' && ASKS_FOR_BROWSER.test(question))
  );
}
