/*
 * Runs `judgeLink` over a table in which each row names a case, describes a click and gives the
 * judgement expected for it.
 */
import { expect, test } from 'vitest';
import { type ClickedLink, judgeLink } from './links.ts';

const PAGE = 'https://quelix.app.internal/#/home';

/**
 * Starts as a plain click on the page itself whose reference equals its resolved address, so a row
 * must pass its own `reference` to reach the rules for `#`.
 */
function link(address: string, more: Partial<ClickedLink> = {}): ClickedLink {
  return {
    reference: address,
    address,
    pageAddress: PAGE,
    wantsOtherWindow: false,
    isDownload: false,
    inFrame: false,
    ...more,
  };
}

// The localhost address is refused on the page but opens from a frame, since loopback hosts are
// checked only outside frames.
test.each<[string, ClickedLink, ReturnType<typeof judgeLink>]>([
  ['a web page', link('https://example.com/'), 'open'],
  ['a service on this machine', link('http://localhost:3000/'), 'refuse'],
  ['an e-mail address', link('mailto:someone@example.com'), 'refuse'],
  ['a file', link('file:///etc/passwd'), 'refuse'],
  ['nothing sensible', link(''), 'refuse'],
  ['a place of the page', link(PAGE, { reference: '#/home' }), 'pass'],
  ['a section in a frame', link(PAGE, { reference: '#there', inFrame: true }), 'scroll'],
  ['the page in another window', link(PAGE, { wantsOtherWindow: true }), 'refuse'],
  ['a file that the page made', link(`blob:${PAGE}`, { isDownload: true }), 'pass'],
  ['the same, to be shown', link(`blob:${PAGE}`), 'refuse'],
  ['a web page in a frame', link('http://localhost:3000/', { inFrame: true }), 'open'],
  ['a neighbour of a shown file', link(PAGE, { inFrame: true }), 'refuse'],
])('%s', (_case, clicked, judgement) => {
  expect(judgeLink(clicked)).toBe(judgement);
});
