import { createContext } from 'react';

/** What links do and how images are read, which is up to the screens around a text. */
export interface MarkdownSurroundings {
  /** From where relative images and links start, unless a text has a folder of its own. */
  folder?: string;
  /** Absent where no file can be opened: links to files are plain text there. */
  openFile?(path: string): void;
  /** The paths of the files in `folder`, the newest first. Answers link those that they name. */
  listFiles?(): Promise<string[]>;
  openAddress(address: string): void;
  /** Returns a data address. Absent where the page can't reach the computer. */
  readImage?(path: string): Promise<string>;
}

export const MarkdownContext = createContext<MarkdownSurroundings>({
  openAddress: (address) => void window.open(address, '_blank', 'noopener,noreferrer'),
});
