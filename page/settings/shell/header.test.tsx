// @vitest-environment jsdom
import { act, useEffect } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SettingsSectionId } from '#page/foundation/settings-request.ts';
import { offerSettingsSections } from '#page/foundation/settings-sections.ts';
import '#page/foundation/texts/translation.ts';
import {
  SettingsHeaderActions,
  SettingsHeaderProvider,
  SettingsSectionHeader,
  useSettingsHeader,
} from './header.tsx';
import { settingsNavigation } from './navigation.ts';

let page: HTMLElement;
let root: ReturnType<typeof createRoot>;
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }));
  page = document.body.appendChild(document.createElement('div'));
  root = createRoot(page);
});
afterEach(async () => {
  await act(() => root.unmount());
  page.remove();
  vi.unstubAllGlobals();
});

/** A section that shows one of its details. It stays for a moment when another one is chosen. */
function Models() {
  const { setHeaderOverride } = useSettingsHeader();
  useEffect(() => setHeaderOverride({ title: 'A model', onBack() {} }), [setHeaderOverride]);
  return <SettingsHeaderActions>Add a model</SettingsHeaderActions>;
}

const show = (activeSection: SettingsSectionId) =>
  act(() =>
    root.render(
      <SettingsHeaderProvider activeSection={activeSection}>
        <SettingsSectionHeader activeSection={activeSection} />
        <Models />
      </SettingsHeaderProvider>,
    ),
  );

test("the next section's header has no title or actions of the last one", async () => {
  await show('models');
  expect(page.textContent).toBe('A modelAdd a model');
  expect(document.activeElement?.textContent).toBe('A model');
  expect(page.querySelector('button')?.getAttribute('aria-label')).toBe('Back');
  await show('memory');
  expect(page.textContent).toBe('Memory');
  expect(page.querySelector('button')).toBeNull();
});

test('the navigation lists only available sections, and no empty groups', () => {
  offerSettingsSections({ cookies: vi.fn() });
  const groups = settingsNavigation().map(({ scope, items }) => [scope, items.map(({ id }) => id)]);
  expect(groups).toEqual([['device', ['cookies']]]);
});
