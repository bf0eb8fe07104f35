/*
 * Describes the app's commands in one table: their menu label, their keys, and whether the menu
 * binds those keys. Values may differ between macOS and the other platforms, and `menuEntry`
 * settles that choice and fills in the defaults. Labels are keys into the menu texts, not the
 * texts themselves, and keys stay in the notation with "Mod", so the caller still has to translate
 * both.
 */
import type { AppCommandId } from './app-commands.ts';
import type { MenuLabel } from './menu-texts/index.ts';
import type { DesktopPlatform } from './records.ts';

/**
 * A plain value holds everywhere. With a pair, one side is chosen: full screen has "Ctrl+Mod+F" on
 * macOS and "F11" elsewhere.
 */
type PerPlatform<Value> = Value | { mac: Value; other: Value };

/**
 * What an entry leaves out has a meaning: its keys are bound, and it isn't only for developers.
 */
interface MenuEntry {
  /** Absent for a shortcut without a menu item. */
  label?: PerPlatform<MenuLabel>;
  /** For example "Mod+Shift+T"; "Mod" is ⌘ on macOS and Ctrl elsewhere. */
  keys?: PerPlatform<string>;
  /** False when the page or the browser handles the shortcut, depending on the focus. */
  bindsKeys?: PerPlatform<boolean>;
  /** Only shown to developers. */
  developer?: boolean;
}

/**
 * Every command with a menu item or a shortcut, for the native menu and the page's list of
 * shortcuts.
 */
const MENU_TABLE = {
  'navigate-home': { keys: 'Mod+Shift+H' },
  'open-settings': { label: 'settings', keys: 'Mod+,' },
  'keyboard-shortcuts': { label: 'keyboardShortcuts', keys: 'Mod+/' },
  'report-bug': { label: 'reportBug' },
  'global-search': { keys: 'Mod+K', bindsKeys: false },
  'toggle-workspace-sidebar': { keys: 'Mod+B', bindsKeys: { mac: true, other: false } },
  'save-point': { keys: 'Mod+S', bindsKeys: false },

  'navigate-workspace': { keys: 'Mod+1' },
  'navigate-files': { keys: 'Mod+2' },
  'navigate-scheduled': { keys: 'Mod+3' },
  'navigate-dispatch': { keys: 'Mod+4' },
  'navigate-configuration': { keys: 'Mod+5' },
  'new-project': {
    label: 'newProject',
    keys: 'Mod+N',
    bindsKeys: { mac: true, other: false },
  },

  'toggle-timeline-view': { keys: 'Mod+Shift+T' },
  'toggle-preview-panel': { keys: 'Mod+Shift+P' },
  'open-preview-browser': { keys: 'Mod+Shift+B' },
  'open-preview-terminal': { keys: 'Mod+Shift+J' },
  'toggle-session-side-panel': { keys: 'Mod+Shift+L' },

  undo: { label: 'undo', keys: 'Mod+Z', bindsKeys: false },
  redo: { label: 'redo', keys: 'Mod+Shift+Z', bindsKeys: false },
  cut: { label: 'cut', keys: 'Mod+X', bindsKeys: false },
  copy: { label: 'copy', keys: 'Mod+C', bindsKeys: false },
  paste: { label: 'paste', keys: 'Mod+V', bindsKeys: false },
  'paste-match-style': { label: 'pasteAndMatchStyle', keys: 'Mod+Shift+V', bindsKeys: false },
  'select-all': { label: 'selectAll', keys: 'Mod+A', bindsKeys: false },

  'close-window': {
    label: 'closeWindow',
    keys: 'Mod+W',
    bindsKeys: { mac: true, other: false },
  },
  'full-screen': { label: 'toggleFullScreen', keys: { mac: 'Ctrl+Mod+F', other: 'F11' } },
  minimize: { label: 'minimize', keys: 'Mod+M' },
  zoom: { label: 'zoom' },
  'bring-all-to-front': { label: 'bringAllToFront' },
  quit: { label: { mac: 'quit', other: 'exit' }, keys: 'Mod+Q' },

  about: { label: 'about' },
  services: { label: 'services' },
  hide: { label: 'hide', keys: 'Mod+H' },
  'hide-others': { label: 'hideOthers', keys: 'Alt+Mod+H' },
  'show-all': { label: 'showAll' },
  'repository-page': { label: 'github' },
  reload: { label: 'reload', developer: true },
  'toggle-developer-tools': { label: 'toggleDeveloperTools', developer: true },
  'inspect-element': { label: 'inspectElement', developer: true },
} as const satisfies Record<AppCommandId, MenuEntry> & Record<string, MenuEntry>;

/**
 * The table's `as const` keeps this a union of the exact names. Its `satisfies` demands an entry
 * for each `AppCommandId` and also permits further names.
 */
export type MenuCommandId = keyof typeof MENU_TABLE;

/** Returns the table's entry for one platform. */
export function menuEntry(id: MenuCommandId, platform: DesktopPlatform) {
  // The annotation widens the entry, since fields that it leaves out couldn't be read from its
  // exact type. As `bindsKeys` defaults to true even for an entry without keys, such as
  // "report-bug", it only means something together with `keys`.
  const { label, keys, bindsKeys = true, developer = false }: MenuEntry = MENU_TABLE[id];
  // Settles one field for the platform. Plain values are never objects, which is how a pair is
  // told apart; a missing label or missing keys stay undefined.
  function here<Value extends string | boolean | undefined>(value: PerPlatform<Value>): Value {
    if (typeof value !== 'object') return value;
    return platform === 'darwin' ? value.mac : value.other;
  }
  // For "close-window", `bindsKeys` is true on macOS and false elsewhere, but "Mod+W" is returned
  // on both, so the shortcut can be listed even where the menu doesn't bind it.
  return { label: here(label), keys: here(keys), bindsKeys: here(bindsKeys), developer };
}
