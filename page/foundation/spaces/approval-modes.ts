import type { Translate } from '../texts/translation.ts';

/** The permissions that a Space's profile can give its agents. */
const APPROVAL_MODES = {
  request_approval: 'ask-first',
  auto_review: 'automatic',
  workspace_write: 'edit-files',
  full_access: 'full-access',
} as const;

export function approvalModeNames(t: Translate): Record<string, string> {
  return Object.fromEntries(
    Object.entries(APPROVAL_MODES).map(([id, word]) => [
      id,
      t(`layout.workspace-configuration-approval-${word}`),
    ]),
  );
}
