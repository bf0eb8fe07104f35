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

/** An address that the page opened in the system's browser. */
interface OutsideAddress {
  path: string;
  state: string | null;
  openedAt: number;
  answeredBy: Set<Link['kind']>;
}

interface Link {
  kind: 'oauth-authorized' | 'share-token' | 'auth-code' | 'auth-token';
  /** Names the sign-in that it answers. Some services leave it out. */
  state: string | null;
  /** The provider whose sign-in page must have been opened before. */
  provider?: string;
  deliver(notify: Notify): void;
}

/** Handles `quelix://` links. They are never logged in full, because their parameters are secrets. */
export function createDeepLinks(options: DeepLinksOptions) {
  const { notify, isPageReady, bringForward, log, takeSubscriptionCallback } = options;
  /** The latest link of each kind, kept until the page is listening. */
  const kept = new Map<Link['kind'], Link>();
  let outsideAddresses: OutsideAddress[] = [];

  /**
   * Any web page can open such a link, and could use it to connect a stranger's account. So a
   * sign-in link is only accepted as the answer to an address that the page opened, once per
   * address. A link that may be no answer to it doesn't count, or it would keep out the real one.
   */
  function isAwaited({ kind, provider, state }: Link): boolean {
    if (kind === 'share-token') return true;
    outsideAddresses = outsideAddresses.filter(
      ({ openedAt }) => Date.now() - openedAt <= SIGN_IN_PERIOD_MS,
    );
    const awaiting = outsideAddresses.filter(
      (address) =>
        !address.answeredBy.has(kind) &&
        (!provider || address.path === signInPath(provider)) &&
        (!address.state || !state || address.state === state),
    );
    for (const address of awaiting) {
      if (!address.state || address.state === state) address.answeredBy.add(kind);
    }
    return awaiting.length > 0;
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
      const { pathname, searchParams } = new URL(address);
      outsideAddresses.push({
        path: pathname.toLowerCase(),
        state: searchParams.get('state'),
        openedAt: Date.now(),
        answeredBy: new Set(),
      });
    },
  };
}

function readLink(url: URL): Link | null {
  const parameters = url.searchParams;
  const code = parameters.get('code');
  const state = parameters.get('state');
  if (isOAuth(url)) {
    const provider = parameters.get('provider');
    if (!provider || !code) return null;
    return {
      kind: 'oauth-authorized',
      state,
      provider,
      deliver: (notify) => notify('oauth-authorized', { provider, code }),
    };
  }
  const shareToken = parameters.get('share_token');
  if (shareToken) {
    return { kind: 'share-token', state, deliver: (notify) => notify('share-token', shareToken) };
  }
  if (code) {
    return { kind: 'auth-code', state, deliver: (notify) => notify('auth-code', { code, state }) };
  }
  const token = parameters.get('token');
  if (!token) return null;
  return { kind: 'auth-token', state, deliver: (notify) => notify('auth-token', { token }) };
}

/** In "quelix://oauth?…", "oauth" is the host, not the path. */
function isOAuth({ host, pathname }: URL): boolean {
  return pathname === '/oauth' || (host === 'oauth' && (pathname === '' || pathname === '/'));
}

function signInPath(provider: string): string {
  return `/api/v1/oauth/${encodeURIComponent(provider)}/login`.toLowerCase();
}
