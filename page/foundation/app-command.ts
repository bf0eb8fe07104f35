/*
 * Hands menu commands down the component tree through a React context, whose null default marks a
 * missing provider.
 */
import { createContext, useContext } from 'react';
import type { AppCommandId } from '#bridge/app-commands.ts';

/** Runs a command of the application's menu. */
export const AppCommandContext = createContext<((command: AppCommandId) => void) | null>(null);

export function useAppCommand(): (command: AppCommandId) => void {
  const dispatch = useContext(AppCommandContext);
  // Fails while rendering, before a command could be lost.
  if (!dispatch) throw new Error('useAppCommand must be used within AppCommandProvider');
  return dispatch;
}
