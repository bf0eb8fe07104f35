export { logOut } from './log-out.ts';

/** The page is loaded when it is first shown. */
export const loadSignInPage = () => import('./sign-in-page.tsx');
