import { isLoopbackHost } from '#api/loopback.ts';
import { isApplicationHost } from '../page-address.ts';
import { afterPage } from './page-turn.ts';

export interface ClickedLink {
  /** The link's `href` as written in the document. */
  reference: string;
  /** The resolved address. */
  address: string;
  pageAddress: string;
  /** Because of its target, the middle button or a modifier key. */
  wantsOtherWindow: boolean;
  isDownload: boolean;
  inFrame: boolean;
}

/**
 * Decides what a click does: leave it to the page, scroll a frame to a section, open the address
 * outside, or nothing.
 */
export function judgeLink(link: ClickedLink): 'pass' | 'scroll' | 'open' | 'refuse' {
  if (!URL.canParse(link.address)) return 'refuse';
  const { protocol, hostname, origin } = new URL(link.address);
  if (protocol === 'javascript:') return 'pass';
  if (link.reference.startsWith('#')) {
    if (link.wantsOtherWindow) return 'refuse';
    return link.inFrame ? 'scroll' : 'pass';
  }
  if (link.isDownload && (protocol === 'blob:' || protocol === 'data:')) return 'pass';
  if (protocol !== 'http:' && protocol !== 'https:') return 'refuse';

  if (!link.inFrame) {
    if (origin === new URL(link.pageAddress).origin) {
      return link.wantsOtherWindow ? 'refuse' : 'pass';
    }
    if (isLoopbackHost(hostname)) return 'refuse';
  }
  return isApplicationHost(hostname) ? 'refuse' : 'open';
}

export function watchLinks(inFrame: boolean, openLink: (address: string) => void): void {
  function onClick(event: MouseEvent) {
    const link = linkOf(event);
    if (!link) return;
    const target = link.element.getAttribute('target') ?? document.querySelector('base')?.target;
    const judgement = judgeLink({
      ...link,
      pageAddress: location.href,
      wantsOtherWindow:
        !/^(|_self|_top|_parent)$/i.test(target ?? '') ||
        event.button === 1 ||
        [event.ctrlKey, event.metaKey, event.shiftKey, event.altKey].includes(true),
      isDownload: link.element.hasAttribute('download'),
      inFrame,
    });
    if (judgement === 'pass') return;
    event.preventDefault();
    if (judgement === 'open') openLink(link.address);
    // In a frame without an address of its own, Chromium would load the page instead of scrolling.
    if (judgement === 'scroll') location.hash = link.reference;
  }
  const isLinkClick = (event: MouseEvent) => event.button !== 2 && linkOf(event) !== undefined;
  afterPage('click', isLinkClick, onClick);
  // The middle button.
  afterPage('auxclick', isLinkClick, onClick);
}

function linkOf(event: Event) {
  for (const element of event.composedPath()) {
    if (!(element instanceof Element && element.matches('a, area'))) continue;
    // SVG files may still use the older attribute.
    const written = element.getAttribute('href') ?? element.getAttribute('xlink:href');
    if (written === null) continue;
    const reference = written.trim();
    const isAddress = URL.canParse(reference, element.baseURI);
    const address = isAddress ? new URL(reference, element.baseURI).href : '';
    return { element, reference, address };
  }
}
