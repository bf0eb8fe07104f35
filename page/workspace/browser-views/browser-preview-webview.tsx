import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { PREVIEW_VIEW_EVENTS, type PreviewViewState } from '#bridge/preview-view.ts';
import type { Rectangle } from '#bridge/records.ts';
import { useHost } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { BrowserTab } from '#page/foundation/tabs/preview-tabs.ts';
import { previewViews } from '#page/foundation/tabs/preview-views.ts';
import { translate } from '#page/foundation/texts/translation.ts';

/** Shown, it fades in. */
const SHOWN_CLASS =
  'fixed z-30 overflow-hidden rounded-[12px] [transition:opacity_160ms_ease] starting:opacity-0';
/**
 * A hidden page keeps running, at a size that pages are designed for. It stays in its place while it fades
 * out.
 */
const PARKED_CLASS =
  'pointer-events-none invisible fixed top-0 left-[-10000px] h-[640px] w-[1024px] opacity-0 [transition:all_0s_160ms,opacity_160ms_ease]';

interface Props {
  projectId: string;
  tab: BrowserTab;
  visible: boolean;
  /** Null until the panel has been measured. */
  viewport: Rectangle | null;
}

/** The web page of one tab, positioned over the area that the panel reserves for it. */
export function BrowserPreviewWebview({ projectId, tab, visible, viewport }: Props) {
  const element = useRef<HTMLDivElement>(null);
  usePreviewView(element, projectId, tab);
  if (!visible || !viewport) return <div ref={element} className={PARKED_CLASS} />;
  const { x: left, y: top, width, height } = viewport;
  return <div ref={element} className={SHOWN_CLASS} style={{ left, top, width, height }} />;
}

function usePreviewView(
  element: RefObject<HTMLElement | null>,
  projectId: string,
  tab: BrowserTab,
): void {
  const { desktopApi } = useHost();
  const { i18n } = useTranslation();
  const { webviewId } = tab;
  const latest = useRef(tab);
  useLayoutEffect(() => {
    latest.current = tab;
  }, [tab]);

  useEffect(() => {
    if (!element.current || !desktopApi) return;
    // From here on, the view follows the element's position.
    const view = desktopApi.openPreviewView(element.current, latest.current.url);
    const reportState = () => {
      const { updateBrowserPreviewTabIn } = getPageTabStore();
      updateBrowserPreviewTabIn(projectId, latest.current.id, toTabChange(view.state));
    };
    const stopListening = PREVIEW_VIEW_EVENTS.map((event) => view.on(event, reportState));
    i18n.on('languageChanged', reportState);
    previewViews.set(webviewId, view);
    return () => {
      for (const stop of stopListening) stop();
      i18n.off('languageChanged', reportState);
      previewViews.delete(webviewId);
      view.close();
    };
  }, [element, desktopApi, i18n, projectId, webviewId]);
}

function toTabChange(state: PreviewViewState): Partial<BrowserTab> {
  const url = state.url.startsWith('about:') ? '' : state.url;
  const host = URL.canParse(url) && new URL(url).hostname;
  const title = state.title.trim() || host || translate('layout.new-tab');
  return { title, navigation: { ...state, url }, ...(url && { url }) };
}
