/*
 * Shows the entries of one kind in a profile, with a button that adds one, a count and a menu that
 * deletes them all. The entries come straight from the draft's store, and each change goes through
 * `editing`, so the section redraws once the document in that store has changed. The list also
 * remembers which row had the focus, so that keyboard users keep their place when a row
 * disappears.
 */
import { Ellipsis, Plus } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import { SettingsRow } from '#page/kit/components/settings-layout.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import { type ResourceKind, type Resources, resourcesOf } from './document.ts';
import type { ProfileEditing } from './profile-editing.ts';
import { ProfileSection } from './profile-section.tsx';
import { ResourceRow } from './resource-row.tsx';
import { COLLECTIONS } from './sections.ts';

const ROW_HEIGHT = 52;
/**
 * One shared array, so the selector gives the same value each time while there is no document. A
 * new `[]` on each call would look like a change to `useStore` and set off render after render.
 */
const NOTHING: never[] = [];

interface CollectionSectionProps {
  id: string;
  /**
   * Picks both the entries and the texts, so each kind needs its entry in `COLLECTIONS`.
   */
  kind: ResourceKind;
  editing: ProfileEditing;
}

/** Lists all entries of one kind in a profile. */
export function CollectionSection({ id, kind, editing }: CollectionSectionProps) {
  const { t } = useTranslation();
  const items: Resources[ResourceKind][] = useStore(editing.draft.store, ({ document }) =>
    document ? resourcesOf(document, kind) : NOTHING,
  );
  // These are parts of text keys and not words to show, so each kind needs texts under the keys
  // built from them below.
  const { plural, single } = COLLECTIONS[kind];
  // Used twice, as the heading beside the count and within the label of the menu button.
  const summary = t(`layout.workspace-configuration-${plural}-summary`);
  return (
    <ProfileSection id={id} label={t(`layout.workspace-configuration-${plural}-title`)}>
      <SettingsRow
        title={t(`layout.workspace-configuration-${plural}-title`)}
        description={t(`layout.workspace-configuration-${plural}-description`)}
        action={
          <Button variant="secondary" size="sm" onClick={() => editing.add(kind)}>
            <Plus aria-hidden />
            {t(`layout.workspace-configuration-add-${single}`)}
          </Button>
        }
      />
      <SettingsRow
        title={
          <span className="flex items-center gap-ds-8">
            {summary}
            <Badge variant="secondary" size="sm">
              {items.length}
            </Badge>
          </span>
        }
        action={
          <CollectionActions
            label={summary}
            isEmpty={items.length === 0}
            onRemoveAll={() => editing.removeAll(kind)}
          />
        }
      >
        {items.length === 0 ? (
          <p className="text-ds-ink-muted-default">
            {t(`layout.workspace-configuration-${plural}-empty`)}
          </p>
        ) : (
          <ResourceList kind={kind} items={items} editing={editing} />
        )}
      </SettingsRow>
    </ProfileSection>
  );
}

interface CollectionActionsProps {
  label: string;
  /**
   * Disables the menu button, so deleting all can't be chosen when there is nothing to delete.
   */
  isEmpty: boolean;
  onRemoveAll: () => void;
}

function CollectionActions({ label, isEmpty, onRemoveAll }: CollectionActionsProps) {
  const { t } = useTranslation();
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton
          size="sm"
          label={t('layout.workspace-configuration-collection-actions', { label })}
          disabled={isEmpty}
        >
          <Ellipsis aria-hidden />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuItem className="text-ds-error-text" onSelect={onRemoveAll}>
          {t('layout.workspace-configuration-delete-all')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

interface ResourceListProps {
  kind: ResourceKind;
  items: Resources[ResourceKind][];
  editing: ProfileEditing;
}

/**
 * Two effects share `place`: the first notes the row that gets the focus, the second uses it when
 * the number of entries changes. The parent shows a text instead of this list when there are no
 * entries.
 */
function ResourceList({ kind, items, editing }: ResourceListProps) {
  const list = useRef<HTMLDivElement>(null);
  /** The row that the user was at. */
  const place = useRef<number>(undefined);

  // `focusin` bubbles, unlike `focus`, so one listener on the wrapper serves all rows, including
  // those drawn later.
  useEffect(() => {
    // Kept in a constant, because the ref may already be null when the cleanup runs.
    const element = list.current;
    const follow = ({ target }: FocusEvent) => {
      // Relies on rows carrying their index in `data-row`. Focus inside the list but outside any
      // row clears the place.
      const row = (target as Element).closest<HTMLElement>('[data-row]');
      place.current = row ? Number(row.dataset.row) : undefined;
    };
    element?.addEventListener('focusin', follow);
    return () => element?.removeEventListener('focusin', follow);
  }, []);

  // Removing a row also removes the focus, so it moves to the next row.
  useEffect(() => {
    // Once the focused element is gone, the browser makes the body active. If anything else is
    // active, the user has moved on and the focus isn't taken from there.
    if (place.current === undefined || document.activeElement !== document.body) return;
    // With five entries, removing row 2 leaves four, and min(2, 3) stays at 2, where the next
    // entry has moved up. Removing the last row, 4, gives min(4, 3), so the focus goes to the new
    // last row.
    const next = Math.min(place.current, items.length - 1);
    // Takes the first button of that row, and does nothing if the row isn't drawn at the moment.
    list.current?.querySelector<HTMLElement>(`[data-row="${next}"] button`)?.focus();
  }, [items.length]);

  // Ties each entry to its place in the whole list before `LongList` hands back a `part`. Counting
  // within the part could give `ResourceRow` the index of another entry.
  const entries = items.map((item, index) => ({ item, index }));
  // `textOf` joins an entry's own string values with spaces. Numbers, lists and nested objects are
  // left out.
  return (
    <div ref={list}>
      <LongList
        items={entries}
        rowHeight={ROW_HEIGHT}
        textOf={({ item }) =>
          Object.values(item)
            .filter((one) => typeof one === 'string')
            .join(' ')
        }
      >
        {(part) => (
          <ul className="flex flex-col">
            {part.map(({ item, index }) => (
              <ResourceRow key={index} kind={kind} item={item} index={index} editing={editing} />
            ))}
          </ul>
        )}
      </LongList>
    </div>
  );
}
