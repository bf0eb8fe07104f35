import { keepText, readKeptText } from '../kept-text.ts';

const KEY = 'quelix:shown-report';

/**
 * Call this while a report runs. If the page is lost meanwhile, the next one knows which report it was.
 * Returns a function to call when it is gone.
 */
export function noteShownReport(path: string): () => void {
  const forget = () => keepText(KEY, null);
  keepText(KEY, path);
  addEventListener('pagehide', forget);
  return () => {
    removeEventListener('pagehide', forget);
    forget();
  };
}

/** The path of the report with which the page was lost; null if it was left as usual. */
export function findLostReport(): string | null {
  return readKeptText(KEY);
}
