/*
 * Shows the address field and the navigation buttons of a browser tab above an area that stays
 * empty on the desktop once the tab has an address. The page itself is no child of that area: its
 * position is reported to the tab store instead, and the buttons act on the view registered under
 * the tab's `webviewId`. What the view does comes back through the `tab` prop, as its address and
 * navigation state. Without the desktop, or without an address, a notice fills the area.
 */
import { ArrowLeft, ArrowRight, ExternalLink, Globe, RotateCw } from 'lucide-react';
import { type RefObject, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { BrowserTab } from '#page/foundation/tabs/preview-tabs.ts';
import { previewViews } from '#page/foundation/tabs/preview-views.ts';
import { TooltipButton } from '#page/kit/components/icon-button.tsx';
import { Input } from '#page/kit/components/input.tsx';
import { PaneNotice } from '../viewers/pane-notice.tsx';
import { useAddressField } from './address-field.ts';
import { takeFocus } from './take-focus.ts';

interface Props {
  tab: BrowserTab;
  /** The panel has reached its final place. */
  viewportSettled: boolean;
}

/** The controls of a web page, and the place that the page is painted over. */
export function BrowserPreviewTab({ tab, viewportSettled }: Props) {
  const { t } = useTranslation();
  const isDesktop = useHost().desktopApi !== undefined;
  const area = useRef<HTMLDivElement>(null);
  // Waits until the panel has settled, because a ResizeObserver tells of a new size but not of a
  // new position. An area measured while the panel still moves could stay wrong.
  usePageViewport(area, isDesktop && viewportSettled);
  const { text, error, field, open, openExternally, reset } = useAddressField(tab);
  const { canGoBack, canGoForward, isLoading } = tab.navigation;
  // Looked up on each click, since a view that is registered later causes no render by itself.
  // Without a view the buttons do nothing.
  const view = () => previewViews.get(tab.webviewId);
  return (
    <>
      <div className="flex shrink-0 items-center gap-1 px-2 pb-2">
        <TooltipButton
          label={t('layout.browser-back')}
          disabled={!isDesktop || !canGoBack}
          onClick={() => view()?.back()}
        >
          <ArrowLeft aria-hidden className="rtl:-scale-x-100" />
        </TooltipButton>
        <TooltipButton
          label={t('layout.browser-forward')}
          disabled={!isDesktop || !canGoForward}
          onClick={() => view()?.forward()}
        >
          <ArrowRight aria-hidden className="rtl:-scale-x-100" />
        </TooltipButton>
        <TooltipButton
          label={t('layout.browser-reload')}
          disabled={!isDesktop || !tab.url}
          onClick={() => view()?.reload()}
        >
          <RotateCw aria-hidden className={isLoading ? 'motion-safe:animate-spin' : ''} />
        </TooltipButton>
        {/* The button takes what is typed, so the field keeps it on the way there. */}
        <form
          className="flex min-w-0 flex-1 items-center gap-1"
          onBlur={(event) => !event.currentTarget.contains(event.relatedTarget) && reset()}
          onSubmit={(event) => {
            // Otherwise the browser would submit the form itself and load the whole application
            // anew.
            event.preventDefault();
            void open();
          }}
        >
          <div className="min-w-0 flex-1">
            <Input
              ref={focusEmpty}
              {...field}
              size="sm"
              aria-label={t('layout.browser-url-placeholder')}
              placeholder={t('layout.browser-url-placeholder')}
              aria-invalid={error !== ''}
              spellCheck={false}
            />
          </div>
          <TooltipButton
            label={t('layout.browser-open-external')}
            disabled={!text}
            onClick={() => void openExternally()}
          >
            <ExternalLink aria-hidden />
          </TooltipButton>
        </form>
      </div>
      {error && (
        <p role="alert" className="shrink-0 px-4 pb-2 text-ds-error-text text-ds-text-meta">
          {error}
        </p>
      )}
      <div
        ref={area}
        className="mx-2 mb-2 flex min-h-0 flex-1 flex-col rounded-[12px] bg-ds-neutral-default-default"
      >
        {!(tab.url && isDesktop) && (
          <PaneNotice icon={Globe}>
            {t(tab.url ? 'layout.browser-desktop-only' : 'layout.browser-blank')}
          </PaneNotice>
        )}
      </div>
    </>
  );
}

/** A new tab begins with its address. */
function focusEmpty(field: HTMLInputElement | null): void {
  // As a ref this runs when the field is attached, not on later renders, because the function
  // stays the same. An inline function would ask for the focus again after each render.
  if (field?.value === '') takeFocus(field);
}

/** Reports the area in which the web page is shown, until the tab is left. */
function usePageViewport(area: RefObject<HTMLElement | null>, isActive: boolean): void {
  useEffect(() => {
    const element = area.current;
    // While inactive nothing is reported, not even null.
    if (!element || !isActive) return;
    const { setPreviewBrowserViewport } = getPageTabStore();
    const report = () => {
      // Measured from the window's top left corner, not from the panel.
      const { left, top, width, height } = element.getBoundingClientRect();
      setPreviewBrowserViewport({ x: left, y: top, width, height });
    };
    report();
    const sizes = new ResizeObserver(report);
    sizes.observe(element);
    // A window that changes its size can move the area without resizing it, which the observer
    // would miss.
    window.addEventListener('resize', report);
    return () => {
      sizes.disconnect();
      window.removeEventListener('resize', report);
      // Null says that there is no area any more. This also runs when `isActive` turns false, not
      // only when the tab is left.
      setPreviewBrowserViewport(null);
    };
  }, [area, isActive]);
}
