/*
 * Drives the Markdown component in a real browser and checks hostile markup, code, copying, links,
 * images, external content and texts that grow. All tests share one page that is opened once;
 * `clear` empties it before each of them. A typical test draws with `show`, waits for what comes
 * later, and then looks at the elements, the page's address and the calls recorded in `told`.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { type Screen, startScreen } from '#page/testing/screen.ts';
import type { MarkDownProps } from './markdown.tsx';
import type { MarkdownScreen } from './markdown-in-browser.tsx';

/**
 * Exists only in the page, so it can be used just within functions that puppeteer runs there, not
 * in the test's own process.
 */
declare const markdown: MarkdownScreen;

let screen: Screen;
let page: Page;
let address: string;

beforeAll(async () => {
  screen = await startScreen('kit/markdown/markdown-in-browser.tsx');
  page = await screen.open();
  // Remembered so that tests can tell whether a click or a text has led away from the page.
  address = page.url();
});
afterAll(() => screen.close());
beforeEach(() => page.evaluate(() => markdown.clear()));

/**
 * The arguments are serialized on their way into the page, so `properties` can't carry callbacks;
 * the page adds its own. The typewriter is off unless a test turns it on, and `content` stands
 * last so that it wins.
 */
function show(content: string, properties: Partial<MarkDownProps> = {}, withHost = true) {
  return page.evaluate(
    (all, host) => markdown.show(all, host),
    { enableTypewriter: false, ...properties, content },
    withHost,
  );
}
/**
 * Gives a copy of the list as it is now, so later calls are seen only by asking again.
 */
const told = () => page.evaluate(() => markdown.told);
const textOf = (selector: string) => page.$eval(selector, (element) => element.textContent);
/** Everything is drawn, and the images have come or failed. */
async function settled() {
  // An image without a `src` counts as complete too, so local images that wait to be seen don't
  // hold this up.
  await page.waitForFunction(
    () => markdown.told.includes('complete') && [...document.images].every((one) => one.complete),
  );
  // Listeners for images and opened elements are called by the next frame.
  await page.evaluate(
    () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))),
  );
}

