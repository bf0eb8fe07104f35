// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Host, HostProvider } from '#page/foundation/host.tsx';
import {
  getPageTabStore,
  selectSessionPreview,
  usePageTabStore,
} from '#page/foundation/tabs/page-tab-store.ts';
import type { BrowserTab } from '#page/foundation/tabs/preview-tabs.ts';
import { previewViews } from '#page/foundation/tabs/preview-views.ts';
import { writeInto } from '#page/testing/components.ts';
import { BrowserPreviewTab } from './browser-preview-tab.tsx';

/**
 * Answers with a failure, so that a test can look for its message in the tab.
 */
const openExternal = vi.fn(async () => ({ success: false, error: 'No browser' }));
/**
 * The cast hides that the rest of the host is absent. A component that called another function of
 * the desktop would fail here.
 */
const DESKTOP = { desktopApi: { openExternal } } as unknown as Host;

let root: Root;
let container: HTMLElement;
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // jsdom has no ResizeObserver, and the tab creates one on the desktop. Empty methods are enough,
  // since the tests don't look at sizes.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );
  vi.stubGlobal('open', vi.fn());
  getPageTabStore().setSessionPreviewProject('p');
  getPageTabStore().openPreviewTab('browser');
  container = document.body.appendChild(document.createElement('div'));
  root = createRoot(container);
});
afterEach(async () => {
  // Unmounting comes first, so that the effects' cleanups run before the project is taken out of
  // the store.
  await act(async () => root.unmount());
  getPageTabStore().removeSessionPreviewProject('p');
  // The views are shared by all tests in the file. One left behind could still be found by a later
  // test.
  previewViews.clear();
  container.remove();
});

const tabOf = () => selectSessionPreview(getPageTabStore()).tabs[0] as BrowserTab;
const field = () => container.querySelector('input') as HTMLInputElement;
const external = () => container.querySelector('[aria-label="Open externally"]') as HTMLElement;

/**
 * Reads the tab from the store, so that a change made there by a test reaches the component as a
 * new prop.
 */
function Tab() {
  const [tab] = usePageTabStore(selectSessionPreview).tabs;
  return <BrowserPreviewTab tab={tab as BrowserTab} viewportSettled />;
}

function show(host: Host): Promise<void> {
  return act(async () =>
    root.render(
      <HostProvider host={host}>
        <Tab />
      </HostProvider>,
    ),
  );
}

async function type(text: string): Promise<void> {
  await act(async () => {
    // The field must really have the focus, or a later `blur()` would fire no event and the text
    // would not be reset.
    field().focus();
    writeInto(field(), text);
  });
}

const submit = () => act(async () => container.querySelector('form')?.requestSubmit());

test("a page that has loaded doesn't replace what the user is typing", async () => {
  await show(DESKTOP);
  await type('exa');
  const url = 'https://old.test/';
  await act(async () => getPageTabStore().updateBrowserPreviewTab(tabOf().id, { url }));
  expect(field().value).toBe('exa');
  // The focus goes nowhere, which counts as leaving the form, so the field shows the tab's address
  // again.
  await act(async () => field().blur());
  expect(field().value).toBe(url);
});

test("an address is opened in the tab's page, or in a new one", async () => {
  await show(DESKTOP);
  await type('ftp://x.test');
  await submit();
  expect(container.textContent).toContain('Only HTTP and HTTPS URLs are supported');
  expect(tabOf().url).toBe('');
  await type('localhost:80/a');
  await submit();
  // Port 80 is the default for HTTP and is dropped from the address. No view is registered yet, so
  // the address has gone into the store.
  expect(tabOf().url).toBe('http://localhost/a');

  const load = vi.fn(async () => {
    throw new Error('Too many pages');
  });
  // From here on the tab has a view, so the next address goes to its `load` and the failure is
  // shown as the error.
  previewViews.set(tabOf().webviewId, { load } as never);
  await type('b.test');
  await submit();
  expect(load).toHaveBeenCalledWith('https://b.test/');
  expect(container.textContent).toContain('Too many pages');

  // The error is cleared when `isLoading` turns true, so the change has to go through the store as
  // a real navigation would.
  const navigation = { ...tabOf().navigation, isLoading: true };
  await act(async () => getPageTabStore().updateBrowserPreviewTab(tabOf().id, { navigation }));
  expect(container.textContent).not.toContain('Too many pages');
});

test('the button beside the field opens what is typed in it', async () => {
  await show(DESKTOP);
  await type('a.test');
  await act(async () => {
    // The focus moves to a button inside the same form. That isn't leaving it, so the typed text
    // is still there for the click.
    external().focus();
    external().click();
  });
  expect(openExternal).toHaveBeenCalledWith('https://a.test/');
  expect(container.textContent).toContain('No browser');
});

test('an ordinary browser shows the page in a window of its own', async () => {
  // A host without `desktopApi` stands for an ordinary browser.
  await show({});
  await type('a.test');
  await submit();
  expect(open).toHaveBeenCalledWith('https://a.test/', '_blank', 'noopener,noreferrer');
  expect(tabOf().url).toBe('https://a.test/');
});

test('only a tab that the user has just opened takes the keyboard', async () => {
  await show(DESKTOP);
  expect(document.activeElement).toBe(field());

  // As after a reload, or when another session is opened.
  await act(async () => root.render(null));
  getPageTabStore().setSessionPreviewProject(null);
  getPageTabStore().setSessionPreviewProject('p');
  await show(DESKTOP);
  // The field is empty again and asks for the focus just as before, but this time it must not get
  // it.
  expect(document.activeElement).toBe(document.body);

  // The tab takes a while to be shown, and the user types elsewhere meanwhile.
  await act(async () => root.render(null));
  getPageTabStore().addChooserPreviewTab();
  getPageTabStore().selectSessionPreviewTab(tabOf().id);
  // The key press has to fall between selecting the tab and rendering it, since that is the moment
  // under test.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
  await show(DESKTOP);
  expect(document.activeElement).toBe(document.body);
});
