import { keepText, readKeptText } from '#page/foundation/kept-text.ts';

export type ViewMode = 'grid' | 'list';

const STORAGE_KEY = 'quelix-home-hub-view-mode';

export function readViewMode(): ViewMode {
  return readKeptText(STORAGE_KEY) === 'list' ? 'list' : 'grid';
}

export function writeViewMode(mode: ViewMode): void {
  keepText(STORAGE_KEY, mode);
}
