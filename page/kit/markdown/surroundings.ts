import { createContext } from 'react';

/** What links do and how images are read, which is up to the screens around a text. */
export interface MarkdownSurroundings {
  openFile(path: string): void;
  openAddress(address: string): void;
  /** Returns a data address. Absent where the page can't reach the computer. */
  readImage?(path: string): Promise<string>;
}

export const MarkdownContext = createContext<MarkdownSurroundings>({
  openFile: () => {},
  openAddress: (address) => void window.open(address, '_blank', 'noopener,noreferrer'),
});
