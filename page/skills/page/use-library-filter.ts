/*
 * Turns the query of the address into filter values with defaults, narrows the given entries by
 * them and by the typed text, and hands out functions that write changes back.
 */
import { useDeferredValue, useMemo } from 'react';
import { useAddressFilters } from '#page/kit/use-address-filters.ts';
import { filterSkillLibrary, type SkillLibraryEntry } from '../library/library-entries.ts';

const FILTERS = ['skillSearch', 'skillFilter', 'skillStatus', 'skillSpace'] as const;
type FilterName = (typeof FILTERS)[number];

export function useLibraryFilter(entries: SkillLibraryEntry[]) {
  const { query, text, setText, set } = useAddressFilters('skillSearch');
  const asked = query.get('skillFilter') ?? '';
  const kind = ['global', 'builtin', 'space'].includes(asked) ? asked : 'all';
  const status = query.get('skillStatus') ?? 'all';
  // A space counts only with the kind 'space': skillFilter=global&skillSpace=x gives 'all'.
  const spaceId = (kind === 'space' && query.get('skillSpace')) || 'all';
  const wanted = useDeferredValue(text);

  return {
    text,
    setText,
    kind,
    status,
    spaceId,
    view: useMemo(
      () => filterSkillLibrary(entries, wanted, kind, status, spaceId),
      [entries, wanted, kind, status, spaceId],
    ),
    set(name: FilterName, value: string) {
      const isLeavingSpaces = name === 'skillFilter' && value !== 'space';
      // Emptying skillSpace in the same update keeps an old space from applying again when the
      // user returns to the spaces.
      set({ [name]: value, ...(isLeavingSpaces && { skillSpace: '' }) });
    },
    clear() {
      setText('');
      set(Object.fromEntries(FILTERS.map((name) => [name, ''])));
    },
  };
}

export type LibraryFilter = ReturnType<typeof useLibraryFilter>;
