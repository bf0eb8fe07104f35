export const THINKING_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'] as const;

/** How much a model may think before it answers. */
export type ThinkingEffort = (typeof THINKING_EFFORTS)[number];

/** Spellings of earlier versions and of other programs that write to the same records. */
const OLDER_SPELLINGS = new Map<unknown, ThinkingEffort>([
  ['light', 'low'],
  ['extra_high', 'xhigh'],
  ['ultra', 'max'],
]);

export function normalizeThinkingEffort(value: unknown): ThinkingEffort {
  const effort = THINKING_EFFORTS.find((known) => known === value) ?? OLDER_SPELLINGS.get(value);
  return effort ?? 'medium';
}
