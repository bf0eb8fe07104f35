import { isLoopbackHost } from '#api/loopback.ts';

/**
 * The browser keeps the page's storage by origin, so the origin must never change, whatever ports
 * are free. Nothing listens there: the window answers its requests from disk.
 */
export const PAGE_ORIGIN = 'https://quelix.app.internal';

export function isPageAddress(address: string): boolean {
  return address === PAGE_ORIGIN || address.startsWith(`${PAGE_ORIGIN}/`);
}

/** Whether only the application's own window understands addresses of this host. */
export function isApplicationHost(hostname: string): boolean {
  return hostname.endsWith('.app.internal');
}

/** Whether an address that the window refused to load belongs in the system's browser. */
export function opensOutside(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (protocol !== 'https:' && protocol !== 'http:') return false;
  return !isLoopbackHost(hostname) && !isApplicationHost(hostname);
}
