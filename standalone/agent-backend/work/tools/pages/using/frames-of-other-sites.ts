import type { ElementHandle, Frame } from 'puppeteer-core';

/** Whether the page could let the mouse or the keyboard reach another site. */
export function hasFramesOfOthers(element: ElementHandle): boolean {
  const place = originOf(element.frame);
  return element.frame
    .page()
    .frames()
    .some((frame) => originOf(frame) !== place);
}

/**
 * Frames that a page has written itself belong to it. One that is still loading has no address yet, and counts as
 * another site: it may be one by the time of the click.
 */
function originOf(frame: Frame): string {
  const around = frame.parentFrame();
  const address = frame.url();
  return around && /^about:/.test(address) ? originOf(around) : address.split('/', 3).join('/');
}
