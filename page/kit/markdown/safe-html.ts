import createSanitizer, { type Config, type DOMPurify } from 'dompurify';
import { honestText } from './honest-links.ts';
import { localPath } from './local-targets.ts';

/**
 * Allows only what a text needs. Scripts, forms, frames, styles and ids are removed: a text must not
 * cover the page, ask for a password or pass itself off as part of the page.
 */
const RULES = {
  ALLOWED_TAGS: [
    ...['a', 'abbr', 'article', 'audio', 'b', 'bdi', 'bdo', 'blockquote', 'br', 'button'],
    ...['caption', 'center', 'cite', 'code', 'col', 'colgroup', 'dd', 'del', 'details', 'dfn'],
    ...['div', 'dl', 'dt', 'em', 'figcaption', 'figure', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6'],
    ...['hr', 'i', 'img', 'input', 'ins', 'kbd', 'li', 'mark', 'ol', 'p', 'pre', 'q', 'rp', 'rt'],
    ...['ruby', 's', 'samp', 'section', 'small', 'span', 'strike', 'strong', 'sub', 'summary'],
    ...['sup', 'table', 'tbody', 'td', 'tfoot', 'th', 'thead', 'time', 'tr', 'tt', 'u', 'ul'],
    ...['var', 'video', 'wbr'],
    // The copy buttons' icons.
    ...['svg', 'path', 'rect', '#text'],
  ],
  ALLOWED_ATTR: [
    ...['align', 'alt', 'aria-hidden', 'aria-label', 'checked', 'cite', 'class', 'colspan'],
    ...['controls', 'datetime', 'dir', 'disabled', 'height', 'href', 'lang', 'open', 'reversed'],
    ...['rowspan', 'scope', 'span', 'src', 'start', 'tabindex', 'title', 'type', 'valign', 'value'],
    ...['width'],
    ...['d', 'fill', 'rx', 'stroke', 'stroke-linecap', 'stroke-linejoin', 'stroke-width'],
    ...['viewbox', 'x', 'y'],
    ...['data-clickable', 'data-file-path', 'data-image-path', 'data-markdown-code-copy'],
    ...['data-markdown-code-expand', 'data-markdown-language', 'data-collapsible'],
    ...['data-expanded', 'data-wrap-lines'],
  ],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
  // These are never addresses, though a path or a translated label may look like one.
  ADD_URI_SAFE_ATTR: ['aria-label', 'data-file-path', 'data-image-path', 'data-markdown-language'],
  RETURN_DOM_FRAGMENT: true,
} satisfies Config;

/** Whatever else fills a shape may have an address, from which the browser loads it at once. */
const COLOR = /^[\w#(),.%\s-]+$/;

/** Also with a sign, a currency or a unit, such as "21.50 €". */
const NUMBER = /^(?=.*\d)(?:\p{L}{1,3}\s)?[^\p{L}]{1,24}\p{L}{0,4}$/u;

let sanitizer: DOMPurify | undefined;

/**
 * Turns HTML into elements that are safe to show. They are never serialised again, so that no parser can
 * interpret them differently.
 *
 * @param basePath The folder from which relative paths start; without one, images stay as they are.
 */
export function toSafeElements(html: string, basePath?: string): DocumentFragment {
  // Nothing loads or runs in a template.
  const template = document.createElement('template');
  template.innerHTML = html;
  const { content } = template;
  // The fields of a form can hide its own properties; the sanitizer removes forms.
  for (const element of content.querySelectorAll(':not(form)[class]')) keepOwnClasses(element);
  for (const input of content.querySelectorAll('input')) keepCheckbox(input);
  for (const link of content.querySelectorAll('a')) markLink(link, basePath);
  for (const image of content.querySelectorAll('img')) markImage(image, basePath);
  for (const table of content.querySelectorAll('table')) makeScrollable(table);
  for (const cell of content.querySelectorAll('td, th')) wrapText(cell);

  if (!sanitizer) {
    // Set once: rules passed with each text would be prepared each time.
    sanitizer = createSanitizer(window);
    sanitizer.setConfig(RULES);
  }
  const elements = sanitizer.sanitize(content, RULES) ?? document.createDocumentFragment();
  // The sanitizer removes paths that are no addresses, but links need one to be focusable.
  for (const link of elements.querySelectorAll('a[data-file-path]:not([href])')) {
    link.setAttribute('href', '#');
  }
  for (const link of elements.querySelectorAll('a[href]')) {
    const text = link.textContent ?? '';
    const honest = honestText(text, link.getAttribute('href') ?? '');
    if (honest !== text) link.textContent = honest;
  }
  for (const shape of elements.querySelectorAll('[fill], [stroke]')) {
    for (const name of ['fill', 'stroke']) {
      if (!COLOR.test(shape.getAttribute(name) ?? '')) shape.removeAttribute(name);
    }
  }
  return elements;
}

/** Removes all classes but Markdown's own: with the page's classes, a text could cover the page. */
function keepOwnClasses(element: Element): void {
  element.classList.remove(
    ...[...element.classList].filter((name) => !/^(?:markdown|language)-/.test(name)),
  );
}

/** Keeps only the checkboxes of task lists. */
function keepCheckbox(input: HTMLInputElement): void {
  if (input.type === 'checkbox') input.disabled = true;
  else input.remove();
}

function markLink(link: HTMLAnchorElement, basePath?: string): void {
  const target = link.getAttribute('href') ?? '';
  const path = localPath(target, basePath);
  if (path) link.setAttribute('data-file-path', path);
  else link.removeAttribute('data-file-path');
  if (/^\s*\/\//.test(target)) link.setAttribute('href', `https:${target.trim()}`);
}

function markImage(image: HTMLImageElement, basePath?: string): void {
  image.removeAttribute('data-image-path');
  image.removeAttribute('data-clickable');
  if (!basePath) return;
  image.setAttribute('data-clickable', 'true');
  image.tabIndex = 0;
  const path = localPath(image.getAttribute('src') ?? '', basePath);
  if (path) image.setAttribute('data-image-path', path);
}

/** So that a cell keeps to its side of the table, whatever the language of its own text. */
function wrapText(cell: Element): void {
  const text = cell.ownerDocument.createElement('span');
  text.className = 'markdown-cell-text';
  if (NUMBER.test(cell.textContent.trim())) text.classList.add('markdown-number');
  text.append(...cell.childNodes);
  cell.append(text);
}

function makeScrollable(table: HTMLTableElement): void {
  const frame = table.ownerDocument.createElement('div');
  frame.className = 'markdown-table';
  table.replaceWith(frame);
  frame.append(table);
}
