import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useLocation, useSearchParams } from 'react-router';

const TYPING_PAUSE_MS = 200;

/**
 * A list's filters, among them a text that is searched for. They are kept in the address, so that a reload
 * or the back button restores them.
 */
export function useAddressFilters(searchName: string) {
  const [query, setQuery] = useSearchParams();
  const { state } = useLocation();

  /** An empty value is no filter, and neither is "all". */
  function set(values: Record<string, string>): void {
    setQuery(
      (current) => {
        for (const [name, value] of Object.entries(values)) {
          if (value && value !== 'all') current.set(name, value);
          else current.delete(name);
        }
        return current;
      },
      { replace: true, state },
    );
  }
  const [text, setText] = useTypedText(query.get(searchName) ?? '', (typed) =>
    set({ [searchName]: typed }),
  );
  return { query, text, setText, set };
}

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
  const location = useLocation();
  const shownAddress = useRef('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: drawn for each address.
  useEffect(() => {
    shownAddress.current = window.location.href;
  }, [location]);
  useEffect(() => {
    if (text === written.current) return;
    const timer = setInterval(() => {
      // The user has gone on, perhaps to another page, which isn't drawn yet.
      if (window.location.href !== shownAddress.current) return;
      clearInterval(timer);
      written.current = text;
      writeToLatest(text);
    }, TYPING_PAUSE_MS);
    return () => clearInterval(timer);
  }, [text]);
  return [text, setText] as const;
}
