export const WorkspaceTab = {
  Workforce: 'workforce',
  Files: 'files',
  Triggers: 'triggers',
  Project: 'project',
  Dispatch: 'dispatch',
  NewProject: 'new-project',
  Runs: 'runs',
} as const;
export type WorkspaceTab = (typeof WorkspaceTab)[keyof typeof WorkspaceTab];

/** Whether it is a start screen, with the composer for the first message of a session. */
export function isStartTab(tab: WorkspaceTab): boolean {
  return tab === 'workforce' || tab === 'new-project';
}

export function hasChat(tab: WorkspaceTab): boolean {
  return isStartTab(tab) || tab === 'project' || tab === 'runs';
}
