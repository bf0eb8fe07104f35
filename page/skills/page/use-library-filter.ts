import { useMemo } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { filterSkillLibrary, type SkillLibraryEntry } from '../library/library-entries.ts';

const FILTERS = ['skillSearch', 'skillFilter', 'skillStatus', 'skillSpace'] as const;
type FilterName = (typeof FILTERS)[number];

/** What the list shows. It stands in the address, so that it is the same after a reload or a way back. */
export function useLibraryFilter(entries: SkillLibraryEntry[]) {
  const [query, setQuery] = useSearchParams();
  const { state } = useLocation();
  const text = query.get('skillSearch') ?? '';
  const asked = query.get('skillFilter') ?? '';
  const kind = ['global', 'builtin', 'space'].includes(asked) ? asked : 'all';
  const status = query.get('skillStatus') ?? 'all';
  const spaceId = (kind === 'space' && query.get('skillSpace')) || 'all';

  function change(act: (query: URLSearchParams) => void): void {
    setQuery(
      (current) => {
        act(current);
        return current;
      },
      { replace: true, state },
    );
  }
  return {
    text,
    kind,
    status,
    spaceId,
    view: useMemo(
      () => filterSkillLibrary(entries, text, kind, status, spaceId),
      [entries, text, kind, status, spaceId],
    ),
    set: (name: FilterName, value: string) =>
      change((current) => {
        if (value && value !== 'all') current.set(name, value);
        else current.delete(name);
        if (name === 'skillFilter' && value !== 'space') current.delete('skillSpace');
      }),
    clear: () =>
      change((current) => {
        for (const name of FILTERS) current.delete(name);
      }),
  };
}

export type LibraryFilter = ReturnType<typeof useLibraryFilter>;
