// @vitest-environment jsdom
import { describe, expect, test } from 'vitest';
import { collectExternalOrigins } from './outside-origins.ts';
import { prepareReport } from './prepare-report.ts';
import { buildPreviewCsp } from './preview-policy.ts';
import { embedAssets } from './report-assets.ts';

describe('the user is asked about', () => {
  // Each row has a name, a report and the full sorted list, so an origin too many fails as well as
  // a missing one.
  test.each([
    ['a script', '<script src="https://a.test/x.js"></script>', ['https://a.test']],
    ['an address without a scheme', '<img src=" //a.test:81/x.png">', ['https://a.test:81']],
    ['all sizes of a picture', '<img srcset="x.png, https://a.test/x.png 2x">', ['https://a.test']],
    ['what a script loads', "<script>import('https://a.test/x')</script>", ['https://a.test']],
    [
      'an import map',
      String.raw`<script type="IMPORTMAP">{"imports": {"x": "https:\/\/a.test/x"}}</script>`,
      ['https://a.test'],
    ],
    ['what a style loads', '<p style="background: url(//a.test/x)">', ['https://a.test']],
    [
      'fonts with their files',
      '<link rel="stylesheet" href="https://fonts.googleapis.com/css">',
      ['https://fonts.googleapis.com', 'https://fonts.gstatic.com'],
    ],
  ])('%s', (_, html, origins) => {
    expect(collectExternalOrigins(html)).toEqual(origins);
  });

  test('nothing that is the report’s own, or that never loads', () => {
    // The link isn't a loading element, `a.png` isn't an absolute address, and the other two have
    // schemes other than https.
    const own = '<img src="a.png"><script src="data:,x"></script><a href="https://a.test">x</a>';
    expect(collectExternalOrigins(`${own}<img src="http://plain.test/x.png">`)).toEqual([]);
  });
});

test('no origin can smuggle in another rule', () => {
  // With no origins the list of sources is empty, and `'none'` takes its place.
  expect(buildPreviewCsp()).toContain("connect-src 'none'");
  // The first address doesn't parse, because a host can't contain spaces, and is dropped whole.
  // The second isn't https, and the third is cut down to its origin.
  const policy = buildPreviewCsp([
    'https://a.test; script-src *',
    'http://b.test',
    'https://c.test/x',
  ]);
  expect(policy).toContain('connect-src https://c.test;');
  expect(policy).not.toMatch(/script-src \*|b\.test/);
});

/**
 * Without `desktopApi` no local file is read. The result is parsed again, so that the tests can
 * query it as a browser would see it.
 */
async function prepared(content: string): Promise<Document> {
  const file = { name: 'a.html', path: '/notes/a.html', content };
  const html = await prepareReport(file, { hasConsent: false });
  return new DOMParser().parseFromString(html, 'text/html');
}

test('a report loses its own policy and redirects, and keeps its doctype', async () => {
  const report = await prepared(`<!DOCTYPE html>
    <meta http-equiv="refresh" content="0;url=https://a.test">
    <meta http-equiv="Content-Security-Policy" content="script-src 'none'"><p>x</p>`);
  expect(report.querySelector('meta')).toBeNull();
  // Without a doctype the parser would choose quirks mode, and this would be `BackCompat`.
  expect(report.compatMode).toBe('CSS1Compat');
});

test('doubled braces are repaired where they break something', async () => {
  // `broken` doesn't compile even after the repair, so it stays as written. `template` compiles as
  // it is, and its braces are meant. Only `repaired` fails before the repair and compiles after
  // it.
  const report = await prepared(`<style>p {{ color: red }}</style>
    <script id="broken">function f() {{ return 1 }} if (f()) {{ f( }}</script>
    <script id="template">const text = '{{name}}'</script>
    <script id="repaired">const f = () => {{ return {{ a: 1 }} }}; for (const x of []) {{ f(x) }}</script>`);
  const textOf = (selector: string) => report.querySelector(selector)?.textContent;
  // The first style is the one with the system fonts, put in front because there is no consent.
  expect(report.querySelectorAll('style')[1]?.textContent).toBe('p { color: red }');
  expect(textOf('#broken')).toContain('{{');
  expect(textOf('#template')).toBe("const text = '{{name}}'");
  expect(textOf('#repaired')).toContain('return { a: 1 }');
});

test('inline scripts wait for libraries that load without blocking', async () => {
  // `before` precedes the async library, so it needn't wait. `data` comes after it, but its type
  // isn't one that runs.
  const report = await prepared(`<script id="before">1</script>
    <script src="https://a.test/x.js" async></script>
    <script id="after">const tag = '</scr' + 'ipt>'</script>
    <script id="data" type="application/ld+json">{}</script>`);
  expect(report.querySelector('#before')?.textContent).toBe('1');
  // The script's own text has no `load`; the word comes from the function wrapped around it.
  expect(report.querySelector('#after')?.textContent).toContain('load');
  expect(report.querySelector('#data')?.textContent).toBe('{}');
});

test("a style's own files are put into it, however they are written", async () => {
  const style = `@import 'b.css'; a { background: url(a.png), url( "b (1).png" ), URL('a.png'), url(https://a.test/x) }`;
  const report = new DOMParser().parseFromString(`<style>${style}</style>`, 'text/html');
  // The answer repeats the reference, so the expected text shows what was asked for: names without
  // their quotes.
  await embedAssets(report, async (reference) => `data:,${reference}`);
  expect(report.querySelector('style')?.textContent).toBe(
    '@import url("data:,b.css"); a { background: url("data:,a.png"), url("data:,b (1).png"), url("data:,a.png"), url(https://a.test/x) }',
  );
});

// Each piece opens something that it never closes. Patterns that searched the rest of the text
// again from every opening would take time that grows with the square of the length.
test.each(['url(', 'url(" ', 'url( \t', '<!doctype', '{{', '<a style="url('])(
  'a long report of %j is prepared at once',
  async (piece) => {
    // `repeat` drops the fraction: `url(` comes 75,000 times, `<!doctype` 33,333 times.
    const report = `<!doctype html><style>${piece.repeat(300_000 / piece.length)}`;
    const file = { name: 'a.html', path: 'http://a.test/?path=a.html', content: report };
    // Its result doesn't matter here; its time counts towards the limit of ten seconds.
    collectExternalOrigins(report);
    expect(await prepareReport(file, { hasConsent: false })).toContain(piece);
  },
  10_000,
);
