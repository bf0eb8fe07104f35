import { isAppRelativePath } from '#page/foundation/navigation-state.ts';

const OWN = 'https://application.invalid';

/** Where the user goes after signing in. The query may come from anybody's link, so it is checked. */
export function signInTarget(query: string): string {
  const redirect = new URLSearchParams(query).get('redirect');
  return isAppRelativePath(redirect) && isSameOrigin(redirect) ? redirect : '/';
}

/** Browsers take "/\host" and "/<tab>/host" for another host's address too. */
function isSameOrigin(path: string): boolean {
  return URL.canParse(path, OWN) && new URL(path, OWN).origin === OWN;
}
