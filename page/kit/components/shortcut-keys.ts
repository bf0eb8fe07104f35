/*
 * Turns the key combination of a menu command into the text shown on a platform. `findShortcut`
 * splits and translates the keys, and `formatShortcutKeys` joins them.
 */
import { type MenuCommandId, menuEntry } from '#bridge/menus-and-shortcuts.ts';
import type { DesktopPlatform } from '#bridge/records.ts';

const MAC_SYMBOLS: Record<string, string> = { Mod: '⌘', Shift: '⇧', Ctrl: '⌃', Alt: '⌥' };
/**
 * Holds symbols, not names such as "Shift", because formatting sees keys that are already
 * translated.
 */
const MAC_MODIFIERS = new Set(['⌘', '⌃', '⇧']);

export function getEnterKeyLabel(platform: DesktopPlatform): string {
  return platform === 'darwin' ? 'Return' : 'Enter';
}

export function getShortcutsDialogKeyLabel(platform: DesktopPlatform): string {
  // Gives an empty string when the command has no keys.
  return formatShortcutKeys(findShortcut(platform, 'keyboard-shortcuts')?.keys ?? []);
}

/** The keys of a command, each as it is written on the platform. */
export function findShortcut(
  platform: DesktopPlatform,
  id: MenuCommandId,
): { id: MenuCommandId; keys: string[] } | undefined {
  // "Mod+Shift+H" becomes ⌘, ⇧ and H on the Mac, and Ctrl, Shift and H elsewhere.
  const { keys } = menuEntry(id, platform);
  if (!keys) return undefined;
  return { id, keys: keys.split('+').map((key) => keySymbol(platform, key)) };
}

function keySymbol(platform: DesktopPlatform, key: string): string {
  if (platform === 'darwin') return MAC_SYMBOLS[key] ?? key;
  return key === 'Mod' ? 'Ctrl' : key;
}

/** "⌘⇧H" or "Ctrl+Shift+H". */
export function formatShortcutKeys(keys: readonly string[]): string {
  return keys.join(keys.some((key) => MAC_MODIFIERS.has(key)) ? '' : '+');
}
