/** Whether the text is a web page rather than a text with some HTML in it. */
export function isWholeHtmlDocument(text: string): boolean {
  return /^\s*<(?:!doctype\s+html|html(?=[\s/>]))/i.test(text);
}
