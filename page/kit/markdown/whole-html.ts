/** Whether the text is a complete web page, not just Markdown with some HTML. */
export function isWholeHtmlDocument(text: string): boolean {
  return /^\s*<(?:!doctype\s+html|html(?=[\s/>]))/i.test(text);
}
