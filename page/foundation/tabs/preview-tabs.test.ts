/*
 * Checks how a file's name and type are derived from its path, and which tab titles follow the
 * language.
 */
import { expect, test } from 'vitest';
import { i18n } from '../texts/translation.ts';
import { makePreviewTabOfType, previewFileAt, shownTabTitle } from './preview-tabs.ts';

test('a file to preview has the name and the type of its path', () => {
  expect(previewFileAt('C:\\a\\Report.MD')).toEqual({
    name: 'Report.MD',
    path: 'C:\\a\\Report.MD',
    type: 'md',
  });
  // The type comes from the shown name, so "Secrets" gives none.
  expect(previewFileAt('/a/.env', 'Secrets')).toEqual({ name: 'Secrets', path: '/a/.env' });
});

test('tabs are called what the current language calls them, unless they have names of their own', async () => {
  const terminal = makePreviewTabOfType('terminal', null);
  const page = {
    ...makePreviewTabOfType('browser', null),
    url: 'https://a.test/',
    title: 'a.test',
  };
  // Both tabs exist before the switch, so the Russian name can't be the title stored in the
  // terminal tab.
  await i18n.changeLanguage('ru');
  expect([terminal, page].map(shownTabTitle)).toEqual(['Терминал', 'a.test']);
});
