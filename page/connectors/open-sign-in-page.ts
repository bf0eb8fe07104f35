import { getHost } from '#page/foundation/host.tsx';

const POPUP_FEATURES =
  'popup=yes,width=720,height=760,menubar=no,toolbar=no,location=yes,status=no,noopener';

/**
 * Opens the page on which the user signs in to a service: in the system's browser, or in a window of its own
 * where this page is in a browser itself. The opened page can't access this one.
 */
export async function openSignInPage(address: string): Promise<void> {
  const { desktopApi } = getHost();
  if (!desktopApi) {
    window.open(address, '_blank', POPUP_FEATURES);
    return;
  }
  const answer = await desktopApi.openExternal(address);
  if (!answer.success) throw new Error(answer.error);
}
