import { getHost } from '#page/foundation/host.tsx';
import { toSafeHttpUrl } from '#page/foundation/tabs/browser-address.ts';

/**
 * Opens an address in the user's own browser. Does nothing for what isn't one of the web: the text
 * comes from agents and the pages that they read.
 */
export function openOutside(text: string): void {
  const address = toSafeHttpUrl(text);
  if (!address) return;
  const { desktopApi } = getHost();
  if (desktopApi) void desktopApi.openExternal(address);
  else window.open(address, '_blank', 'noopener,noreferrer');
}
