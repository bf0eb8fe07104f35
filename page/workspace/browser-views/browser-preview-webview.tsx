import {
  type CSSProperties,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { PREVIEW_VIEW_EVENTS, type PreviewViewState } from '#bridge/preview-view.ts';
import type { Rectangle } from '#bridge/records.ts';
import { useHost } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { BrowserTab } from '#page/foundation/tabs/preview-tabs.ts';
import { previewViews } from '#page/foundation/tabs/preview-views.ts';
import { translate } from '#page/foundation/texts/translation.ts';

const WEBVIEW_FADE_MS = 160;

/** A hidden page keeps running, at a size that pages are designed for. */
const PARKED_WEBVIEW_STYLE: CSSProperties = {
  position: 'fixed',
  left: -10_000,
  top: 0,
  width: 1024,
  height: 640,
  visibility: 'hidden',
  pointerEvents: 'none',
};

function shownWebviewStyle({ x, y, width, height }: Rectangle, isOpaque: boolean): CSSProperties {
  return {
    position: 'fixed',
    left: x,
    top: y,
    width,
    height,
    zIndex: 30,
    borderRadius: 12,
    overflow: 'hidden',
    opacity: isOpaque ? 1 : 0,
    transition: `opacity ${WEBVIEW_FADE_MS}ms ease`,
  };
}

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
  const phase = usePhase(visible && viewport !== null);
  const [place, setPlace] = useState(viewport);
  // It stays in place while it fades out.
  if (viewport && viewport !== place) setPlace(viewport);
  usePreviewView(element, projectId, tab);
  const isParked = phase === 'parked' || !place;
  return (
    <div
      ref={element}
      style={isParked ? PARKED_WEBVIEW_STYLE : shownWebviewStyle(place, phase === 'shown')}
    />
  );
}

/** The view only moves while it is invisible. */
function usePhase(isShown: boolean): 'parked' | 'faded' | 'shown' {
  const [phase, setPhase] = useState<'parked' | 'faded' | 'shown'>('parked');
  useEffect(() => {
    if (!isShown) {
      setPhase((before) => (before === 'parked' ? before : 'faded'));
      const timer = setTimeout(setPhase, WEBVIEW_FADE_MS, 'parked');
      return () => clearTimeout(timer);
    }
    setPhase('faded');
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => setPhase('shown'));
    });
    return () => cancelAnimationFrame(frame);
  }, [isShown]);
  return phase;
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
