export { useLogOut } from './use-log-out.tsx';

/** The page is loaded when it is first shown. */
export const loadSignInPage = () => import('./sign-in-page.tsx');
