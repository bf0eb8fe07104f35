import { useState } from 'react';

/** Opens and closes with a condition; in between, the user's choice holds. */
export function useDisclosure(isDue: boolean): [isOpen: boolean, toggle: () => void] {
  const [isOpen, setIsOpen] = useState(isDue);
  const [wasDue, setWasDue] = useState(isDue);
  if (wasDue !== isDue) {
    setWasDue(isDue);
    setIsOpen(isDue);
  }
  return [isOpen, () => setIsOpen(!isOpen)];
}
