/** Commands that the menu and the keyboard send to the page. */
export const APP_COMMAND_IDS = [
  'open-settings',
  'new-project',
  'keyboard-shortcuts',
  'report-bug',
  'toggle-timeline-view',
  'toggle-preview-panel',
  'open-preview-browser',
  'open-preview-terminal',
  'toggle-workspace-sidebar',
  'toggle-session-side-panel',
  'navigate-home',
  'navigate-workspace',
  'navigate-files',
  'navigate-scheduled',
  'navigate-dispatch',
  'navigate-configuration',
] as const;

export type AppCommandId = (typeof APP_COMMAND_IDS)[number];

/** A command sent to the page. `epoch` identifies the page load that it is meant for. */
export interface AppCommand {
  commandId: AppCommandId;
  requestId: string;
  epoch: string;
}
