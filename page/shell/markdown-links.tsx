import { type ReactNode, useMemo } from 'react';
import { useHost } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { MarkdownContext, type MarkdownSurroundings } from '#page/kit/markdown/surroundings.ts';

/** Opens what texts link to in the session's preview. */
export function MarkdownLinks({ children }: { children: ReactNode }) {
  const { desktopApi } = useHost();
  const surroundings = useMemo<MarkdownSurroundings>(
    () => ({
      openFile: (path) => getPageTabStore().openFilePreview(previewFileAt(path)),
      openAddress(address) {
        const { sessionPreviewProjectId, openBrowserPreview } = getPageTabStore();
        // Outside a project there is no preview to open it in.
        if (desktopApi && sessionPreviewProjectId) openBrowserPreview(address);
        else window.open(address, '_blank', 'noopener,noreferrer');
      },
      readImage: desktopApi?.readFileAsDataUrl,
    }),
    [desktopApi],
  );
  return <MarkdownContext value={surroundings}>{children}</MarkdownContext>;
}
