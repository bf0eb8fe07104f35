import type { LoadedFile } from '../preview/loaded-file.ts';
import { openAddress } from '../preview/open-address.ts';

/** Saves a served file as a whole, however little of it is shown. */
export async function downloadFile({ path, name, preview }: LoadedFile): Promise<void> {
  // Too much to hold in memory: the browser saves it by itself.
  if (preview?.kind === 'blocked' || preview?.kind === 'truncated-text') {
    openAddress(path);
    return;
  }
  try {
    const response = await fetch(path, { credentials: 'same-origin' });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    saveBlob(await response.blob(), name);
  } catch (error) {
    console.warn('Failed to download a file:', error);
    openAddress(path);
  }
}

export function saveBlob(blob: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href));
}
