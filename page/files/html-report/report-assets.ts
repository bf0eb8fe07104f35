/*
 * Replaces the references in a parsed report with the addresses that `read` returns, changing the
 * document in place. Attributes, inline styles, `style` elements and linked style sheets are
 * worked on concurrently, and the promise resolves once all are done. They share one function that
 * decides which references are local, so outside addresses never reach `read`.
 */
import type { ReadAsset } from '../preview/remote-assets.ts';
import { toDataUrl } from '../preview/remote-file.ts';

/**
 * Matches `a.png` and `/a.png`, but not `//a.test/x`, `data:,x` or `#part`.
 */
const LOCAL = /^(?!\/\/)(?![a-z][a-z\d+.-]*:)[^#]/i;
/** Style sheets may be named without `url()`. */
const STYLE_IMPORT = /(@import\s*)("[^"\n]*"|'[^'\n]*')/gi;
/**
 * Only a quoted reference may hold spaces or parentheses, as in `url("b (1).png")`.
 */
const STYLE_URL = /url\(\s*("[^"\n]*"|'[^'\n]*'|[^"'()\s]+)\s*\)/gi;

/**
 * Puts the report's own files into the document, because its frame can't ask a server for them. What
 * can't be read stays as it was written.
 */
export async function embedAssets(report: Document, read: ReadAsset): Promise<void> {
  const embedded = async (reference: string): Promise<string> => {
    const path = reference.trim();
    if (!LOCAL.test(path) || path.includes('${')) return reference;
    return read(path).catch((error) => {
      console.warn(`Failed to load a file of the report: ${path}`, error);
      return reference;
    });
  };
  const embedAttribute = async (element: Element, name: string) => {
    const reference = element.getAttribute(name);
    if (reference) element.setAttribute(name, await embedded(reference));
  };

  await Promise.all([
    ...[...report.querySelectorAll('[src]:not(iframe)')].map((one) => embedAttribute(one, 'src')),
    ...[...report.querySelectorAll('[poster]')].map((one) => embedAttribute(one, 'poster')),
    ...[...report.querySelectorAll('image[href]')].map((one) => embedAttribute(one, 'href')),
    ...[...report.querySelectorAll('[srcset]')].map(async (element) => {
      const srcset = element.getAttribute('srcset') ?? '';
      // Data addresses contain commas.
      if (/data:/i.test(srcset)) return;
      const candidates = srcset.split(',').map(async (candidate) => {
        const [address = '', ...size] = candidate.trim().split(/\s+/);
        // Only the address is replaced: `b.png 2x` keeps its `2x`.
        return [await embedded(address), ...size].join(' ');
      });
      element.setAttribute('srcset', (await Promise.all(candidates)).join(', '));
    }),
    ...[...report.querySelectorAll('[style]')].map(async (element) => {
      const style = element.getAttribute('style') ?? '';
      element.setAttribute('style', await embedInStyle(style, embedded));
    }),
    ...[...report.querySelectorAll('style')].map(async (element) => {
      element.textContent = await embedInStyle(element.textContent, embedded);
    }),
    ...[...report.querySelectorAll('link[rel~=stylesheet i][href]')].map(async (link) => {
      const reference = link.getAttribute('href') ?? '';
      const address = await embedded(reference);
      // The same address back means that the sheet is from outside or couldn't be read, so its
      // link stays.
      if (address === reference) return;
      const text = await (await fetch(address)).text();
      // A style sheet's own references start from its folder.
      const folder = reference.replace(/[?#].*/, '').replace(/[^/]*$/, '');
      // In `css/main.css`, `a.png` is read as `css/a.png`, while `/a.png` doesn't depend on the
      // folder.
      const style = await embedInStyle(text, async (inner) =>
        LOCAL.test(inner) ? embedded(inner.startsWith('/') ? inner : folder + inner) : inner,
      );
      link.setAttribute('href', await toDataUrl(new Blob([style], { type: 'text/css' })));
    }),
  ]);
}

/**
 * `replace` can't wait for a promise, so the references are collected and read first and put in
 * afterwards. The set makes each written form be read once.
 */
async function embedInStyle(
  style: string,
  embedded: (reference: string) => Promise<string>,
): Promise<string> {
  const text = style.replace(STYLE_IMPORT, '$1url($2)');
  const found = new Set([...text.matchAll(STYLE_URL)].map(([, written = '']) => written));
  const addresses = new Map(
    await Promise.all(
      [...found].map(async (written) => {
        const reference = written.replace(/^["']|["']$/g, '');
        const address = await embedded(reference);
        // The key keeps its quotes, because the last step looks addresses up by the text as
        // written.
        return [written, address === reference ? written : `"${address}"`] as const;
      }),
    ),
  );
  return text.replace(STYLE_URL, (_, written: string) => `url(${addresses.get(written)})`);
}
