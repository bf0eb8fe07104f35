/** What a document in a fenced frame may do. */
interface Fence {
  /** The frame's sandbox; without `allow-same-origin` it reaches nothing of the page. */
  sandbox: string;
  policy: string;
}

/**
 * Returns the `srcdoc` of a frame that holds the document in a second frame. The policy binds a
 * document from within, but only its parent's policy keeps it from going to another address, which
 * could carry away what it shows. Nor may the document take the keyboard from the page; plain
 * browsers don't enforce that yet.
 */
export function fencedDocument(html: string, { sandbox, policy }: Fence): string {
  return `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="${escapeAttribute(policy)}">
<style>html, body, iframe { display: block; box-sizing: border-box; width: 100%; height: 100%; margin: 0; border: 0 }</style>
<iframe sandbox="${sandbox}" allow="focus-without-user-activation 'none'" srcdoc="${escapeAttribute(html)}"></iframe>`;
}

/**
 * Where the server of a plain browser's page has an empty document that takes a fenced one as a message, and
 * lets it connect to these origins only.
 */
export function servedFence(origins: readonly string[]): string {
  return `/report-frame?${new URLSearchParams(origins.map((origin) => ['allow', origin]))}`;
}

function escapeAttribute(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');
}
