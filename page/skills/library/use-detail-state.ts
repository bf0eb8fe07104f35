import { useLocation } from 'react-router';
import { withDetailFrom } from '#page/foundation/navigation-state.ts';

/** The navigation state for links to detail pages, which lets them lead back to this page. */
export function useDetailState() {
  const { pathname, search, state } = useLocation();
  return withDetailFrom(state, pathname + search);
}
