export { useConnectedBrowsers } from './pool/use-connected-browsers.ts';

export const loadBrowserPoolSettings = () => import('./pool/pool-page.tsx');
export const loadBrowserPluginsSettings = () => import('./plugins-page.tsx');
export const loadCookiesSettings = () => import('./cookies/cookies-page.tsx');
