/*
 * Checks the menu builder against real platform layouts and the native menu's handling of locale
 * changes and choices. `menuOn` builds a layout with fixed text options, and `draw` flattens its
 * items into short strings, so a whole menu can be compared as a list. Every action shares one
 * mock, and the native menu tests add mocks for showing a layout and for sending commands to the
 * page. Because those mocks are shared, their calls are cleared before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { APP_COMMAND_IDS } from '#bridge/app-commands.ts';
import type { LocaleCode } from '#bridge/menu-texts/index.ts';
import type { DesktopPlatform } from '#bridge/records.ts';
import type { MenuItem } from '#host/platform/index.ts';
import { buildMenu, createNativeMenu, type MenuAction } from './menu.ts';

/**
 * One mock stands behind every action, so a test can tell that the host acted, but not which
 * action ran.
 */
const act = vi.fn();
const everyAction: Record<MenuAction, () => void> = {
  'close-window': act,
  'full-screen': act,
  minimize: act,
  zoom: act,
  'bring-all-to-front': act,
  quit: act,
  about: act,
  services: act,
  hide: act,
  'hide-others': act,
  'show-all': act,
  'repository-page': act,
  reload: act,
  'toggle-developer-tools': act,
  'inspect-element': act,
};

/**
 * Defaults give a user who isn't a developer and a host that can do everything; a test overrides
 * just what it is about.
 */
function menuOn(platform: DesktopPlatform, { developer = false, actions = everyAction } = {}) {
  return buildMenu('en-US', { platform, developer, appName: 'Quelix', actions });
}

/**
 * Returns one line per item, with "―" where a group starts and keys in brackets where others handle
 * them.
 */
function draw(items: MenuItem[]): string[] {
  return items.map(({ label, keys, bindsKeys, startsGroup }) => {
    // An item without keys stays falsy here, so the filter below leaves no gap for it.
    const shownKeys = keys && (bindsKeys ? keys : `(${keys})`);
    return [startsGroup && '―', label, shownKeys].filter(Boolean).join(' ');
  });
}

test('the menus of macOS', () => {
  const drawn = menuOn('darwin').menus.map(({ label, items }) => [label, ...draw(items)]);
  expect(drawn).toEqual([
    [
      'Quelix',
      'About Quelix',
      '― Settings… Mod+,',
      '― Services',
      '― Hide Quelix Mod+H',
      'Hide Others Alt+Mod+H',
      'Show All',
      '― Quit Quelix Mod+Q',
    ],
    ['File', 'New session Mod+N', '― Close Window Mod+W'],
    [
      'Edit',
      'Undo (Mod+Z)',
      'Redo (Mod+Shift+Z)',
      '― Cut (Mod+X)',
      'Copy (Mod+C)',
      'Paste (Mod+V)',
      'Paste and Match Style (Mod+Shift+V)',
      'Select All (Mod+A)',
    ],
    ['View', 'Toggle Full Screen Ctrl+Mod+F'],
    ['Window', 'Minimize Mod+M', 'Zoom', '― Bring All to Front'],
    ['Help', 'Keyboard Shortcuts… Mod+/', '― Report a Bug…', 'Quelix on GitHub'],
  ]);
});

test('elsewhere, settings, exit and about are in other menus, and the page keeps its shortcuts', () => {
  const { menus, hiddenItems } = menuOn('linux');
  const [file, , view, window, help] = menus.map(({ items }) => draw(items));
  expect(file).toEqual([
    'New session (Mod+N)',
    '― Settings… Mod+,',
    '― Close Window (Mod+W)',
    'Exit Mod+Q',
  ]);
  expect(view).toEqual(['Toggle Full Screen F11']);
  expect(window).toEqual(['Minimize Mod+M']);
  expect(help?.at(-1)).toBe('― About Quelix');
  // This command has no place in the menus, but is still listed with its shortcut, which the page
  // handles on Linux.
  expect(hiddenItems.find(({ id }) => id === 'toggle-workspace-sidebar')?.bindsKeys).toBe(false);
});

test('every app command has exactly one menu item or shortcut', () => {
  for (const platform of ['darwin', 'win32'] as const) {
    const { menus, hiddenItems } = menuOn(platform);
    const ids = [...menus.flatMap(({ items }) => items), ...hiddenItems].map(({ id }) => id);
    expect(ids).toEqual(expect.arrayContaining([...APP_COMMAND_IDS]));
    // A command that was both in a menu and hidden would make the set smaller than the list. The
    // context menu is left out, since it repeats items such as "cut" on purpose.
    expect(new Set(ids).size).toBe(ids.length);
    // A hidden item can't be clicked, so without keys there would be no way to choose it here.
    expect(hiddenItems.every(({ keys }) => keys)).toBe(true);
  }
});

test('developers see more items, and every item does something', () => {
  const labels = (options: Parameters<typeof menuOn>[1]) => {
    const { menus, contextMenu } = menuOn('linux', options);
    return [...menus.flatMap(({ items }) => items), ...contextMenu].map(({ label }) => label);
  };
  const developers = ['Reload', 'Toggle Developer Tools', 'Inspect Element'];
  expect(labels({ developer: true })).toEqual(expect.arrayContaining(developers));
  for (const label of developers) expect(labels({})).not.toContain(label);

  // Leaves out one action to show that its item disappears, rather than staying in the menu
  // without effect.
  const { 'repository-page': _unset, ...actions } = everyAction;
  expect(labels({ actions: actions as typeof everyAction })).not.toContain('Quelix on GitHub');
});

const setMenu = vi.fn();
const sendAppCommand = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
});

function nativeMenu(locale: LocaleCode) {
  return createNativeMenu({
    locale,
    setMenu,
    sendAppCommand,
    platform: 'linux',
    appName: 'Quelix',
    developer: false,
    actions: everyAction,
  });
}

test('the menu is rebuilt only for another supported locale', () => {
  const { setLocale } = nativeMenu('de');
  // "de" is already the current locale, and "pt-BR" and "en" aren't locale codes the native menu
  // knows, so `setLocale` returns before it rebuilds.
  for (const code of ['de', 'pt-BR', 'en', '']) setLocale(code);
  expect(setMenu).not.toHaveBeenCalled();
  setLocale('zh-Hant');
  // The first call has stored the new locale, so this one changes nothing and the count stays at
  // one.
  setLocale('zh-Hant');
  expect(setMenu).toHaveBeenCalledTimes(1);
});

test('a chosen item reaches the page or the host', () => {
  const menu = nativeMenu('en-US');
  // An app command goes to the page alone, while "minimize" below isn't one and runs the host's
  // action.
  menu.choose('open-settings');
  expect(sendAppCommand).toHaveBeenCalledExactlyOnceWith('open-settings');
  expect(act).not.toHaveBeenCalled();
  menu.choose('minimize');
  expect(act).toHaveBeenCalledTimes(1);
});
