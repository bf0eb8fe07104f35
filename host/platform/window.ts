import type { FolderDialog, MenuLayout, Question, SaveDialog } from './drawn/contract.ts';

export interface WindowBounds {
  x?: number;
  y?: number;
  width: number;
  height: number;
  maximized: boolean;
}

export interface WindowOptions {
  /** Full path of the Chromium to use. */
  browser: string;
  /** Keeps the page's stores between starts. */
  profileFolder: string;
  title: string;
  bounds?: WindowBounds;
  /** Proxy address, with or without credentials. */
  proxy?: string;
  /** Answers a request to the page's origin. */
  readPageFile(path: string): Promise<PageFile | null>;
  /** Runs in the page's top frame before the page's own scripts. */
  pageScript: string;
  /** A call of the page's own top frame; the answer, or the error's message, goes back to it. */
  onCall(name: string, parameters: unknown[]): Promise<unknown>;
  onMenuItem(id: string): void;
  /** The user asks to close the window. It stays open until `close` is called. */
  onCloseAsked(): void;
  onBoundsChanged(bounds: WindowBounds): void;
  /** An address outside the application that the user asked for. */
  onOutsideAddress(address: string): void;
  /** The page was loaded, also after a reload. */
  onLoaded(): void;
  /** The page's process crashed, or its first file could not be loaded. */
  onPageLost(reason: 'crashed' | 'load-failed'): void;
  /** The window is gone, for whatever reason. */
  onClosed(): void;
}

export interface PageFile {
  body: Uint8Array;
  type: string;
}

export interface AppWindow {
  /** Loads the page; `route` stands in the address's fragment. */
  load(route?: string): Promise<void>;
  show(): Promise<void>;
  bringForward(): Promise<void>;
  notify(name: string, payload: unknown[]): void;
  setMenu(layout: MenuLayout): void;
  toggleFullScreen(): Promise<void>;
  minimize(): Promise<void>;
  openDeveloperTools(): Promise<void>;
  ask(question: Question): Promise<number>;
  /** Absolute paths, or null when cancelled. */
  chooseFiles(options: {
    title?: string;
    extensions?: string[];
    multiple: boolean;
  }): Promise<string[] | null>;
  chooseFolder(dialog: FolderDialog): Promise<string | null>;
  chooseSavePath(dialog: SaveDialog): Promise<string | null>;
  /** Closes the window without asking the page. */
  close(): Promise<void>;
}

export declare function openWindow(options: WindowOptions): Promise<AppWindow>;
