import type { EditCommand } from './editing.ts';
import type { SurfaceInput } from './views/surface-contract.ts';

/**
 * Chromium has no menu bar, message box, folder picker or save dialog that a page could use. This
 * layer draws them over the page, in a world that the page's scripts can't reach. These are the
 * calls from the host to the layer and back.
 */

export interface Question {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  /** Chosen by Enter. Defaults to the first. */
  defaultButton?: number;
  /** Chosen by Escape. Defaults to the last. */
  cancelButton?: number;
}

export interface FolderDialog {
  title: string;
  /** Label of the button that confirms the choice. */
  action: string;
  startIn?: string;
}

export interface FileDialog extends FolderDialog {
  /** Without dots. Shows every file when absent. */
  extensions?: string[];
  multiple: boolean;
}

export interface SaveDialog extends FolderDialog {
  fileName: string;
}

export interface MenuItem {
  /** Passed back to the host when the item is chosen. */
  id: string;
  label: string;
  /** For example "Mod+Shift+T"; "Mod" is ⌘ on macOS and Ctrl elsewhere. */
  keys?: string;
  /** False when the keys are only shown, and handled elsewhere. */
  bindsKeys?: boolean;
  edit?: EditCommand;
  /** Draws a separator above this item. */
  startsGroup?: boolean;
}

export interface Menu {
  label: string;
  items: MenuItem[];
}

export interface MenuLayout {
  menus: Menu[];
  /** Shortcuts without a menu item. */
  hiddenItems: MenuItem[];
  contextMenu: MenuItem[];
}

export interface DrawnLayer {
  /** Resolves to the index of the chosen button, or to the one for Escape when `settled`. */
  ask(question: Question, settled?: AbortSignal): Promise<number>;
  /** Resolves to null when cancelled. */
  chooseFolder(dialog: FolderDialog): Promise<string | null>;
  /** Resolves to null when cancelled. */
  chooseFiles(dialog: FileDialog): Promise<string[] | null>;
  /**
   * Resolves to null when cancelled, also by `cancelled`. The user has confirmed that an existing file
   * may be replaced.
   */
  chooseSavePath(dialog: SaveDialog, cancelled?: AbortSignal): Promise<string | null>;
  /** Whether the user has clicked in the frame since this was last asked. */
  takeClick(): Promise<boolean>;
  setMenu(layout: MenuLayout): void;
  /** Works in the page's top frame only. */
  toggleMenuBar(): void;
}

export interface FolderListing {
  path: string;
  /** Null for the root. */
  parent: string | null;
  entries: { name: string; path: string; isFolder: boolean }[];
  /** The file whose path was given in place of a folder's. */
  file?: string;
  /** The home, desktop, documents and downloads folders and the drives, as far as they exist. */
  places: { name: string; path: string }[];
}

export interface SaveTarget {
  path: string;
  /** What already exists there, if anything. */
  taken: 'file' | 'folder' | null;
}

export interface DrawnLayerHost {
  platform: NodeJS.Platform;
  /** Also called for a menu item's keyboard shortcut. */
  chooseMenuItem(id: string): void;
  runEditCommand(command: EditCommand): void;
  /** A link to another page was clicked, in the page or in one of its frames. */
  openLink(address: string): void;
  /** With `acceptsFile`, the path of a file leads to its folder. */
  listFolder(path?: string, acceptsFile?: boolean): Promise<FolderListing>;
  makeFolder(parent: string, name: string): Promise<string>;
  /** Hidden files are not listed, so only the host knows whether a name is free. */
  findSaveTarget(folder: string, name: string): Promise<SaveTarget>;
  /** The menu bar was asked for inside a frame of the page: only the top frame can draw it. */
  toggleMenuBar(): void;
  /** The user did something on a surface that shows another browser's page. */
  onSurfaceInput(surface: number, input: SurfaceInput): void;
}
