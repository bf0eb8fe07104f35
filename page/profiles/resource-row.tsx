/*
 * Shows one profile entry as a list row with a button that opens it and another that removes it.
 * describeResource turns the kind and the item into a title, a subtitle, a short note and a name,
 * and labelOf puts that name into the labels of the buttons. The row gets its item through props,
 * but an agent's number of assignments comes from the draft store, as it depends on other entries.
 * Edits and removals refer to the entry by kind and index.
 */
import { ChevronRight, Trash2 } from 'lucide-react';
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { useStore } from 'zustand';
import { shallow } from 'zustand/shallow';
import { joinList } from '#page/foundation/texts/formats.ts';
import type { Translate } from '#page/foundation/texts/translation.ts';
import { IconButton } from '#page/kit/components/icon-button.tsx';
import {
  humanizeReference,
  type ResourceKind,
  type Resources,
  referenceVersionLabel,
} from './document.ts';
import { DEFAULT_PROFILE } from './model-profiles.ts';
import type { ProfileEditing } from './profile-editing.ts';
import { COLLECTIONS } from './sections.ts';

interface ResourceRowProps {
  kind: ResourceKind;
  item: Resources[ResourceKind];
  index: number;
  editing: ProfileEditing;
}

/** One entry of a profile. A click opens it. */
export const ResourceRow = memo(ShownResource, (before, after) => {
  // Puts the same item on both sides first, so that the first comparison covers just the kind, the
  // index and `editing`. The items are then compared field by field. A copied item with equal
  // fields doesn't render the row again, but a new `assignTo` array does, even with the same ids
  // in it.
  const { item, ...rest } = after;
  return shallow({ ...before, item }, { ...rest, item }) && shallow(before.item, item);
});

function ShownResource({ kind, item, index, editing }: ResourceRowProps) {
  const { t } = useTranslation();
  // Read from the store because the memo above would otherwise hide changes in skills and servers
  // from an agent's row. The selector returns a number, so the store triggers a render only when
  // the count changes. An agent named in two skills and one server gets 3; other kinds get 0.
  const assignedCount = useStore(editing.draft.store, ({ document }) => {
    if (kind !== 'agent' || !document) return 0;
    const { id } = item as Resources['agent'];
    const { skills, mcpServers } = document.spec;
    // An id that is repeated within one `assignTo` still counts once, as entries are counted and
    // not ids.
    return [...skills, ...mcpServers].filter(({ assignTo }) => assignTo.includes(id)).length;
  });
  const { title, subtitle, meta, name } = describeResource(kind, item, {
    t,
    number: index + 1,
    assignedCount,
  });
  const { Icon } = COLLECTIONS[kind];
  return (
    <li
      data-row={index}
      className="flex items-center gap-ds-8 border-ds-hairline-subtle-default border-t first:border-t-0"
    >
      <button
        type="button"
        aria-label={labelOf('edit', kind, name, t)}
        onClick={() => editing.edit(kind, index)}
        className="-mx-ds-8 flex min-w-0 flex-1 cursor-pointer items-center gap-ds-12 rounded-field px-ds-8 py-ds-6 text-start outline-none transition-colors hover:bg-ds-neutral-default-hover focus-visible:ring-2 focus-visible:ring-ds-ring-focus focus-visible:ring-inset"
      >
        <Icon aria-hidden className="size-icon-md shrink-0 text-ds-ink-muted-default" />
        <span className="min-w-0 flex-1">
          <span dir="auto" className="block truncate font-medium">
            {title}
          </span>
          <span dir="auto" className="block truncate text-ds-ink-muted-default text-ds-text-meta">
            {subtitle}
          </span>
        </span>
        <span className="@lg:block hidden shrink-0 text-ds-ink-muted-default text-ds-text-meta">
          {meta}
        </span>
        <ChevronRight
          aria-hidden
          className="size-icon-sm shrink-0 text-ds-ink-muted-default rtl:-scale-x-100"
        />
      </button>
      <IconButton
        size="sm"
        label={labelOf('remove', kind, name, t)}
        onClick={() => editing.remove(kind, index)}
      >
        <Trash2 aria-hidden />
      </IconButton>
    </li>
  );
}

/**
 * Maps the stored kinds to the endings of translation keys: 'memory_scope' leads to
 * `layout.workspace-configuration-context-kind-memory`. SHARINGS does the same for the sharing
 * modes.
 */
const CONTEXT_KINDS = {
  bundle_asset: 'profile-asset',
  inline: 'inline',
  connection_query: 'connection',
  local_path_slot: 'local-path',
  artifact_ref: 'artifact',
  memory_scope: 'memory',
} as const;
const SHARINGS = {
  bundled: 'profile',
  reference_only: 'reference-only',
  authorized_artifact: 'authorized-artifact',
} as const;

interface DescriptionContext {
  t: Translate;
  /** Its place, from 1. */
  number: number;
  /**
   * Used only for agents.
   */
  assignedCount: number;
}

interface Description {
  title: string;
  subtitle: string;
  meta: string;
  /** Used in the labels of the row's buttons. */
  name: string;
}

