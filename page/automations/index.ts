export { useAutomationsView } from './automations-view.ts';
export { DeleteTriggerDialog } from './list/delete-trigger-dialog.tsx';
export { DeletionWithAutomations, SessionDeletion } from './list/deletion-with-automations.tsx';
export { startAutomations } from './start-automations.ts';
export { reloadTriggersInAllTabs } from './trigger-queries.ts';
export { triggerReconnect, useConnectionStatus } from './trigger-store.ts';
export { switchTrigger, tellSwitchFailure } from './trigger-switch.ts';
export { useAutomations } from './use-automations.ts';

/**
 * The dynamic import keeps the tab out of the modules that load with this index. It is fetched at
 * the first call, and later calls get the same module.
 */
export const loadAutomations = () => import('./list/triggers-tab.tsx');