describe('hostile text', () => {
  // The mark that a script leaves if it runs. The frame and the data address write it through
  // `parent` and `opener`, because they would run in a window of their own.
  const RUN = 'window.harm=1';
  test.each<[string, string]>([
    ['a script', `<script>${RUN}</script>`],
    ['a script within Markdown', `- a\n\n  <script src="https://evil.test/x.js"></script>`],
    ['an event handler', `<img src=x onerror="${RUN}">`],
    ['an event handler in upper case', `<IMG SRC=x ONERROR=${RUN}>`],
    ['a handler that starts by itself', `<details open ontoggle="${RUN}">x</details>`],
    ['a handler with the focus', `<p tabindex=0 autofocus onfocus="${RUN}">x</p>`],
    ['a script address', `[x](javascript:${RUN})`],
    ['a hidden script address', `<a href="java&#x09;script:${RUN}">x</a>`],
    ['a script address behind a control character', `<a href="&#1;javascript:${RUN}">x</a>`],
    ['a script address in a reference', `[x][r]\n\n[r]: JavaScript:${RUN}`],
    ['a script address of an image', `![x](javascript:${RUN})`],
    ['a data address', `[x](data:text/html,<script>opener.harm=1</script>)`],
    ['a frame', `<iframe srcdoc="<script>parent.harm=1</script>"></iframe>`],
    ['an object', `<object data="javascript:${RUN}"></object><embed src="javascript:${RUN}">`],
    ['a style element', '<style>body{display:none}</style>'],
    ['a style attribute', '<div style="position:fixed;inset:0;background:red">x</div>'],
    ["the page's own classes", '<div class="fixed inset-0 z-50">x</div>'],
    ['a base address', '<base href="https://evil.test/">'],
    ['a refresh', '<meta http-equiv="refresh" content="0;url=https://evil.test/">'],
    ['a style sheet', '<link rel="stylesheet" href="https://evil.test/x.css">'],
    ['a form', '<form action="https://evil.test/"><input type=password name=p><button>Go</button>'],
    [
      'a form that hides its own properties',
      '<form class=x><input name=classList><input name=attributes>',
    ],
    [
      'a name that hides a property of the document',
      '<img name=body><img id=markdown name=cookie>',
    ],
    ['a button for another form', '<button form=f formaction="https://evil.test/">x</button>'],
    ['something above the page', '<div popover id=p>x</div><button popovertarget=p>x</button>'],
    ['an open dialog', '<dialog open>x</dialog>'],
    ['an image map', '<map name=m><area href="https://evil.test/" shape=default></map>'],
    ['a script in an SVG', `<svg><script>${RUN}</script></svg>`],
    ['an SVG that loads', `<svg onload="${RUN}"><rect/></svg>`],
    [
      'an SVG that animates an address',
      `<svg><a><animate attributeName=href values="javascript:${RUN}"/><text y=20>x</text></a></svg>`,
    ],
    [
      'an SVG that uses another',
      `<svg><use href="data:image/svg+xml,<svg id=x onload=${RUN}>#x"/></svg>`,
    ],
    [
      'foreign content in an SVG',
      `<svg><foreignObject><img src=x onerror="${RUN}"></foreignObject></svg>`,
    ],
    [
      'a mutation by MathML',
      `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=x onerror=${RUN}&gt;">`,
    ],
    [
      'a mutation by nested forms',
      `<form><math><mtext></form><form><mglyph><style></math><img src=x onerror=${RUN}>`,
    ],
    ['a mutation by noscript', `<noscript><p title="</noscript><img src=x onerror=${RUN}>">`],
    ['a mutation by a comment', `<svg></p><style><a title="</style><img src=x onerror=${RUN}>">`],
    ['a template', `<template><img src=x onerror=${RUN}></template>`],
    ['markup in a code language', `\`\`\`"><img/src=x/onerror=${RUN}>\nx\n\`\`\``],
    ['markup in a title', `[x](https://a.test '"><img src=x onerror=${RUN}>')`],
    ['markup in an alternative text', `![" onerror="${RUN}](x.png)`],
    ['markup in a path', `[x](</a" onclick="${RUN}.md>)`],
  ])('%s does nothing', async (_, text) => {
    // With a base path, as every other way of drawing does less; the second text comes after it.
    await show(`before\n\n${text}\n\nafter`, { contentBasePath: '/notes' });
    await settled();
    // Nothing leads away from the page either.
    for (const element of await page.$$('.markdown-body :is(a, button, summary, img)')) {
      // Dispatched rather than made with the mouse, so that hidden or covered elements get it too.
      // It has to bubble to reach the container's listener, and be cancelable so that the listener
      // can prevent the default.
      await element.evaluate((found) =>
        found.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })),
      );
    }
    expect(await page.evaluate(() => 'harm' in window)).toBe(false);
    // A link, form, base address or refresh that took effect would show here.
    expect(page.url()).toBe(address);
    // Dropping the whole text would satisfy the other checks, so the words around the markup have
    // to survive.
    expect(await textOf('.markdown-body')).toContain('before');
    // Collects the names of whatever isn't allowed instead of a mere yes or no, so that a failure
    // says what was left in the page.
    expect(
      await page.$eval('.markdown-body', (body) => {
        // `button`, `svg`, `rect` and `path` are among these because the copy button of a code
        // block is made of them.
        const allowed =
          ':is(p, a, img, details, div, button, svg, rect, path, span, pre, code, ul, li, h2)';
        const elements = [...body.querySelectorAll('*')];
        // Classes need the prefix 'markdown-' or 'language-', which keeps a text from using the
        // page's own styles. The address pattern skips leading characters that aren't part of a
        // word, so a control character in front doesn't hide the scheme.
        return elements.flatMap((element) => [
          ...(element.matches(allowed) ? [] : [element.localName]),
          ...element
            .getAttributeNames()
            .filter((name) => /^(?:on|style$|id$|name$|form|popover|srcdoc|target$)/.test(name)),
          ...[...element.classList].filter((name) => !/^(?:markdown|language)-/.test(name)),
          ...(/^\W*(?:javascript|data):/i.test(element.getAttribute('href') ?? '') ? ['href'] : []),
        ]);
      }),
    ).toEqual([]);
  });

  // Thousands of nested quotations can exhaust the stack of recursive code. However such a text is
  // drawn, its words must appear.
  test('even a text nested beyond reason is shown', async () => {
    await show(`first\n\n${'>'.repeat(20_000)} deep`);
    await settled();
    expect(await textOf('.markdown-body')).toContain('deep');
  });
});

