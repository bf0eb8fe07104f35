/** What a document in a fenced frame may do. */
interface Fence {
  /**
   * Whether the document has to wait for the host, which takes WebRTC out of whatever the window shows: no
   * policy forbids it. A new frame can be faster than the host.
   */
  waitsForHost?: boolean;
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
export function fencedDocument(
  html: string,
  { sandbox, policy, waitsForHost = false }: Fence,
): string {
  const frame = `<iframe sandbox="${sandbox}" allow="focus-without-user-activation 'none'" srcdoc="${escapeAttribute(html)}"></iframe>`;
  return `<!doctype html>
<meta http-equiv="Content-Security-Policy" content="${escapeAttribute(policy)}">
<style>html, body, iframe { display: block; box-sizing: border-box; width: 100%; height: 100%; margin: 0; border: 0 }</style>
<body>${waitsForHost ? `<template>${frame}</template><script>(${showWithoutCalls})()</script>` : frame}`;
}

/** Runs in the document around the report. */
function showWithoutCalls(): void {
  if ('RTCPeerConnection' in window) setTimeout(showWithoutCalls, 5);
  else document.body.append(document.querySelector('template')?.content ?? '');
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
