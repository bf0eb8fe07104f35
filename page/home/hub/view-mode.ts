export type ViewMode = 'grid' | 'list';

const STORAGE_KEY = 'quelix-home-hub-view-mode';

export function readViewMode(): ViewMode {
  try {
    return localStorage.getItem(STORAGE_KEY) === 'list' ? 'list' : 'grid';
  } catch {
    return 'grid';
  }
}

export function writeViewMode(mode: ViewMode): void {
  try {
    localStorage.setItem(STORAGE_KEY, mode);
  } catch {
    // It holds until the page is closed.
  }
}
