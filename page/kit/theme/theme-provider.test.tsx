// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#page/foundation/account/auth-store.ts';
import { resolveThemeSeed } from './contract.ts';
import { applyTheme } from './theme.ts';
import { ThemeProvider } from './theme-provider.tsx';

// This DOM takes ten seconds for the four thousand variables of a theme.
vi.mock('./theme.ts', () => ({ applyTheme: vi.fn() }));

let root: Root;
/**
 * What the stubbed media query reports; a test changes it and then calls the listeners.
 */
let systemIsDark: boolean;
/**
 * Filled and emptied by the stub below, so it shows which subscriptions are still open.
 */
const listeners = new Set<() => void>();
const page = document.documentElement;

/** Of the theme that the page was last drawn in. */
function background(): string | undefined {
  // Before the first call there is no `lastCall`, and the empty array makes all three undefined.
  const [contract, element, catalog] = vi.mocked(applyTheme).mock.lastCall ?? [];
  if (!contract || element !== page) return undefined;
  return resolveThemeSeed(contract.mode, contract.themeId, catalog).seed.background;
}

// The stubs and the fresh store must be in place before the render, which reads both.
beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  systemIsDark = false;
  vi.stubGlobal('matchMedia', (query: string) => ({
    // A getter, so that an object handed out earlier also sees a later change of `systemIsDark`.
    get matches() {
      return query.includes('dark') && systemIsDark;
    },
    addEventListener: (_: string, listener: () => void) => listeners.add(listener),
    removeEventListener: (_: string, listener: () => void) => listeners.delete(listener),
  }));
  localStorage.clear();
  // `true` replaces the whole state; merging would keep extra members from an earlier test.
  authStore.setState(authStore.getInitialState(), true);
  root = createRoot(document.createElement('div'));
  await act(() => root.render(<ThemeProvider>page</ThemeProvider>));
});

afterEach(async () => {
  await act(() => root.unmount());
  // Checked after unmounting: a listener still here is one that the component failed to remove.
  expect(listeners.size).toBe(0);
  vi.unstubAllGlobals();
});

test('follows the system when the user wants that', async () => {
  expect([page.dataset.theme, background()]).toEqual(['light', '#faf7f6']);

  await act(() => authStore.getState().setAppearanceMode('system'));
  expect(page.dataset.theme).toBe('light');
  // The value changes before the listeners run, because they read it again when called.
  await act(() => {
    systemIsDark = true;
    for (const listener of listeners) listener();
  });
  expect([page.dataset.theme, page.dataset.themeMode]).toEqual(['dark', 'system']);
  expect([page.style.colorScheme, background()]).toEqual(['dark', '#1f1f1f']);
  // The setting stays "system", while the store also learns which mode that currently means.
  expect(authStore.getState().appearance).toBe('dark');
});

test("draws the user's own colours, in the mode that they are for", async () => {
  // Saved for light only, under the id of a built-in theme. Light must show these colours and dark
  // the built-in ones: `#2d2d2b`, not the default theme's `#1f1f1f`.
  const seed = { accent: '#112233', background: '#fffff0', ink: '#000000' };
  await act(() => {
    const store = authStore.getState();
    store.upsertCustomThemeTemplate('light', 'claw', seed);
    store.setColorThemeForMode('light', 'claw');
    store.setColorThemeForMode('dark', 'claw');
  });
  expect([page.dataset.colorTheme, background()]).toEqual(['claw', '#fffff0']);
  await act(() => authStore.getState().setAppearanceMode('dark'));
  expect(background()).toBe('#2d2d2b');
});

test('keeps one catalogue while the themes in it are the same', async () => {
  await act(() => authStore.getState().setThemeContrast(60));
  await act(() => authStore.getState().setThemeContrast(70));
  // One call for each contrast; earlier renders have added calls before them.
  const catalogs = vi
    .mocked(applyTheme)
    .mock.calls.slice(-2)
    .map(([, , catalog]) => catalog);
  // Compares identity, because `getCompiledTheme` keeps its cache by catalogue object and an equal
  // copy would miss it.
  expect(catalogs[0]).toBe(catalogs[1]);
});

test('saves the background for the next start', async () => {
  await act(() => authStore.getState().setAppearanceMode('dark'));
  // If nothing was saved, `JSON.parse` throws on the empty text and the test fails.
  expect(JSON.parse(localStorage.getItem('quelix-first-paint') ?? '')).toEqual({
    mode: 'dark',
    light: '#faf7f6',
    dark: '#1f1f1f',
  });
});
