import createSanitizer from 'dompurify';
import { useMemo } from 'react';
import { getFileType } from '../file-kinds.ts';
import { fencedDocument } from '../html-report/fenced-frame.ts';
import type { LoadedFile } from '../preview/loaded-file.ts';

/** Links open beside the application; without `allow-scripts` nothing else can happen. */
const SANDBOX = 'allow-popups allow-popups-to-escape-sandbox';
const POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:";

const LOOK = `
  html { scrollbar-width: thin }
  body { box-sizing: border-box; max-width: 56rem; margin: 0 auto; padding: 2.5rem; background: white; color: #1f2328; font: 15px/1.6 system-ui, sans-serif; overflow-wrap: anywhere }
  p, li, h1, h2, h3, h4, h5, h6, td, th { unicode-bidi: plaintext; text-align: start }
  img { max-width: 100%; height: auto }
  table { border-collapse: collapse; margin: 1em 0 }
  td, th { border: 1px solid #d1d9e0; padding: .3em .6em; vertical-align: top; overflow-wrap: break-word }
  ol, ul { padding-inline-start: 1.75em }
  td > :is(p, ol, ul), th > p { margin: 0 }`;

/** Columns are as wide as what they hold, up to a line of text. The frame scrolls sideways. */
const SHEET_LOOK = `
  body { max-width: none }
  table { width: max-content }
  td, th { max-width: 24rem }`;

/** Shows a document that the host has converted to HTML. */
export function OfficeDocumentView({ file }: { file: LoadedFile }) {
  const { content = '', name } = file;
  const look = getFileType(file) === 'xlsx' ? LOOK + SHEET_LOOK : LOOK;
  const frame = useMemo(() => {
    const sanitizer = createSanitizer(window);
    sanitizer.addHook('afterSanitizeAttributes', (element) => {
      // A table of contents or a footnote leads to another place in the same document.
      if (element.getAttribute('href')?.startsWith('#')) element.setAttribute('target', '_self');
    });
    const html = sanitizer.sanitize(content, {
      ALLOWED_TAGS:
        'a b i u strong em p br ul ol li img div span table thead tbody tr td th pre code h1 h2 h3 h4 h5 h6 style'.split(
          ' ',
        ),
      ALLOWED_ATTR:
        'href src alt title width height target rel colspan rowspan class id style'.split(' '),
    });
    const head = `<!doctype html><meta charset="utf-8"><base target="_blank"><style>${look}</style>`;
    return fencedDocument(head + html, { sandbox: SANDBOX, policy: POLICY });
  }, [content, look]);
  return (
    <iframe
      title={name}
      sandbox={SANDBOX}
      srcDoc={frame}
      className="min-h-0 w-full flex-1 border-0 bg-white"
    />
  );
}
