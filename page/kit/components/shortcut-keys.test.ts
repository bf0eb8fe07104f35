/*
 * Checks on three platforms how shortcuts and the Enter key are written, and that a command
 * without keys yields no shortcut.
 */
import { expect, test } from 'vitest';
import {
  findShortcut,
  formatShortcutKeys,
  getEnterKeyLabel,
  getShortcutsDialogKeyLabel,
} from './shortcut-keys.ts';

test.each([
  ['darwin', '⌘⇧H', '⌃⌘F', '⌘/', 'Return'],
  ['win32', 'Ctrl+Shift+H', 'F11', 'Ctrl+/', 'Enter'],
  ['linux', 'Ctrl+Shift+H', 'F11', 'Ctrl+/', 'Enter'],
] as const)('%s writes keys its own way', (platform, home, fullScreen, shortcuts, enter) => {
  // A missing shortcut becomes an empty string here, so the comparison fails with a readable
  // difference instead of an exception.
  const written = (id: 'navigate-home' | 'full-screen') =>
    formatShortcutKeys(findShortcut(platform, id)?.keys ?? []);
  expect(written('navigate-home')).toBe(home);
  expect(written('full-screen')).toBe(fullScreen);
  expect(getShortcutsDialogKeyLabel(platform)).toBe(shortcuts);
  expect(getEnterKeyLabel(platform)).toBe(enter);
  expect(findShortcut(platform, 'report-bug')).toBeUndefined();
});
