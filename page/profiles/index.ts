export const loadSpaceProfile = () => import('./space-profile.tsx');
