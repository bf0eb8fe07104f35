/**
 * Opens a served file beside the application.
 * The backend only answers requests that come from the page, so the referrer must be sent.
 */
export function openAddress(address: string): void {
  window.open(address, '_blank', 'noopener');
}
