/**
 * Chromium shows the address of a link under the mouse, or with the focus, in the corner of the
 * window. The page's own addresses mean nothing to the user, so its links have one only while they
 * are being pressed.
 */
export function hideOwnAddresses(): void {
  let pressed: HTMLAnchorElement | null = null;
  const addresses = new WeakMap<Element, string>();

  function hide(link: HTMLAnchorElement | null): void {
    const address = link?.getAttribute('href');
    if (!link || !address || link === pressed) return;
    if (link.origin !== location.origin || link.protocol !== 'https:' || link.download) return;
    addresses.set(link, address);
    // What an element without an address isn't by itself.
    link.role ??= 'link';
    if (!link.hasAttribute('tabindex')) link.tabIndex = 0;
    link.style.cursor ||= 'pointer';
    link.removeAttribute('href');
  }
  function press(link: HTMLAnchorElement | null): void {
    const address = link && addresses.get(link);
    if (!address) return;
    pressed = link;
    link.setAttribute('href', address);
  }
  function release(): void {
    const link = pressed;
    pressed = null;
    hide(link);
  }

  const on = (type: string, act: (link: HTMLAnchorElement | null) => void) =>
    window.addEventListener(type, ({ target }) => act(linkAround(target)), { capture: true });
  for (const type of ['mouseover', 'focusin']) on(type, hide);
  for (const type of ['mousedown', 'keydown']) on(type, press);
  // The click follows at once.
  for (const type of ['mouseup', 'keyup']) on(type, () => setTimeout(release));
}

function linkAround(target: EventTarget | null): HTMLAnchorElement | null {
  return target instanceof Element ? target.closest<HTMLAnchorElement>('a') : null;
}
