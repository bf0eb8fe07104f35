// The report is written into this document, because then the document's restrictions stay in force.
const TAKE_REPORT = `<!doctype html><script>
addEventListener('message', ({ source, data }) => {
  if (source !== parent) return;
  document.open();
  document.write(data);
  document.close();
}, { once: true });
</script>`;

/**
 * The document that runs a report in an ordinary browser. A report's own policy blocks its
 * requests, but not the connections that browsers open in advance, whose host names could contain
 * text. Only this header blocks them.
 * @param {URLSearchParams} query Its "allow" are the origins from which the user lets the report load.
 */
export function reportFrame(query) {
  const allowed = query
    .getAll('allow')
    .flatMap((address) => (URL.canParse(address) ? new URL(address) : []))
    .filter(({ protocol }) => protocol === 'https:')
    .map(({ origin }) => `"${origin}"`);
  return {
    headers: {
      'Content-Type': 'text/html; charset=utf-8',
      'Connection-Allowlist': `(${allowed.join(' ')})`,
      // Reports get no origin, even if someone opens this document on its own.
      'Content-Security-Policy':
        "sandbox allow-scripts allow-forms allow-downloads; frame-ancestors 'self'",
    },
    html: TAKE_REPORT,
  };
}
