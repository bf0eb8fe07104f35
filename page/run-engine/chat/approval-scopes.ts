import type { InteractionRequest } from './task/task-types.ts';

const SCOPES = ['once', 'run', 'space'] as const;
/** How far an approval reaches. */
export type ApprovalScope = (typeof SCOPES)[number];

/** Returns what the user can choose between. */
export function approvalScopesOf({
  allowed_scopes,
}: InteractionRequest): [ApprovalScope, ...ApprovalScope[]] {
  const asked = [...new Set(allowed_scopes)];
  const [first = 'once', ...others] = asked.flatMap(
    (scope) => SCOPES.find((one) => one === scope) ?? [],
  );
  return [first, ...others];
}
