/*
 * Prepares memory entries for display: labels for trust and kind, and the filtered, sorted list.
 * Unfamiliar kinds show their own capitalised name. Since the search covers the translated trust
 * label too, its hits can depend on the language.
 */
import type { MemoryEntry } from '#api/memory.ts';
import { capitalizeFirst } from '#page/foundation/texts/formats.ts';
import { matchesSearch } from '#page/foundation/texts/matches-search.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';

export type MemoryOrder = 'added-time' | 'type';

const TRUST_LABELS = new Map(
  (
    [
      'user_confirmed',
      'user_asserted',
      'system_verified',
      'tool_observed',
      'external_untrusted',
      'model_inferred',
      'legacy_unverified',
    ] as const
  ).map((trust) => [
    trust as string,
    `setting.memory-trust-${trust.replace('_', '-') as Hyphenated<typeof trust>}` as const,
  ]),
);

/**
 * Like the `replace` above, this changes only the first underscore: 'user_confirmed' becomes
 * 'user-confirmed'. A trust value with two underscores would need both adapted.
 */
type Hyphenated<Text> = Text extends `${infer Start}_${infer End}` ? `${Start}-${End}` : never;

/** Origins of later versions count as unverified. */
export function trustLabel({ source_trust }: MemoryEntry, t: Translate): string {
  return t(TRUST_LABELS.get(source_trust) ?? 'setting.memory-trust-legacy-unverified');
}

const KINDS = ['fact', 'decision', 'constraint', 'preference', 'todo', 'lesson', 'entity'] as const;

export function kindLabel(kind: string, t: Translate): string {
  const known = KINDS.find((one) => one === kind);
  return known ? t(`setting.memory-kind-${known}`) : capitalizeFirst(kind);
}

/** Those that fit the search, the starred ones first. */
export function visibleEntries(
  entries: readonly MemoryEntry[],
  search: string,
  order: MemoryOrder,
  t: Translate,
): MemoryEntry[] {
  const fits = (entry: MemoryEntry) =>
    matchesSearch(search, entry.content, trustLabel(entry, t), entry.kind);
  // `sort` works in place, so without a search the caller's array is copied first. A later
  // criterion counts only where the earlier ones give 0: starred, then kind if asked for, then
  // newest.
  return (search.trim() ? entries.filter(fits) : [...entries]).sort(
    (a, b) =>
      Number(b.pinned_by_user) - Number(a.pinned_by_user) ||
      (order === 'type' ? a.kind.localeCompare(b.kind) : 0) ||
      b.created_at - a.created_at,
  );
}
