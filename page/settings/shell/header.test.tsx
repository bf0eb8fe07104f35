// @vitest-environment jsdom
import { useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import type { SettingsSectionId } from '#page/foundation/settings-request.ts';
import { offerSettingsSections } from '#page/foundation/settings-sections.ts';
import { showComponents } from '#page/testing/components.ts';
import {
  SettingsHeaderActions,
  SettingsHeaderProvider,
  SettingsSectionHeader,
  useSettingsHeader,
} from './header.tsx';
import { settingsNavigation } from './navigation.ts';

/** A section that shows one of its details. It stays for a moment when another one is chosen. */
function Models() {
  // The setter is the provider's own state setter and returns nothing, so this effect has no
  // cleanup. The override stays until the provider drops it, and the effect doesn't run again when
  // the active section changes.
  const { setHeaderOverride } = useSettingsHeader();
  useEffect(() => setHeaderOverride({ title: 'A model', onBack() {} }), [setHeaderOverride]);
  return <SettingsHeaderActions>Add a model</SettingsHeaderActions>;
}

test("the next section's header has no title or actions of the last one", async () => {
  const { render } = showComponents();
  // Renders the same tree each time, so `Models` stays mounted across the change like a section
  // that is still leaving.
  const show = (activeSection: SettingsSectionId) =>
    render(
      <SettingsHeaderProvider activeSection={activeSection}>
        <SettingsSectionHeader activeSection={activeSection} />
        <Models />
      </SettingsHeaderProvider>,
    );
  await show('models');
  // The back button adds no text here, as its name is only in `aria-label`.
  expect(document.body.textContent).toBe('A modelAdd a model');
  expect(document.activeElement?.textContent).toBe('A model');
  expect(document.querySelector('button')?.getAttribute('aria-label')).toBe('Back');
  await show('memory');
  // `Models` still remembers 'models' as its own section, so its actions are left out while
  // 'memory' is active.
  expect(document.body.textContent).toBe('Memory');
  expect(document.querySelector('button')).toBeNull();
});

test('the navigation lists only available sections, and no empty groups', () => {
  // With a loader for 'cookies' alone, the groups 'global' and 'settings' end up empty and are
  // dropped.
  offerSettingsSections({ cookies: vi.fn() });
  const groups = settingsNavigation().map(({ scope, items }) => [scope, items.map(({ id }) => id)]);
  expect(groups).toEqual([['device', ['cookies']]]);
});
