/**
 * Wraps work that no request waits for, such as a timer's. Its errors are logged, because an
 * unhandled one, for example due to a full disk, would end the service for everyone.
 */
export function unattended(work: () => void): () => void {
  return () => {
    try {
      work();
    } catch (error) {
      console.error('Work in the background failed:', error);
    }
  };
}
