/** No `allow-same-origin`: the report must not reach the page, its storage or the host. */
export const HTML_PREVIEW_SANDBOX = 'allow-scripts allow-forms allow-downloads';

/** Allows what is in the document, files on this computer, and the origins that the user accepted. */
export function buildPreviewCsp(origins: readonly string[] = []): string {
  const allowed = [...new Set(origins.flatMap(httpsOrigin))].sort();
  const from = (...sources: string[]) => [...sources, ...allowed].join(' ') || "'none'";
  const files = ['data:', 'blob:', 'localfile:'];
  return [
    "default-src 'none'",
    `script-src ${from("'unsafe-inline'", ...files)}`,
    `style-src ${from("'unsafe-inline'", ...files)}`,
    `img-src ${from(...files)}`,
    `font-src ${from(...files)}`,
    `media-src ${from(...files)}`,
    `connect-src ${from()}`,
    "object-src 'none'",
    "frame-src 'none'",
    "child-src 'none'",
    "form-action 'none'",
    `worker-src ${from('blob:')}`,
  ].join('; ');
}

export function httpsOrigin(address: string): string[] {
  const text = address.trim();
  const absolute = text.startsWith('//') ? `https:${text}` : text;
  if (!URL.canParse(absolute)) return [];
  const { protocol, origin } = new URL(absolute);
  return protocol === 'https:' ? [origin] : [];
}
