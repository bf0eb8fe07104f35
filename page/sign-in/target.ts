import { isAppRelativePath } from '#page/foundation/navigation-state.ts';

const OWN = 'https://application.invalid';

/** Where the user goes after signing in. Anybody can write the address that asks for it. */
export function signInTarget(query: string): string {
  const redirect = new URLSearchParams(query).get('redirect');
  return isAppRelativePath(redirect) && staysHere(redirect) ? redirect : '/';
}

/** A browser reads "/\host" and "/<tab>/host" as the address of another host too. */
function staysHere(path: string): boolean {
  return URL.canParse(path, OWN) && new URL(path, OWN).origin === OWN;
}