function describeResource(
  kind: ResourceKind,
  item: Resources[ResourceKind],
  { t, number, assignedCount }: DescriptionContext,
): Description {
  // The kind and the item belong together.
  const entry = { kind, item } as {
    /**
     * Builds a union of matching pairs, one for each kind. Checking `entry.kind` then narrows
     * `entry.item` too, which two separate parameters wouldn't allow. The cast relies on the
     * caller to pass an item of the given kind.
     */
    [Kind in ResourceKind]: { kind: Kind; item: Resources[Kind] };
  }[ResourceKind];
  // Lists the agents in readable form, or says that there are none, so the summary never ends in
  // an empty list.
  const assignment = (agents: string[]) =>
    agents.length === 0
      ? t('layout.workspace-configuration-not-assigned')
      : t('layout.workspace-configuration-assigned-to', {
          agents: joinList(agents.map(humanizeReference)),
        });
  const withAssignment = (resource: string, agents: string[]) =>
    t('layout.workspace-configuration-resource-assignment-summary', {
      resource,
      assignment: assignment(agents),
    });

  switch (entry.kind) {
    case 'environment': {
      // An unnamed variable is told apart by its place: the one at index 2 gets a text with the
      // number 3. The title and the button labels use separate texts for this.
      const { name, description, required, sensitive } = entry.item;
      const duty = t(required ? 'layout.required' : 'layout.optional');
      return {
        title: name || t('layout.workspace-configuration-variable-name', { number }),
        subtitle: description || t('layout.no-description'),
        meta: sensitive ? `${duty} · ${t('layout.sensitive')}` : duty,
        name: name || t('layout.workspace-configuration-variable-name-lower', { number }),
      };
    }
    case 'instruction': {
      // The title shows the role in readable form, while `name` keeps it as stored. The other
      // kinds below likewise leave the name unformatted.
      const { role, ref } = entry.item;
      const meta = t('layout.instruction');
      return { title: humanizeReference(role), subtitle: ref, meta, name: role };
    }
    case 'context': {
      // An entry without a sharing mode is described as 'reference_only'. Without this default the
      // lookup in SHARINGS would put 'undefined' into the translation key.
      const { id, kind: contextKind, sharing = 'reference_only' } = entry.item;
      const subtitle = t('layout.workspace-configuration-context-item-summary', {
        kind: t(`layout.workspace-configuration-context-kind-${CONTEXT_KINDS[contextKind]}`),
        sharing: t(`layout.workspace-configuration-context-sharing-${SHARINGS[sharing]}`),
      });
      return { title: humanizeReference(id), subtitle, meta: t('layout.context'), name: id };
    }
    case 'agent': {
      // The default model profile gets a translated word; other ids are only made readable.
      const { id, role, modelProfile } = entry.item;
      return {
        title: humanizeReference(id),
        subtitle: t('layout.workspace-configuration-agent-model-summary', {
          role: humanizeReference(role),
          model:
            modelProfile === DEFAULT_PROFILE
              ? t('layout.default')
              : humanizeReference(modelProfile),
        }),
        meta: t('layout.workspace-configuration-assigned-count', { count: assignedCount }),
        name: id,
      };
    }
    case 'skill': {
      const { ref, assignTo } = entry.item;
      // Falls back to the general text when the reference yields no version label, that is null or
      // undefined.
      const source =
        referenceVersionLabel(ref) ?? t('layout.workspace-configuration-profile-skill');
      return {
        title: humanizeReference(ref),
        subtitle: withAssignment(source, assignTo),
        meta: t('layout.workspace-configuration-agent-count', { count: assignTo.length }),
        name: ref,
      };
    }
    case 'connector': {
      // Only the number of grants is shown; the grants themselves appear in the form.
      const { id, connector, connectionSlot, requiredGrants } = entry.item;
      return {
        title: humanizeReference(connector),
        subtitle: t('layout.workspace-configuration-connector-summary', {
          id: humanizeReference(id),
          count: requiredGrants.length,
        }),
        meta: humanizeReference(connectionSlot),
        name: id,
      };
    }
    case 'mcp': {
      // The subtitle joins the readable definition with the assigned agents, just as a skill's
      // subtitle joins its source with them.
      const { id, definition, secretSlots, assignTo } = entry.item;
      return {
        title: humanizeReference(id),
        subtitle: withAssignment(humanizeReference(definition), assignTo),
        meta: t('layout.workspace-configuration-secret-slot-count', { count: secretSlots.length }),
        name: id,
      };
    }
  }
}

function labelOf(
  action: 'edit' | 'remove',
  kind: ResourceKind,
  name: string,
  t: Translate,
): string {
  // Three kinds have cases of their own because their keys use another word than the kind or their
  // texts take another parameter. The rest follow one pattern: 'edit' and 'mcp' give
  // `layout.workspace-configuration-edit-mcp` with the name as `id`. A new kind that reaches the
  // default needs texts for both actions under such keys.
  switch (kind) {
    case 'environment':
      return t(`layout.workspace-configuration-${action}-variable`, { variable: name });
    case 'instruction':
      return t(`layout.workspace-configuration-${action}-instructions`, { role: name });
    case 'skill':
      return t(`layout.workspace-configuration-${action}-skill`, { skill: name });
    default:
      return t(`layout.workspace-configuration-${action}-${kind}`, { id: name });
  }
}
