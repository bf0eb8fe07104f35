import { expect, test } from 'vitest';
import { iconOf } from './missing-names.ts';

test.each([
  ['MuiBadge-badge MuiBadge-standard MuiBadge-anchorOriginTopRight css-1x2y3', ''],
  ['m_8d3afb97 mantine-ActionIcon-icon', ''],
  ['mdi notranslate v-theme--light v-icon v-icon--size-default', ''],
  ['inline-flex items-center rounded-md w-6 text-sm', ''],
  ['btn btn-icon fa-solid fa-trash fa-lg', 'fa-trash'],
  ['tabler-icon tabler-icon-mood-smile', 'tabler-icon-mood-smile'],
  ['lucide lucide-x', 'lucide-x'],
  ['mdi mdi-delete v-icon', 'mdi-delete'],
  ['Header_cartButton__3xYzA', 'Header_cartButton__3xYzA'],
  ['hamburger is-large', 'hamburger'],
])('a button with the classes "%s" has the icon "%s"', (names, icon) => {
  expect(iconOf([{ tag: 'span', attributes: { class: names } }])).toBe(icon);
});
