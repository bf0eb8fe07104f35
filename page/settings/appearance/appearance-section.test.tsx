// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { translate } from '#page/foundation/texts/translation.ts';
import { showComponents } from '#page/testing/components.ts';
import { AppearanceSettingsSection } from './appearance-section.tsx';

// Normalizing would turn this text into #ab2233. Finding the capitals unchanged shows that the
// field keeps the user's own spelling even once it is a complete, valid colour.
test('a colour stays as it was typed, so that the caret stays in its place', async () => {
  const { render, type } = showComponents();
  await render(<AppearanceSettingsSection />);
  const label = translate('setting.theme-accent');
  const field = document.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`);
  await type(field, '#AB2233');
  expect(field?.value).toBe('#AB2233');
});
