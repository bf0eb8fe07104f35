/**
 * Defers loading each dialog until a caller asks for it.
 */
export const loadBundlePublishDialog = () => import('./publish-dialog.tsx');
export const loadBundleInstall = () => import('./install-wizard.tsx');
