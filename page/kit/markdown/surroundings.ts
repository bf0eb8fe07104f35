import { createContext } from 'react';

/** What a text can't do by itself: what its links open, and how it gets at pictures. */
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
