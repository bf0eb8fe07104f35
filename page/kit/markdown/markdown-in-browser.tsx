/*
 * Puts an object on `window.markdown` through which tests draw the component in a real page and
 * see what it caused. The clipboard, `window.open` and the host's file reading are replaced by
 * functions that write into one shared list, `told`, as do the component's callbacks. Calls of
 * `show` update the same React root until `clear` removes it, just as a growing text would.
 */
import { StrictMode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import type { DesktopApi } from '#bridge/contract.ts';
import { getPageTabStore, selectSessionPreview } from '#page/foundation/tabs/page-tab-store.ts';
import { MarkdownLinks } from '#page/shell/markdown-links.tsx';
import { HostProvider } from '../../foundation/host.tsx';
import '#page/foundation/texts/translation.ts';
import '../../styles.css';
import { MarkDown, type MarkDownProps } from './markdown.tsx';

/** What the tests and the benchmark do in the page. */
export interface MarkdownScreen {
  /** Draws the properties in place of the last ones. */
  show(properties: MarkDownProps, withHost?: boolean): void;
  /** An empty page, as if nothing had been shown before. */
  clear(): void;
  /** The calls of the callbacks, and the files that were read. */
  told: string[];
  /** The paths and addresses that the preview shows. */
  previews(): (string | undefined)[];
}

const told: string[] = [];
const files: Record<string, string> = {
  '/notes/my hills.png': 'data:image/png;base64,aGlsbHM=',
};
/**
 * The cast hides that this is only a part of the host's interface.
 */
const desktopApi = {
  async readFileAsDataUrl(path: string) {
    told.push(`read ${path}`);
    const address = files[path];
    if (!address) throw new Error('There is no such file');
    return address;
  },
} as DesktopApi;

Object.assign(navigator.clipboard, {
  writeText: async (text: string) => void told.push(`copied ${text}`),
});
window.open = (address) => {
  told.push(`opened ${address}`);
  return null;
};

let root: Root | undefined;
const screen: MarkdownScreen = {
  show(properties, withHost = true) {
    const drawing = (
      <StrictMode>
        <HostProvider host={withHost ? { desktopApi } : {}}>
          <MemoryRouter>
            <MarkdownLinks>
              <MarkDown
                {...properties}
                onTyping={() => told.push('typed')}
                onMarkdownRenderComplete={() => told.push('complete')}
              />
            </MarkdownLinks>
          </MemoryRouter>
        </HostProvider>
      </StrictMode>
    );
    // The root is kept between calls, so that the next text updates the drawn one instead of
    // replacing it.
    root ??= createRoot(document.body.appendChild(document.createElement('div')));
    // Without this, React could draw later, and `show` would return before the new elements are in
    // the page.
    flushSync(() => root?.render(drawing));
  },
  clear() {
    root?.unmount();
    root = undefined;
    document.body.replaceChildren();
    // Emptied in place, because `screen.told` is the same array.
    told.length = 0;
    // The previews live in this store rather than in the React tree, so unmounting doesn't remove
    // them.
    getPageTabStore().removeSessionPreviewProject('project');
    getPageTabStore().setSessionPreviewProject('project');
    getPageTabStore().setActiveWorkspaceTab('project');
  },
  told,
  previews: () =>
    selectSessionPreview(getPageTabStore()).tabs.map((tab) => {
      if (tab.type === 'file') return tab.file?.path;
      return tab.type === 'browser' ? tab.url : undefined;
    }),
};
Object.assign(window, { markdown: screen });
