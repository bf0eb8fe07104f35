/*
 * Holds the text of a browser tab's address field and opens that text in the tab or outside it.
 * Both ways first normalize the text, and stop with an error below the field if that fails. The
 * text stays the user's own until `reset` is called, after which it follows the tab's address
 * again.
 */
import { type ChangeEvent, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useHost } from '#page/foundation/host.tsx';
import { normalizeBrowserUrl } from '#page/foundation/tabs/browser-address.ts';
import { getPageTabStore } from '#page/foundation/tabs/page-tab-store.ts';
import type { BrowserTab } from '#page/foundation/tabs/preview-tabs.ts';
import { previewViews } from '#page/foundation/tabs/preview-views.ts';

/** The address of a browser tab: the page's own, or what the user is typing. */
export function useAddressField({ id, url, webviewId, navigation }: BrowserTab) {
  const { t } = useTranslation();
  const { desktopApi } = useHost();
  const [typed, setTyped] = useState<string | null>(null);
  const [error, setError] = useState('');
  // Only null falls back to the page's address. An emptied field is '' and stays empty.
  const text = typed ?? url;
  // What went wrong with the last page says nothing about the next one.
  useEffect(() => {
    if (navigation.isLoading) setError('');
  }, [navigation.isLoading]);

  function readAddress(): string | null {
    const address = normalizeBrowserUrl(text);
    setError(address.ok ? '' : address.error);
    return address.ok ? address.url : null;
  }

  async function open(): Promise<void> {
    const address = readAddress();
    if (!address) return;
    setTyped(address);
    const view = previewViews.get(webviewId);
    // A view loads the address itself. Without one, the address is put into the tab in the store,
    // and an ordinary browser also opens a window.
    if (desktopApi && view) {
      try {
        await view.load(address);
      } catch (failure) {
        const message = failure instanceof Error ? failure.message : '';
        setError(message || t('layout.browser-unable-to-open-url'));
      }
      return;
    }
    getPageTabStore().updateBrowserPreviewTab(id, { url: address });
    if (!desktopApi) openInNewWindow(address);
  }

  async function openExternally(): Promise<void> {
    const address = readAddress();
    if (!address) return;
    if (!desktopApi) return openInNewWindow(address);
    const answer = await desktopApi.openExternal(address);
    if (!answer.success) setError(answer.error || t('layout.browser-unable-to-open-url'));
  }

  return {
    text,
    error,
    open,
    openExternally,
    field: {
      value: text,
      // Focus pins the address shown, so a page that loads meanwhile can't replace it. Text
      // already typed is kept when the focus comes back from the button.
      onFocus: () => setTyped((was) => was ?? url),
      onChange(event: ChangeEvent<HTMLInputElement>) {
        setTyped(event.target.value);
        setError('');
      },
    },
    /** Shows the page's address again. */
    reset() {
      setTyped(null);
      setError('');
    },
  };
}

function openInNewWindow(address: string): void {
  window.open(address, '_blank', 'noopener,noreferrer');
}
