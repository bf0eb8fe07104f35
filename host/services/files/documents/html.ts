import { escapeHtml } from '#api/escape-html.ts';

/** Keeps the text's line breaks. */
export function toHtml(text: string): string {
  return escapeHtml(text).replace(/\r?\n/g, '<br>');
}

export function toTable(rows: string[][]): string {
  const lines = rows.map(
    (cells) => `<tr>${cells.map((cell) => `<td>${toHtml(cell)}</td>`).join('')}</tr>`,
  );
  return `<table><tbody>${lines.join('')}</tbody></table>`;
}