const FENCE = '```';
/**
 * There is no newline after the last line, so the result equals what the copy button should
 * deliver.
 */
const numberedLines = (lines: number) =>
  Array.from({ length: lines }, (_, index) => `const line${index} = 1;`).join('\n');

test('code is coloured, copied plain and shown in full', async () => {
  // One line more than the 20 that a conversation shows at first.
  const code = numberedLines(21);
  await show(`${FENCE}TypeScript title=a.ts\n${code}\n${FENCE}`);
  // The colours come from a module that is loaded after the text has been drawn, so they have to
  // be waited for.
  await page.waitForSelector('code.language-typescript .hljs-keyword');
  const isClipped = () => page.$eval('pre', (pre) => pre.scrollHeight > pre.clientHeight);
  expect(await isClipped()).toBe(true);

  await page.click('.markdown-code-expand');
  expect(await isClipped()).toBe(false);
  expect(await textOf('.markdown-code-expand')).toBe('Show less');
  await page.click('.markdown-code-action');
  // The list must contain an equal entry, so neither highlighting markup nor an extra newline may
  // be in the copy.
  expect(await told()).toContain(`copied ${code}`);
  expect(await textOf('.markdown-code-action')).toBe('Copied');
  // A timer puts the first label back, so the text is polled rather than read once.
  await vi.waitFor(async () => expect(await textOf('.markdown-code-action')).toBe('Copy'));

  // The reader goes on reading while more comes in.
  await show(`${FENCE}TypeScript title=a.ts\n${code}\nlast();\n${FENCE}\n\nand more`);
  // A newly built block starts with `data-expanded` as false, so drawing the longer text has to
  // carry over what the reader chose.
  expect(await isClipped()).toBe(false);
  expect(await textOf('code')).toContain('last();');
});

// The side follows the header and not the word in the cell: an Arabic word under 'Name' stays on
// the left, and 'Tea' under an Arabic header goes to the right.
test.each([
  ['Name', 'شاي', 'left'],
  ['الاسم', 'Tea', 'right'],
] as const)(
  'under "%s", "%s" is on the %s, and numbers keep to their line',
  async (name, word, side) => {
    // Such a wide column squeezes the others, so a number that may wrap would do so here.
    const remark = 'a long remark '.repeat(30);
    await show(`| ${name} | € | … |\n| --- | ---: | --- |\n| ${word} | 1 021.50 € | ${remark} |`);
    const [first, number] = await page.$$eval('td', (cells) =>
      cells.map((cell) => {
        // The range measures the text itself, whereas the cell's box includes the free space
        // around it.
        const text = document.createRange();
        text.selectNodeContents(cell);
        const [place, own] = [text.getBoundingClientRect(), cell.getBoundingClientRect()];
        // The side with less free space is the one the text keeps to: 8 pixels on the left and 40
        // on the right mean left.
        const isLeft = place.left - own.left < own.right - place.right;
        return { side: isLeft ? 'left' : 'right', height: place.height };
      }),
    );
    expect(first?.side).toBe(side);
    // A number broken into two lines would be taller than the single word beside it.
    expect(number?.height).toBe(first?.height);
  },
);

