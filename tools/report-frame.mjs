// Written into it, the report keeps what this document may connect to.
const TAKE_REPORT = `<!doctype html><script>
addEventListener('message', ({ source, data }) => {
  if (source !== parent) return;
  document.open();
  document.write(data);
  document.close();
}, { once: true });
</script>`;

/**
 * The document in which a plain browser runs a report. A report's own policy stops its requests, but only
 * this header also stops connections that are prepared for them, and calls: even the name of a host can
 * carry text away.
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
      // Whatever is written into it has no origin, also when somebody opens it alone.
      'Content-Security-Policy':
        "sandbox allow-scripts allow-forms allow-downloads; frame-ancestors 'self'",
    },
    html: TAKE_REPORT,
  };
}
