/** Opens a served file beside the application. The backend only answers whoever comes from its page. */
export function openAddress(address: string): void {
  window.open(address, '_blank', 'noopener');
}
