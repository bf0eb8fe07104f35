import { createPreviewBrowser, type PreviewBrowserOptions } from '#host/platform/index.ts';
import type { Service, ServiceContext } from './service.ts';

/** The browser views that the user can open next to a session. */
export function createPreviewViews(
  { notify }: Pick<ServiceContext, 'notify'>,
  options: Omit<PreviewBrowserOptions, 'onChanged'>,
): Service & { pageReloaded(): void; end(): Promise<void> } {
  const browser = createPreviewBrowser({
    ...options,
    onChanged: (...change) => notify('preview-view-changed', ...change),
  });
  return {
    operations: {
      'preview-view-load': browser.load,
      'preview-view-go': browser.go,
      'preview-view-place': browser.place,
      'preview-view-close': browser.close,
    },
    pageReloaded: browser.closeViews,
    end: browser.end,
  };
}
