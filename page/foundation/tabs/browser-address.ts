import { buildSettings } from '../build-settings.ts';
import { translate } from '../texts/translation.ts';

type BrowserAddress = { ok: true; url: string } | { ok: false; error: string };

const HAS_WEB_SCHEME = /^https?:\/\//i;

/** Hosts that rarely speak HTTPS: this computer and the network it is in. */
const LOCAL_HOST_PATTERN =
  /^(localhost|\[::1\]|0\.0\.0\.0|(127|10)(\.\d{1,3}){3}|192\.168(\.\d{1,3}){2}|172\.(1[6-9]|2\d|3[01])(\.\d{1,3}){2})(:\d+)?(\/|$)/i;

/** Turns what the user typed into an address: it may be one, a host name, or words to search for. */
export function normalizeBrowserUrl(text: string): BrowserAddress {
  const typed = text.trim();
  if (!typed) return { ok: false, error: translate('layout.browser-url-required') };
  if (hasOtherScheme(typed)) return schemeError();

  const address = withScheme(typed);
  if (!URL.canParse(address)) return { ok: false, error: translate('layout.browser-url-invalid') };
  const url = new URL(address);
  if (!/^https?:$/.test(url.protocol)) return schemeError();
  return { ok: true, url: url.href };
}

/** Equal for all addresses of the same page; null when the text is no address. */
export function canonicalBrowserUrl(text: string): string | null {
  const address = normalizeBrowserUrl(text);
  if (!address.ok) return null;
  const url = new URL(address.url);
  if (url.pathname !== '/') url.pathname = url.pathname.replace(/\/$/, '');
  return url.href;
}

/** For texts that others wrote: the address if it is one of the web, else null. */
export function toSafeHttpUrl(text: string): string | null {
  const address = text.trim();
  return HAS_WEB_SCHEME.test(address) && URL.canParse(address) ? new URL(address).href : null;
}

function schemeError(): BrowserAddress {
  return { ok: false, error: translate('layout.browser-url-scheme-unsupported') };
}

function hasOtherScheme(typed: string): boolean {
  if (HAS_WEB_SCHEME.test(typed)) return false;
  // Further on, a colon is part of the path.
  const colon = typed.search(/[:/?#]/);
  if (colon < 1 || typed[colon] !== ':') return false;
  const rest = typed.slice(colon + 1);
  // A port is no scheme, and neither is the colon of "note: buy milk".
  return rest.startsWith('//') || (/^\p{L}/u.test(rest) && !/\s/.test(typed));
}

function withScheme(typed: string): string {
  if (HAS_WEB_SCHEME.test(typed)) return typed;
  if (!looksLikeHostname(typed)) return buildSettings.webSearchUrl + encodeURIComponent(typed);
  return (LOCAL_HOST_PATTERN.test(typed) ? 'http://' : 'https://') + typed;
}

function looksLikeHostname(typed: string): boolean {
  if (/\s/.test(typed)) return false;
  const [host = ''] = typed.split(/[/?#]/);
  return (
    host.includes('.') || /^(localhost(:\d+)?|\[[\da-f:]+\](:\d+)?|[a-z\d-]+:\d+)$/i.test(host)
  );
}
