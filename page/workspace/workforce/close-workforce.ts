import { createContext } from 'react';

/** Closes the view of the team, and shows the chat behind it. */
export const CloseWorkforce = createContext<() => void>(() => {});
