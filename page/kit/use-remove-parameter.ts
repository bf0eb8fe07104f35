import { useCallback } from 'react';
import { useLocation, useSearchParams } from 'react-router';

/**
 * Returns a function that removes a parameter from the page's address if it has this value. The back button
 * won't bring it back.
 */
export function useRemoveParameter(): (name: string, value: string) => void {
  const [, setParameters] = useSearchParams();
  const { state } = useLocation();
  return useCallback(
    (name, value) =>
      setParameters(
        (others) => {
          others.delete(name, value);
          return others;
        },
        { replace: true, state },
      ),
    [setParameters, state],
  );
}