test('a long paragraph can be copied with its line breaks', async () => {
  // 60 and 59 letters reach the minimum of 120 only with the line break counted, while the 119
  // letters of the other paragraph fall one short.
  const long = `${'a'.repeat(60)}\n${'b'.repeat(59)}`;
  await show(`${'x'.repeat(119)}\n\n${long}`);
  // Copy buttons are added in later frames, after the colouring of code, so they aren't there yet
  // when `show` returns.
  await page.waitForSelector('.markdown-copyable-text');
  expect(await page.$$('.markdown-text-copy')).toHaveLength(1);
  await page.hover('.markdown-copyable-text');
  await page.click('.markdown-text-copy');
  // The button stands inside the paragraph, so its own label has to be cut off before copying.
  expect(await told()).toContain(`copied ${long}`);
});

test.each<[string, { link: string; opens: string }]>([
  ['a file beside the text', { link: '[x](<my report.md>)', opens: '/notes/my report.md' }],
  ['a section of a file', { link: '[x](../a.md#part)', opens: '/a.md' }],
  ['a file address', { link: '[x](file:///C:/%E5%A0%B1.md)', opens: 'C:/報.md' }],
  ['a path of Windows', { link: '<a href="C:\\a\\b.md">x</a>', opens: 'C:\\a\\b.md' }],
  ['a web page', { link: '<https://example.com/a>', opens: 'https://example.com/a' }],
  ['a page without its scheme', { link: '[x](//example.com/)', opens: 'https://example.com/' }],
])('a click opens %s in the preview', async (_, { link, opens }) => {
  // Relative links start at this folder: for '../a.md#part' the section is dropped and '..'
  // removes 'notes', which leaves '/a.md'.
  await show(link, { contentBasePath: '/notes' });
  // The right button has a menu of its own.
  await page.click('.markdown-body a', { button: 'right' });
  // The right button fires `auxclick`, which the click handler leaves alone, so no preview may
  // have opened.
  expect(await page.evaluate(() => markdown.previews())).toEqual([]);
  await page.focus('.markdown-body a');
  // The browser turns Enter on a focused link into a click, so the keyboard takes the same path as
  // the mouse.
  await page.keyboard.press('Enter');
  expect(await page.evaluate(() => markdown.previews())).toEqual([opens]);
  expect(page.url()).toBe(address);
});

test('a link that looks like another site shows where it leads, also while the text grows', async () => {
  // Bold text and an empty element split the shown address, so it is recognized only if the link's
  // text is looked at as a whole.
  const text = 'See [https://**bank**.example/<i></i>statement](http://evil.example?k=secret) now';
  for (const end of [60, text.length]) await show(text.slice(0, end));
  expect(await textOf('.markdown-body')).toContain('See http://evil.example/?k=secret now');
});

test("a text's own links lead to its headings and leave the route alone", async () => {
  // The 200 paragraphs push the heading far below the visible part. Its name in the link is its
  // text in lower case, with hyphens for spaces.
  await show(`[down](#the-end-of-it)\n\n${'line\n\n'.repeat(200)}## The end of it`);
  await page.click('.markdown-body a');
  await vi.waitFor(async () =>
    expect(await page.$eval('h2', (heading) => heading.getBoundingClientRect().top)).toBeLessThan(
      600,
    ),
  );
  // The fragment holds the page's route, so the click must scroll without writing '#the-end-of-it'
  // into the address.
  expect(page.url()).toBe(address);
});

