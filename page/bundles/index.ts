export const loadBundlePublishDialog = () => import('./publish-dialog.tsx');
