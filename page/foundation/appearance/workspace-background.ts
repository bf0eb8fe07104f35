const WORKSPACE_BACKGROUND_IDS = ['empty', 'dots', 'blocks', 'ruled', 'dotted', 'dashed'] as const;
export type WorkspaceBackground = (typeof WORKSPACE_BACKGROUND_IDS)[number];

/** Also accepts the name that an earlier version used. */
export function readWorkspaceBackground(saved: unknown): WorkspaceBackground {
  if (saved === 'margin-ruled') return 'ruled';
  return WORKSPACE_BACKGROUND_IDS.find((id) => id === saved) ?? 'empty';
}
