/**
 * Loads the profile editor's module only when first called.
 */
export const loadSpaceProfile = () => import('./workspace-configuration-editor.tsx');
