/*
 * Keeps the ticked ids together with a key of the filter they were ticked under, and works out the
 * current selection from both on each render. Toggling stores a new set under the current key, and
 * switching passes the selected skills to the skills context.
 */
import { useMemo, useState } from 'react';
import { useSkills } from '../library/skills-context.ts';
import type { LibraryFilter } from './use-library-filter.ts';

const NONE: ReadonlySet<string> = new Set();

/** The skills that the user has ticked, to switch them together. Changing the filter clears them. */
export function useSkillSelection({ view, text, kind, status, spaceId }: LibraryFilter) {
  const { updateGlobalMany } = useSkills();
  const filterKey = JSON.stringify([text, kind, status, spaceId]);
  const [made, setMade] = useState({ filterKey, ids: NONE });
  const [isChanging, setIsChanging] = useState(false);
  // Comparing keys while rendering means that ids ticked under another filter are never shown, not
  // even for one render.
  const ids = made.filterKey === filterKey ? made.ids : NONE;
  const selectable = useMemo(
    () => view.flatMap((entry) => (entry.kind === 'space' ? [] : entry)),
    [view],
  );
  // An id can outlast its entry when the view changes under the same filter, so only entries still
  // in view count.
  const selected = selectable.filter(({ id }) => ids.has(id));
  const select = (chosen: ReadonlySet<string>) => setMade({ filterKey, ids: chosen });

  return {
    ids,
    isChanging,
    selectableCount: selectable.length,
    selectedCount: selected.length,
    toggle(id: string, isSelected: boolean) {
      const others = [...ids].filter((other) => other !== id);
      select(new Set(isSelected ? [...others, id] : others));
    },
    toggleAll: (isSelected: boolean) =>
      select(isSelected ? new Set(selectable.map(({ id }) => id)) : NONE),
    async switchSelected(enabled: boolean) {
      setIsChanging(true);
      // With three selected and one of them already on, enabling sends two.
      const changed = selected.map(({ skill }) => skill).filter((one) => one.enabled !== enabled);
      await updateGlobalMany(changed, { enabled });
      setIsChanging(false);
    },
  };
}

export type SkillSelection = ReturnType<typeof useSkillSelection>;
