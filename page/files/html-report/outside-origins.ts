/*
 * Parses a report, which runs none of its scripts, and gathers the https origins named in its
 * loading attributes, import maps, inline scripts and styles. Each address found goes through
 * `httpsOrigin`, so relative, `http:` and `data:` ones add nothing, and the set drops repeats.
 */
import { httpsOrigin } from './preview-policy.ts';

const FONT_STYLES = 'https://fonts.googleapis.com';
const FONT_FILES = 'https://fonts.gstatic.com';

/**
 * An `a` link isn't among them, because it loads nothing until someone follows it.
 */
const LOADING_ELEMENTS =
  'script[src], link[href], img[src], img[srcset], source[src], source[srcset], video[src], audio[src]';

/** Lists the https origins from which a report would load something, judging by its text. */
export function collectExternalOrigins(html: string): string[] {
  const report = new DOMParser().parseFromString(html, 'text/html');
  const origins = new Set<string>();
  const add = (address: string | null) => {
    for (const origin of httpsOrigin(address ?? '')) origins.add(origin);
  };

  for (const element of report.querySelectorAll(LOADING_ELEMENTS)) {
    add(element.getAttribute('src'));
    add(element.getAttribute('href'));
    for (const candidate of (element.getAttribute('srcset') ?? '').split(',')) {
      add(candidate.trim().split(/\s/, 1)[0] ?? null);
    }
  }
  for (const map of report.querySelectorAll('script[type="importmap" i]')) {
    // JSON may write an address as `https:\/\/a.test/x`, which the pattern for scripts below
    // misses, so the map is parsed.
    for (const address of textsIn(map.textContent)) add(address);
  }
  const texts = [
    ...[...report.querySelectorAll('style, script:not([src])')].map((one) => one.textContent),
    ...[...report.querySelectorAll('[style]')].map((one) => one.getAttribute('style')),
  ];
  for (const text of texts) {
    for (const [address] of (text ?? '').matchAll(/https:\/\/[^\s'"`)\\]+/g)) add(address);
    for (const [, address = ''] of (text ?? '').matchAll(/url\(\s*["']?([^"')]+)/gi)) add(address);
  }
  // The fonts' style sheet names files at the second origin, which the report's own text needn't
  // mention.
  if (origins.has(FONT_STYLES)) origins.add(FONT_FILES);
  return [...origins].sort();
}

/** Returns all strings but the names of fields. */
function textsIn(json: string): string[] {
  const texts: string[] = [];
  try {
    JSON.parse(json, (_, value) => {
      if (typeof value === 'string') texts.push(value);
      return value;
    });
  } catch {
    // The browser ignores it, too.
  }
  return texts;
}
