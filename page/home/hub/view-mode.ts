/*
 * Keeps the chosen view as text; whatever isn't 'list', such as nothing kept yet, reads as 'grid'.
 */
import { keepText, readKeptText } from '#page/foundation/kept-text.ts';

export type HomeHubViewMode = 'grid' | 'list';

const STORAGE_KEY = 'quelix-home-hub-view-mode';

export function readHomeHubViewMode(): HomeHubViewMode {
  return readKeptText(STORAGE_KEY) === 'list' ? 'list' : 'grid';
}

export function writeHomeHubViewMode(mode: HomeHubViewMode): void {
  keepText(STORAGE_KEY, mode);
}
