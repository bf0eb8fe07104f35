/*
 * Reads the theme from the root element's `data-theme` attribute and draws the component again
 * when an observer sees it change; a missing attribute counts as light.
 */
import { useSyncExternalStore } from 'react';

/** The mode in which the page is drawn now. */
export function useDocumentTheme(): 'light' | 'dark' {
  return useSyncExternalStore(observeTheme, () =>
    document.documentElement.dataset.theme === 'dark' ? 'dark' : 'light',
  );
}

function observeTheme(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.documentElement, { attributeFilter: ['data-theme'] });
  return () => observer.disconnect();
}
