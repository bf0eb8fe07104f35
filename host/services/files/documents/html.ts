import { escapeHtml } from '#api/escape-html.ts';
import { markStruck } from '#documents/text-looks.ts';

/** Previews drop most tags that only stand for a look. */
export const asSpan = (style: string) => `<span style="${style}">`;
export const STRUCK = asSpan('text-decoration: line-through');

/** Keeps the text's line breaks, and shows what is struck out. */
export function toHtml(text: string): string {
  return markStruck(escapeHtml(text).replace(/\r?\n/g, '<br>'), STRUCK, '</span>');
}

export function toTable(rows: string[][]): string {
  const lines = rows.map(
    (cells) => `<tr>${cells.map((cell) => `<td>${toHtml(cell)}</td>`).join('')}</tr>`,
  );
  return `<table><tbody>${lines.join('')}</tbody></table>`;
}