test('local images come from the host once they are seen, and can be enlarged', async () => {
  // The page's host knows only the first file; reading the second one fails.
  const text = '![hills](<my hills.png>) ![gone](gone.png)';
  await show(text, { contentBasePath: '/notes' });
  await settled();
  const sources = () => page.$$eval('.markdown-body img', (all) => all.map((image) => image.src));
  // An image whose file can't be read gets its written source back, which the browser resolves
  // against the page's address.
  await expect.poll(sources).toEqual(['data:image/png;base64,aGlsbHM=', `${address}gone.png`]);
  const read = async () => (await told()).filter((call) => call.startsWith('read'));
  expect(await read()).toEqual(['read /notes/my hills.png', 'read /notes/gone.png']);
  // The second selector matches only when no dialog is left, so the next step can't hit one that
  // is still closing.
  const [enlarged, closed] = ['[role=dialog] img[src^="data:"]', 'body:not(:has([role=dialog]))'];
  await page.click('.markdown-body img');
  await page.waitForSelector(enlarged);
  await page.keyboard.press('Escape');
  await page.waitForSelector(closed);
  await page.focus('.markdown-body img');
  // Enter on a focused image doesn't cause a click, so this goes through the separate key
  // listener.
  await page.keyboard.press('Enter');
  await page.waitForSelector(enlarged);
  await page.keyboard.press('Escape');
  await page.waitForSelector(closed);

  await show(`${text}\n\n${'line\n\n'.repeat(200)}![far](far.png)`, { contentBasePath: '/notes' });
  await settled();
  // Files that were already read are remembered, and the far image isn't read before it is
  // scrolled into view.
  expect(await read()).toHaveLength(2);
  await page.$eval('[alt=far]', (image) => image.scrollIntoView());
  await vi.waitFor(async () => expect(await read()).toContain('read /notes/far.png'));

  // Without a host nothing can read the files, so their alternative texts stand in brackets
  // instead.
  await show(text, { contentBasePath: '/notes' }, false);
  expect(await textOf('.markdown-body')).toBe('[hills] [gone]');
  // Remote content has no folder of its own.
  await show(text);
  expect(await sources()).toContain(`${address}my%20hills.png`);
});

test('nothing is asked for elsewhere until the user lets it load', async () => {
  const asked: string[] = [];
  // Registered before anything is drawn, so that requests caused by a half-written text are
  // recorded too.
  page.on('request', (request) => void asked.push(request.url()));
  const isOutside = (url: string) => url.includes('evil.test');
  // Browsers drop a tab within an address and read backslashes as slashes, so the odd spellings
  // lead to the same host as the plain one.
  const text = `![a](https://evil.test/a) ![](//evil.test/b) <img src="ht&#9;tp:\\\\evil.test/c">
    <img src="\\\\evil.test\\d"> <video src="https://evil.test/e"></video> ![own](own.png)
    <svg><rect width="9" height="9" fill="url(https://evil.test/paint)"></rect></svg>`;
  // Texts with and without a folder are drawn differently, so both have to hold the requests back.
  for (const contentBasePath of [undefined, '/notes']) {
    await page.evaluate(
      (all, properties) => {
        // An answer grows while it is read.
        for (let end = 1; end <= all.length; end++) {
          // Every beginning of the text is drawn in turn, because a tag or address that is cut off
          // can mean something else than the whole one.
          markdown.show({ ...properties, content: all.slice(0, end) });
        }
      },
      text,
      { enableTypewriter: false, contentBasePath },
    );
    await settled();
  }
  expect(await textOf('.markdown-body')).toContain('[a] [image] [image]');
  // A file beside the text comes from the host, so it is read without the user's consent to
  // external content.
  await expect.poll(async () => (await told()).join()).toContain('own.png');
  expect(asked.filter(isOutside)).toEqual([]);

  // Read before the click, since the button that this selector starts from is gone afterwards.
  const shown = await page.$$eval('button + div code', (all) => all.map((one) => one.textContent));
  await page.click('::-p-text(Load external content)');
  // Counted as a set, because one address may be requested several times.
  await expect.poll(() => new Set(asked.filter(isOutside)).size).toBe(5);
  // Whoever let them load knew to whom everything goes.
  expect(new Set(asked.filter(isOutside))).toEqual(new Set(shown));
  expect(await page.$('::-p-text(Load external content)')).toBeNull();
  // More of them in the same answer wait again.
  await show(`${text} ![f](https://evil.test/f)`);
  // The consent covers only what was listed then, so a new address brings the button back and
  // isn't requested.
  await page.waitForSelector('::-p-text(Load external content)');
  expect(asked.filter((url) => url.endsWith('/f'))).toEqual([]);
});

