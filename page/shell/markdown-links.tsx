import { type ReactNode, useLayoutEffect, useMemo, useRef } from 'react';
import { useLocation } from 'react-router';
import { useHost } from '#page/foundation/host.tsx';
import { previewRootsDeclared } from '#page/foundation/preview-roots.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import { previewFileAt } from '#page/foundation/tabs/preview-tabs.ts';
import { MarkdownContext, type MarkdownSurroundings } from '#page/kit/markdown/surroundings.ts';

/** Opens what texts link to in the session's preview. */
export function MarkdownLinks({ children }: { children: ReactNode }) {
  const { desktopApi } = useHost();
  const { pathname } = useLocation();
  // Read on each click, so that texts needn't be rendered again when the user goes elsewhere.
  const place = useRef(pathname);
  useLayoutEffect(() => {
    place.current = pathname;
  }, [pathname]);
  const surroundings = useMemo<MarkdownSurroundings>(
    () => ({
      openFile: (path) => getPageTabStore().openFilePreview(previewFileAt(path)),
      openAddress(address) {
        const { activeWorkspaceTab, sessionPreviewProjectId, openBrowserPreview } =
          getPageTabStore();
        // Beside other screens, such as the files, there is no preview.
        const isInSession = place.current === '/' && activeWorkspaceTab === 'project';
        if (desktopApi && isInSession && sessionPreviewProjectId) openBrowserPreview(address);
        else window.open(address, '_blank', 'noopener,noreferrer');
      },
      readImage:
        desktopApi &&
        (async (path) => {
          await previewRootsDeclared();
          return desktopApi.readFileAsDataUrl(path);
        }),
    }),
    [desktopApi],
  );
  return <MarkdownContext value={surroundings}>{children}</MarkdownContext>;
}
