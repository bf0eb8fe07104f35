import { useLocation } from 'react-router';
import { withDetailFrom } from '#page/foundation/navigation-state.ts';

/** What a link to a detail page carries, so that the user comes back here from there. */
export function useDetailState() {
  const { pathname, search, state } = useLocation();
  return withDetailFrom(state, pathname + search);
}
