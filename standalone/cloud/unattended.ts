/**
 * Wraps work that no request waits for, such as a timer's. If it fails, for example because the disk is
 * full, that is logged; the exception would end the service for everybody.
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
