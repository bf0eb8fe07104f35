import {
  Children,
  createContext,
  isValidElement,
  type PropsWithChildren,
  type ReactNode,
  useContext,
  useState,
} from 'react';

export const MenuOpenContext = createContext(false);

/**
 * Lets no entry of an open menu make room for another, or turn into one: the user may be about to click. They
 * change when it opens again. Ticks, and whether an entry can be chosen, follow at once, as does what a
 * component of its own shows.
 */
export function StillEntries({ children }: PropsWithChildren) {
  const isOpen = useContext(MenuOpenContext);
  const entries = Children.toArray(children);
  const [opened, setOpened] = useState({ isOpen, entries });
  // It may open again while it still fades out.
  const isNew = opened.entries.length === 0 || (isOpen && !opened.isOpen);
  const offered = isNew ? entries : opened.entries;
  if (offered.length !== opened.entries.length || isOpen !== opened.isOpen) {
    setOpened({ isOpen, entries: offered });
  }
  const current = new Map(entries.map((entry) => [describe(entry), entry]));
  return offered.map((entry) => current.get(describe(entry)) ?? entry);
}

/** An entry is still the same as long as its key and its texts are. */
function describe(entry: ReactNode): string {
  if (!isValidElement<PropsWithChildren>(entry)) return String(entry);
  return [entry.key, ...Children.toArray(entry.props.children).map(describe)].join('\n');
}
