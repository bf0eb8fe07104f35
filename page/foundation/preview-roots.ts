import { getHost } from './host.tsx';

/** The host takes no more. */
const MAXIMUM = 4;

/** Who holds a folder, the newest last: several screens may hold the same one. */
let held: { path: string }[] = [];
let isDeclaring = false;

/**
 * Lets previews show files of the folder until the returned function is called. The host knows only
 * the last list that it was given, so everybody declares folders here.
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

/** One message for all that changes at once, as when the user goes from one Space to another. */
function declareSoon(): void {
  if (isDeclaring) return;
  isDeclaring = true;
  queueMicrotask(() => {
    isDeclaring = false;
    const paths = [...new Set(held.map(({ path }) => path))].slice(-MAXIMUM);
    getHost()
      .desktopIpc?.invoke('declare-preview-roots', paths)
      .catch((error) => console.warn('Failed to register the preview roots:', error));
  });
}
