const KEY = 'quelix-code-reload';
const PAUSE_MS = 10_000;

/**
 * After an update an open page asks for code that is no longer there, and would go blank. Reloads it, so
 * that it continues on the new version; drafts and tasks outlast that.
 */
export function reloadForMissingCode(): void {
  window.addEventListener('vite:preloadError', () => {
    // It's missing in the new version too.
    if (Date.now() - lastReload() < PAUSE_MS) return;
    // A server that is away would only show the browser's own error page.
    fetch(location.href, { method: 'HEAD', cache: 'no-store' })
      .then(() => {
        sessionStorage.setItem(KEY, String(Date.now()));
        location.reload();
      })
      .catch(console.error);
  });
}

function lastReload(): number {
  try {
    return Number(sessionStorage.getItem(KEY));
  } catch {
    // A browser that keeps nothing for this page would reload it for ever.
    return Number.POSITIVE_INFINITY;
  }
}
