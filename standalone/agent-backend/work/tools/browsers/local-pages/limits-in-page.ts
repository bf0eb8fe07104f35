/** The name of a world in which pages can neither change nor call anything. */
export const OWN_WORLD = 'quelix';
/** A variable there that is set once the user uses the page. */
export const IN_USE = 'isInUse';

type Script = { source: string; worldName?: string };

/**
 * Returns the script that takes from pages of this computer what the browser tells nobody about. `own` are the
 * addresses of this computer in its networks.
 */
export function withoutUntold(own: string[]): Script {
  return { source: `if (${isFromThisComputer}(${JSON.stringify(own)})) (${dropUntold})()` };
}

/** Returns the script that gives pages of this computer a content security policy, and another one at their end. */
export function withPolicies(policy: string, policyAtEnd: string, own: string[]): Script {
  const given = [policy, policyAtEnd, IN_USE].map((one) => JSON.stringify(one));
  const source = `if (${isFromThisComputer}(${JSON.stringify(own)})) (${limitPage})(${given})`;
  return { source, worldName: OWN_WORLD };
}

function isFromThisComputer(own: string[]): boolean {
  // Pages without an address of their own belong to the one that opened them, or that is around them.
  const site = [location.origin, origin, ...location.ancestorOrigins].find((one) =>
    /^https?:/.test(one),
  );
  const hostname = site ? new URL(site).hostname : 'localhost';
  return /(^|\.)localhost$|^127\.|^0\.0\.0\.0$/.test(hostname) || own.includes(hostname);
}

function dropUntold(): void {
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection', 'WebTransport', 'fetchLater'])
    Reflect.deleteProperty(globalThis, name);
  // Service workers load things, too, and the page could ask them for that. The user's own tabs keep theirs.
  Reflect.deleteProperty(Navigator.prototype, 'serviceWorker');
}

function limitPage(policy: string, policyAtEnd: string, inUse: string): void {
  function limit(content: string): boolean {
    const root = document.documentElement;
    if (!root) return false;
    const head = document.createElement('head');
    const meta = document.createElement('meta');
    meta.httpEquiv = 'Content-Security-Policy';
    meta.content = content;
    head.append(meta);
    root.append(head);
    // The policy stays in force without the elements that have set it.
    head.remove();
    return true;
  }
  function limitEnd(): void {
    if (Reflect.has(globalThis, inUse) || limit(policyAtEnd)) return;
    // The page has removed everything.
    document.append(document.createElement('html'));
    limit(policyAtEnd);
  }
  // Nobody is told what a page loads while the next one is coming, nor of its last words.
  for (const end of ['beforeunload', 'pagehide'])
    addEventListener(end, limitEnd, { capture: true });
  // The first of these isn't told to pages without a body.
  navigation.addEventListener('navigate', ({ destination }) => {
    if (!destination.sameDocument) limitEnd();
  });
  if (limit(policy)) return;
  const observer = new MutationObserver(() => {
    if (limit(policy)) observer.disconnect();
  });
  observer.observe(document, { childList: true });
}
