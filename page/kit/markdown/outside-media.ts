/** What the user has let load, by address. Asking for it once more tells nobody anything new. */
const allowed = new Set<string>();

/**
 * Puts descriptions in place of pictures, sound and films from elsewhere: agents can be led astray to write
 * what they know into an address, which would be told as soon as the page asks for it.
 *
 * @returns The addresses.
 */
export function holdBackOutsideMedia(elements: DocumentFragment): string[] {
  const media = [...elements.querySelectorAll<HTMLImageElement | HTMLMediaElement>('[src]')];
  return media.flatMap((medium) => {
    const address = outsideAddress(medium.getAttribute('src') ?? '');
    if (!address || allowed.has(address)) return [];
    const description = describeMedium(medium);
    description.title = address;
    medium.replaceWith(description);
    return [address];
  });
}

export function allowOutsideMedia(addresses: readonly string[]): void {
  for (const address of addresses) allowed.add(address);
}

export function describeMedium(medium: Element): HTMLElement {
  const description = document.createElement('span');
  description.className = 'markdown-missing-image';
  const kind = medium instanceof HTMLMediaElement ? medium.localName : 'image';
  description.textContent = `[${medium.getAttribute('alt') || kind}]`;
  return description;
}

/** Null for what is in the text itself, on this computer or the page's own. */
function outsideAddress(source: string): string | null {
  // As the browser reads it, which skips line breaks and takes backslashes for slashes.
  if (!URL.canParse(source, document.baseURI)) return null;
  const { protocol, origin, href } = new URL(source, document.baseURI);
  return /^https?:$/.test(protocol) && origin !== location.origin ? href : null;
}
