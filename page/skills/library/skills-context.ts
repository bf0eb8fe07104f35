/*
 * Passes the state of the skills library down the tree; useSkills throws when no provider is above
 * it, so its callers need no null check.
 */
import { createContext, useContext } from 'react';
import type { SkillsLibraryState } from './use-skills-library.ts';

export const SkillsContext = createContext<SkillsLibraryState | null>(null);

export function useSkills(): SkillsLibraryState {
  const library = useContext(SkillsContext);
  if (!library) throw new Error('SkillsProvider is required');
  return library;
}
