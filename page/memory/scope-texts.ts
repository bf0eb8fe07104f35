import type { MemoryScopeType } from '#api/memory.ts';

/** As the texts name a scope. */
export const SCOPE_WORDS = { user: 'personal', space: 'space', project: 'session' } as const;

/** The name of a scope within a sentence. */
export const SCOPE_NAMES = {
  user: 'setting.memory-personal-scope',
  space: 'layout.space',
  project: 'layout.session',
} as const satisfies Record<MemoryScopeType, string>;

export function capacityPercent(tokens: number, limit: number): number {
  return limit > 0 ? Math.min(100, Math.round((tokens / limit) * 100)) : 0;
}
