/*
 * Turns fixed groups of command ids into the menus, hidden shortcuts and context menu of one
 * platform and language. `buildMenu` keeps the commands that somebody can handle, gives them their
 * text and keys, and marks where separators belong. `createNativeMenu` wraps it with the current
 * locale: it rebuilds the layout when shown or when the locale changes, and sends a chosen item
 * either to the page or to a host action. App commands take precedence over host actions, both
 * when items are offered and when they are chosen.
 */
import { APP_COMMAND_IDS, type AppCommandId } from '#bridge/app-commands.ts';
import { isNativeMenuLocale, type LocaleCode, menuTexts } from '#bridge/menu-texts/index.ts';
import { type MenuCommandId, menuEntry } from '#bridge/menus-and-shortcuts.ts';
import type { DesktopPlatform } from '#bridge/records.ts';
import type { EditCommand, MenuItem, MenuLayout } from '#host/platform/index.ts';

/**
 * Each edit item carries one of these commands in its `edit` field, so it needs neither an app
 * command nor an action to be offered.
 */
const EDIT_COMMANDS = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  'paste-match-style': 'pasteAndMatchStyle',
  'select-all': 'selectAll',
} as const satisfies Partial<Record<MenuCommandId, EditCommand>>;

/** Menu items that the host handles itself. */
export type MenuAction = Exclude<
  MenuCommandId,
  AppCommandId | keyof typeof EDIT_COMMANDS | 'global-search' | 'save-point'
>;

/** Groups are divided by separators. */
type Groups = MenuCommandId[][];

const APPLICATION_MENU: Groups = [
  ['about'],
  ['open-settings'],
  ['services'],
  ['hide', 'hide-others', 'show-all'],
  ['quit'],
];
const EDIT_MENU: Groups = [
  ['undo', 'redo'],
  ['cut', 'copy', 'paste', 'paste-match-style', 'select-all'],
];
const VIEW_MENU: Groups = [['full-screen'], ['reload', 'toggle-developer-tools']];
const CONTEXT_MENU: Groups = [['cut', 'copy', 'paste', 'select-all'], ['inspect-element']];

const MAC_MENUS = {
  file: [['new-project'], ['close-window']],
  edit: EDIT_MENU,
  view: VIEW_MENU,
  window: [['minimize', 'zoom'], ['bring-all-to-front']],
  help: [['keyboard-shortcuts'], ['report-bug', 'repository-page']],
} satisfies Record<string, Groups>;

/**
 * The key type demands the same menus as on macOS, so `buildMenu` can take either table apart in
 * the same way. Settings, quit and about are placed here because the application menu is added on
 * macOS alone.
 */
const OTHER_MENUS: Record<keyof typeof MAC_MENUS, Groups> = {
  file: [['new-project'], ['open-settings'], ['close-window', 'quit']],
  edit: EDIT_MENU,
  view: VIEW_MENU,
  window: [['minimize']],
  help: [['keyboard-shortcuts'], ['report-bug', 'repository-page'], ['about']],
};

interface MenuOptions {
  platform: DesktopPlatform;
  appName: string;
  /** Shows the developer's items. */
  developer: boolean;
  /** Items without an action aren't shown. */
  actions: Partial<Record<MenuAction, () => void>>;
}

export function buildMenu(locale: LocaleCode, options: MenuOptions): MenuLayout {
  const { platform, appName, developer } = options;
  const texts = menuTexts(locale);
  // The wider types here and below let any command id be looked up; one without an entry gives
  // undefined.
  const edits: Partial<Record<MenuCommandId, EditCommand>> = EDIT_COMMANDS;
  const actions: Partial<Record<MenuCommandId, () => void>> = options.actions;

  function toItem(id: MenuCommandId): MenuItem {
    const { label, keys, bindsKeys } = menuEntry(id, platform);
    const text = label ? texts[label].replace('{appName}', appName) : '';
    return { id, label: text, keys, bindsKeys, edit: edits[id] };
  }

  // An item is offered if the page, an edit command or a host action can handle it. Developer
  // items also need the `developer` option, whoever handles them.
  function isOffered(id: MenuCommandId): boolean {
    if (menuEntry(id, platform).developer && !developer) return false;
    return Boolean(asAppCommand(id) ?? edits[id] ?? actions[id]);
  }

  // Empty groups must go before places are counted, or a separator could precede nothing. Without
  // developer items, the view groups [full-screen] and [reload, toggle-developer-tools] shrink to
  // the first alone, at place 0, so no item starts a new group.
  function toItems(groups: Groups): MenuItem[] {
    return groups
      .map((group) => group.filter(isOffered))
      .filter((group) => group.length > 0)
      .flatMap((group, place) =>
        group.map((id, index) => ({ ...toItem(id), startsGroup: place > 0 && index === 0 })),
      );
  }

  const { file, edit, view, window, help } = platform === 'darwin' ? MAC_MENUS : OTHER_MENUS;
  const menus = [
    { label: texts.file, items: toItems(file) },
    { label: texts.edit, items: toItems(edit) },
    { label: texts.view, items: toItems(view) },
    { label: texts.window, items: toItems(window) },
    { label: texts.help, items: toItems(help) },
  ];
  if (platform === 'darwin') menus.unshift({ label: appName, items: toItems(APPLICATION_MENU) });

  // App commands that no menu shows still need their shortcuts, so they become hidden items. The
  // context menu doesn't count as showing a command.
  const shown = new Set(menus.flatMap(({ items }) => items.map(({ id }) => id)));
  return {
    menus,
    hiddenItems: APP_COMMAND_IDS.filter((id) => !shown.has(id)).map(toItem),
    contextMenu: toItems(CONTEXT_MENU),
  };
}

interface NativeMenuOptions extends MenuOptions {
  /** Until `setLocale` is called. */
  locale: LocaleCode;
  setMenu(layout: MenuLayout): void;
  sendAppCommand(commandId: AppCommandId): void;
}

export function createNativeMenu(options: NativeMenuOptions) {
  const { setMenu, sendAppCommand } = options;
  // Keyed by plain strings, because `choose` receives an item id that may match no action; it then
  // does nothing.
  const actions: Partial<Record<string, () => void>> = options.actions;
  let { locale } = options;

  function show(): void {
    setMenu(buildMenu(locale, options));
  }

  return {
    /** Call for each new window. */
    show,
    setLocale(code: string): void {
      if (code === locale || !isNativeMenuLocale(code)) return;
      // The locale must change before `show`, which reads it to build the layout.
      locale = code;
      show();
    },
    choose(itemId: string): void {
      const commandId = asAppCommand(itemId);
      if (commandId) sendAppCommand(commandId);
      else actions[itemId]?.();
    },
  };
}

/**
 * Comparing against the list narrows a plain string to a command id without a cast, and gives
 * undefined for others.
 */
function asAppCommand(id: string): AppCommandId | undefined {
  return APP_COMMAND_IDS.find((commandId) => commandId === id);
}