test('a long document is drawn piece by piece', async () => {
  await show(`${'Some words.\n\n'.repeat(1000)}The end`, { profile: 'document' });
  // Only the first pieces are drawn when `show` returns; a document drawn in one go would already
  // contain its end.
  expect(await textOf('.markdown-body')).not.toContain('The end');
  await settled();
  expect(await textOf('.markdown-body')).toContain('The end');
});

test('what is finished and what is selected stay while the text grows', async () => {
  const text = 'The first paragraph.\n\n- one\n- two\n\nThe last';
  await show(text);
  await page.evaluate(() => {
    const last = document.querySelector('.markdown-body > p:last-child')?.firstChild;
    const list = document.querySelector('li')?.firstChild;
    // Selects from the start of 'one' through the 8 characters of 'The last', across two blocks.
    if (last && list) getSelection()?.setBaseAndExtent(list, 0, last, 8);
    // Keeps the elements themselves, so that the check below can tell the same ones from equal
    // ones drawn anew.
    Object.assign(window, { kept: [...document.querySelectorAll('.markdown-body *')] });
  });
  // Only the open end changes: plain words, bold text that isn't closed yet, the same closed, and
  // a heading that ends the paragraph.
  for (const more of [
    ' words',
    ' words **come',
    ' words **come** in',
    ' words **come** in\n\n## End',
  ]) {
    await show(text + more);
  }
  expect(
    await page.evaluate(() => ({
      selected: getSelection()?.toString().replace(/\s+/g, ' '),
      kept: (window as unknown as { kept: Element[] }).kept.every((element) => element.isConnected),
      text: document.querySelector('.markdown-body > p:nth-of-type(2)')?.textContent,
    })),
  ).toEqual({ selected: 'one two The last', kept: true, text: 'The last words come in' });
});

// In Markdown, a lone '-' under a line of text turns that line into a second-level heading. While
// an answer grows, it is more likely the start of a list, so no heading may flash up.
test.each(['Bring:\n-', '- Bring:\n  - '])('%j begins a list under a plain line', async (text) => {
  await show(text);
  expect(await textOf('.markdown-body')).toContain('Bring:');
  expect(await page.$('h2')).toBeNull();
});

test('the typewriter continues a text that grows and starts over with another one', async () => {
  const typed = () => textOf('.markdown-body');
  // Never done while the test looks at it, however slow the machine is.
  const slowly = { enableTypewriter: true, speed: 500 };
  await show('Hello there, dear reader', slowly);
  await vi.waitFor(async () => expect((await typed())?.length).toBeGreaterThan(1));
  expect(await page.$eval('.markdown-body', (body) => body.ariaBusy)).toBe('true');
  // No callback may come while the text is still being typed.
  expect(await told()).toEqual([]);
  await show('Hello there, dear reader of this', slowly);
  // The new text begins with the old one, so the part already typed has to stay instead of
  // starting from nothing.
  expect((await typed())?.length).toBeGreaterThan(1);
  // A lower number types faster, which lets the text reach its end within the test.
  await show('Hello there, dear reader of this', { ...slowly, speed: 5 });
  await vi.waitFor(async () => expect(await told()).toContain('complete'));
  expect(await typed()).toBe('Hello there, dear reader of this');
  // Each is called once, although the text and the speed changed on the way.
  expect(await told()).toEqual(['typed', 'complete']);

  await show('Goodbye, dear reader', { ...slowly, speed: 60_000 });
  // This text doesn't continue the last one, so typing starts over, and at this speed hardly
  // anything is out yet.
  expect((await typed())?.length).toBeLessThan(5);
});

// A text that is an entire HTML document becomes a code block, so its `onload` is something to
// read and doesn't run.
test('a whole web page is shown as code', async () => {
  await show('<!DOCTYPE html>\n<html>\n    <body onload="window.harm=1">\n</html>');
  expect(await textOf('.markdown-code-language')).toBe('html');
  // The line breaks stay, but the four spaces before `<body` aren't in the shown code.
  expect(await textOf('code')).toBe(
    '<!DOCTYPE html>\n<html>\n<body onload="window.harm=1">\n</html>',
  );
});
