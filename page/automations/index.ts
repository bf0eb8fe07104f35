export { useAutomationsView } from './automations-view.ts';
export { DeleteTriggerDialog } from './list/delete-trigger-dialog.tsx';
export { startAutomations } from './start-automations.ts';
export { reloadTriggersInAllTabs, triggerKeys } from './trigger-queries.ts';
export { triggerReconnect, useConnectionStatus } from './trigger-store.ts';
export {
  activateTrigger,
  deactivateTrigger,
  fetchTriggers,
} from './triggers-api.ts';

export const loadAutomations = () => import('./list/triggers-tab.tsx');
