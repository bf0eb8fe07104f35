/** Runs in the page, before its own scripts. */
export function limitPage(policy: string, policyAtEnd: string, own: string[]): void {
  // Pages without an address of their own belong to the one that opened them, or that is around them.
  const site = [location.origin, origin, ...location.ancestorOrigins].find((one) =>
    /^https?:/.test(one),
  );
  const hostname = site ? new URL(site).hostname : 'localhost';
  if (!/(^|\.)localhost$|^127\.|^0\.0\.0\.0$/.test(hostname) && !own.includes(hostname)) return;
  // The browser tells nobody about these connections.
  const untold = ['RTCPeerConnection', 'webkitRTCPeerConnection', 'WebTransport', 'fetchLater'];
  for (const name of untold) {
    Reflect.deleteProperty(globalThis, name);
  }
  // Nor about what service workers load, which the page could ask them for. The user's own tabs keep theirs.
  Reflect.deleteProperty(Navigator.prototype, 'serviceWorker');
  function limit(content: string): boolean {
    const root = document.documentElement;
    if (!root) return false;
    const head = document.createElement('head');
    const meta = document.createElement('meta');
    meta.httpEquiv = 'Content-Security-Policy';
    meta.content = content;
    head.append(meta);
    root.append(head);
    // It holds on without them.
    head.remove();
    return true;
  }
  // Nor about the last words of a page that is left or closed.
  addEventListener('pagehide', () => limit(policyAtEnd), { capture: true });
  if (limit(policy)) return;
  const observer = new MutationObserver(() => {
    if (limit(policy)) observer.disconnect();
  });
  observer.observe(document, { childList: true });
}
