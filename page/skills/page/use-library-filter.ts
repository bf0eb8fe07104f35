import { useDeferredValue, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router';
import { filterSkillLibrary, type SkillLibraryEntry } from '../library/library-entries.ts';

const FILTERS = ['skillSearch', 'skillFilter', 'skillStatus', 'skillSpace'] as const;
type FilterName = (typeof FILTERS)[number];

const TYPING_PAUSE_MS = 200;

/** The list's filters. They are kept in the address, so that a reload or the back button restores them. */
export function useLibraryFilter(entries: SkillLibraryEntry[]) {
  const [query, setQuery] = useSearchParams();
  const { state } = useLocation();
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
  const set = (name: FilterName, value: string) =>
    change((current) => {
      if (value && value !== 'all') current.set(name, value);
      else current.delete(name);
      if (name === 'skillFilter' && value !== 'space') current.delete('skillSpace');
    });
  const [text, setText] = useTypedText(query.get('skillSearch') ?? '', (typed) =>
    set('skillSearch', typed),
  );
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
    set,
    clear() {
      setText('');
      change((current) => {
        for (const name of FILTERS) current.delete(name);
      });
    },
  };
}

export type LibraryFilter = ReturnType<typeof useLibraryFilter>;

/** Changing the address at each keystroke would be slow, so it gets the text after each pause. */
function useTypedText(inAddress: string, write: (text: string) => void) {
  const [text, setText] = useState(inAddress);
  const written = useRef(inAddress);
  useEffect(() => {
    if (inAddress === written.current) return;
    // The user went back, or followed a link.
    written.current = inAddress;
    setText(inAddress);
  }, [inAddress]);
  // Another filter may be chosen during the pause, and must stay in the address.
  const writeToLatest = useEffectEvent(write);
  useEffect(() => {
    if (text === written.current) return;
    const timer = setTimeout(() => {
      written.current = text;
      writeToLatest(text);
    }, TYPING_PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text]);
  return [text, setText] as const;
}
