/**
 * Loads the wizard's code on the first call, not with this module.
 */
export const loadAgentPluginImport = () => import('./agent-plugin-import-wizard.tsx');
