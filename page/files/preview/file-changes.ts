import type { DesktopIpc } from '#bridge/contract.ts';
import type { PreviewFile } from '#page/foundation/tabs/preview-tabs.ts';
import { isRemoteFile } from './load-preview.ts';
import { isServedByBackend, probeFileMetadata } from './remote-file.ts';

/** Agents may write on and on. A viewer that shows every step would only flicker. */
const LOOK_AGAIN_MS = 1000;
/** A disk may be slow. Later than this, its answer is taken for lost. */
const PATIENCE_MS = 10_000;

/** Calls `look` from time to time, but not while it is still looking. Returns how to end it. */
export function keepLooking(look: () => Promise<void>): () => void {
  let askedAt = Number.NEGATIVE_INFINITY;
  const lookAgain = async () => {
    if (Date.now() < askedAt + PATIENCE_MS) return;
    askedAt = Date.now();
    await look();
    askedAt = Number.NEGATIVE_INFINITY;
  };
  const timer = setInterval(lookAgain, LOOK_AGAIN_MS);
  // In the background, timers may be rare.
  window.addEventListener('focus', lookAgain);
  return () => {
    clearInterval(timer);
    window.removeEventListener('focus', lookAgain);
  };
}

/** Differs once the file has changed or is gone. Undefined when nobody can tell. */
export async function versionOf(
  file: Pick<PreviewFile, 'path' | 'isRemote'>,
  desktopIpc: DesktopIpc | undefined,
): Promise<string | undefined> {
  const { path } = file;
  const isRemote = isRemoteFile(file);
  if (isRemote && !isServedByBackend(path)) return undefined;
  try {
    const found = await (isRemote
      ? probeFileMetadata(path)
      : desktopIpc?.invoke('get-preview-metadata', path));
    return found && found.size !== null ? `${found.size} ${found.modifiedAt}` : undefined;
  } catch {
    return 'gone';
  }
}
