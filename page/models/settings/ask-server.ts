import { isWebMode } from '#page/foundation/host.tsx';
import { translate } from '#page/foundation/texts/translation.ts';

/** Browsers hide most servers' answers from web pages, which looks the same as no answer. */
export class KeptFromWebPages extends Error {}

/** Asks a provider or local server itself. In the application the host does it for the page. */
export async function askServer(address: string, headers?: HeadersInit): Promise<Response> {
  // A browser would look for it on the page's own server.
  if (!/^https?:\/\//i.test(address)) throw new Error('');
  try {
    return await fetch(address, { headers });
  } catch (error) {
    if (!isWebMode()) throw new Error('', { cause: error });
    const host = URL.canParse(address) ? new URL(address).host : address;
    throw new KeptFromWebPages(translate('setting.kept-from-web-pages', { host }));
  }
}
