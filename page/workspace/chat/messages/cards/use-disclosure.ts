import { useState } from 'react';

/** Opens and closes when `isDue` changes; until the next change, the user's choice applies. */
export function useDisclosure(isDue: boolean): [isOpen: boolean, toggle: () => void] {
  const [isOpen, setIsOpen] = useState(isDue);
  const [wasDue, setWasDue] = useState(isDue);
  if (wasDue !== isDue) {
    setWasDue(isDue);
    setIsOpen(isDue);
  }
  return [isOpen, () => setIsOpen(!isOpen)];
}
