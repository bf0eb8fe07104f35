import { isLoopbackHost } from '#api/loopback.ts';
import { isWebMode } from '#page/foundation/host.tsx';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import type { LoadedFile } from '../preview/loaded-file.ts';

/** The window gives no address of this computer's own services to the system's browser. */
function opensBeside(address: string): boolean {
  return isWebMode() || !isLoopbackHost(new URL(address).hostname);
}

/** The backend only answers requests that come from the page, so the referrer must be sent. */
function openBeside(address: string): void {
  window.open(address, '_blank', 'noopener');
}

/** Opens a served file in the browser, or saves it where the browser can't reach it. */
export function openServedFile(file: LoadedFile): void {
  if (opensBeside(file.path)) openBeside(file.path);
  else void downloadFile(file);
}

/** Saves a served file as a whole, however little of it is shown. */
export async function downloadFile({ path, name, preview }: LoadedFile): Promise<void> {
  // It may be too much to hold in memory. The browser saves by itself what it can't show.
  if (preview?.kind === 'blocked' && opensBeside(path)) {
    openBeside(path);
    return;
  }
  try {
    const response = await fetch(path, { credentials: 'same-origin' });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    saveBlob(await response.blob(), name);
  } catch (error) {
    console.warn('Failed to download a file:', error);
    if (opensBeside(path)) openBeside(path);
    else toast.error(translate('setting.save-failed'));
  }
}

export function saveBlob(blob: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href));
}
