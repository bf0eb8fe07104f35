import type { SurfaceInput } from './surface-contract.ts';

/**
 * Chromium draws no menu bar, no question box, no folder picker and no save dialog for a page. The
 * layer draws them over the page, in a world of its own that the page's scripts can't reach. Here is
 * what the host asks of that drawn part, and what the drawn part asks of the host.
 */

export interface Question {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** Chosen by Enter; the first one when absent. */
  defaultButton?: number;
  /** Chosen by Escape; the last one when absent. */
  cancelButton?: number;
}

export interface FolderDialog {
  title: string;
  /** Label of the button that chooses. */
  action: string;
  startIn?: string;
}

export interface SaveDialog extends FolderDialog {
  fileName: string;
}

/** Commands that Chromium itself carries out on the focused element. */
export type EditCommand =
  'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'pasteAndMatchStyle' | 'selectAll';

export interface MenuItem {
  /** Given back to the host when the item is chosen. */
  id: string;
  label: string;
  /** For example "Mod+Shift+T"; "Mod" is ⌘ on macOS and Ctrl elsewhere. */
  keys?: string;
  /** False: the keys are shown but somebody else handles them. */
  bindsKeys?: boolean;
  edit?: EditCommand;
  /** A line stands above this item. */
  startsGroup?: boolean;
}

export interface Menu {
  label: string;
  items: MenuItem[];
}

export interface MenuLayout {
  menus: Menu[];
  /** Keys without an item in a menu. */
  hiddenItems: MenuItem[];
  contextMenu: MenuItem[];
}

export interface DrawnLayer {
  /** The index of the chosen button. */
  ask(question: Question): Promise<number>;
  /** The chosen folder, or null when cancelled. */
  chooseFolder(dialog: FolderDialog): Promise<string | null>;
  /** The chosen file, or null when cancelled. An existing file is only given after a question. */
  chooseSavePath(dialog: SaveDialog): Promise<string | null>;
  setMenu(layout: MenuLayout): void;
  /** Shows the menu bar, or hides it; for the page's top frame only. */
  toggleMenuBar(): void;
}

export interface FolderListing {
  path: string;
  /** Null at the top. */
  parent: string | null;
  entries: { name: string; path: string; isFolder: boolean }[];
  /** Home, desktop, documents, downloads and the roots of the drives, those that exist. */
  places: { name: string; path: string }[];
}

export interface SaveTarget {
  path: string;
  /** What stands there already; null when the place is free. */
  taken: 'file' | 'folder' | null;
}

export interface DrawnLayerHost {
  platform: NodeJS.Platform;
  /** A menu item, or the keys of one, were chosen. */
  chooseMenuItem(id: string): void;
  runEditCommand(command: EditCommand): void;
  /** A link to another page was clicked, in the page or in one of its frames. */
  openLink(address: string): void;
  listFolder(path?: string): Promise<FolderListing>;
  makeFolder(parent: string, name: string): Promise<string>;
  /** Hidden files are not listed, so only the host knows whether a name is free. */
  findSaveTarget(folder: string, name: string): Promise<SaveTarget>;
  /** The menu bar was asked for inside a frame of the page: only the top frame can draw it. */
  toggleMenuBar(): void;
  /** The user did something on a surface that shows another browser's page. */
  onSurfaceInput(surface: number, input: SurfaceInput): void;
}
