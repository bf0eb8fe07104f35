import { getHost } from './host.tsx';

/** The host accepts no more than this. */
const MAXIMUM = 4;

/** The newest last. Several screens may hold the same folder. */
let held: { path: string }[] = [];
let isDeclaring = false;
let hasFailed = false;
let declared: Promise<unknown> = Promise.resolve();

/**
 * Lets previews show files of the folder until the returned function is called. Each list
 * sent to the host replaces the last one, so all screens declare their folders here.
 */
export function holdPreviewRoot(path: string): () => void {
  const hold = { path };
  held = [...held, hold];
  declareSoon();
  return () => {
    held = held.filter((one) => one !== hold);
    declareSoon();
  };
}

/** Settles once the host knows the folders that are held now. */
export function previewRootsDeclared(): Promise<unknown> {
  // The disk with one of them may have been unplugged, and be back by now.
  if (hasFailed) declareSoon();
  return declared;
}

/** Sends one message for several changes at once, such as when the user goes from one Space to another. */
function declareSoon(): void {
  if (isDeclaring) return;
  isDeclaring = true;
  hasFailed = false;
  declared = Promise.resolve()
    .then(() => {
      isDeclaring = false;
      const paths = [...new Set(held.map(({ path }) => path))].slice(-MAXIMUM);
      return getHost().desktopIpc?.invoke('declare-preview-roots', paths);
    })
    .catch((error) => {
      hasFailed = true;
      console.warn('Failed to register the preview roots:', error);
    });
}
