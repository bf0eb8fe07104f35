/** The fields with which many notes, skills and web pages begin. */
const HEADER = /^\uFEFF?---[ \t]*\r?\n(?=[\w-]+[ \t]*:)([\s\S]*?)\r?\n---[ \t]*(?:\r?\n|$)/;

/** Shows a document's header as it was written. Markdown would take it for a headline. */
export function withHeaderAsCode(markdown: string): string {
  return markdown.replace(HEADER, (_, fields) => `~~~yaml\n${fields}\n~~~\n\n`);
}
