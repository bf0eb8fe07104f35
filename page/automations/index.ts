export { type AutomationsView, useAutomationsView } from './automations-view.ts';
export { reportExecutionsToCloud } from './report-executions.ts';
export {
  activateTrigger,
  deactivateTrigger,
  deleteTrigger,
  fetchTriggers,
} from './triggers-api.ts';
