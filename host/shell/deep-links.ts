import type { Notify } from '#bridge/contract.ts';

const SIGN_IN_PERIOD_MS = 10 * 60_000;

interface DeepLinksOptions {
  notify: Notify;
  isPageReady(): boolean;
  bringForward(): void;
  log(text: string): void;
  /**
   * Handles the callback of a subscription sign-in. Returns false when its `state` belongs to none.
   */
  takeSubscriptionCallback?(parameters: URLSearchParams): boolean;
}

interface Link {
  kind: 'oauth-authorized' | 'share-token' | 'auth-code' | 'auth-token';
  /** The provider whose sign-in page must have been opened before. */
  provider?: string;
  deliver(notify: Notify): void;
}

/** Handles `quelix://` links. They are never logged in full, because their parameters are secrets. */
export function createDeepLinks(options: DeepLinksOptions) {
  const { notify, isPageReady, bringForward, log, takeSubscriptionCallback } = options;
  /** The latest link of each kind, kept until the page is listening. */
  const kept = new Map<Link['kind'], Link>();
  let openedAddresses: { path: string; at: number }[] = [];

  /**
   * Any web page can open such a link, and could use it to connect a stranger's account. So a
   * sign-in link is only accepted as the answer to an address that the page opened, once per
   * address.
   */
  function isAwaited({ kind, provider }: Link): boolean {
    if (kind === 'share-token') return true;
    const recent = openedAddresses.filter(({ at }) => Date.now() - at <= SIGN_IN_PERIOD_MS);
    openedAddresses = recent.filter(({ path }) => provider && path !== signInPath(provider));
    return openedAddresses.length < recent.length;
  }

  return {
    open(address: string): void {
      bringForward();
      if (!URL.canParse(address)) return;
      const url = new URL(address);
      if (isOAuth(url) && takeSubscriptionCallback?.(url.searchParams)) return;

      const link = readLink(url);
      if (!link) return;
      if (!isAwaited(link)) log(`[PROTOCOL] Dropped an unexpected "${link.kind}" link`);
      else if (isPageReady()) link.deliver(notify);
      else kept.set(link.kind, link);
    },

    pageReady(): void {
      for (const link of kept.values()) link.deliver(notify);
      kept.clear();
    },

    /** Call when the page opens an http or https address in the system's browser. */
    outsideAddressOpened(address: string): void {
      openedAddresses.push({ path: new URL(address).pathname.toLowerCase(), at: Date.now() });
    },
  };
}

function readLink(url: URL): Link | null {
  const parameters = url.searchParams;
  const code = parameters.get('code');
  if (isOAuth(url)) {
    const provider = parameters.get('provider');
    if (!provider || !code) return null;
    return {
      kind: 'oauth-authorized',
      provider,
      deliver: (notify) => notify('oauth-authorized', { provider, code }),
    };
  }
  const shareToken = parameters.get('share_token');
  if (shareToken) {
    return { kind: 'share-token', deliver: (notify) => notify('share-token', shareToken) };
  }
  if (code) {
    const state = parameters.get('state');
    return { kind: 'auth-code', deliver: (notify) => notify('auth-code', { code, state }) };
  }
  const token = parameters.get('token');
  if (token) return { kind: 'auth-token', deliver: (notify) => notify('auth-token', { token }) };
  return null;
}

/** In "quelix://oauth?…", "oauth" is the host, not the path. */
function isOAuth({ host, pathname }: URL): boolean {
  return pathname === '/oauth' || (host === 'oauth' && (pathname === '' || pathname === '/'));
}

function signInPath(provider: string): string {
  return `/api/v1/oauth/${encodeURIComponent(provider)}/login`.toLowerCase();
}
