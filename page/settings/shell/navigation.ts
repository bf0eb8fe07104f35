/*
 * Defines the groups and order of the settings sidebar and looks up its entries. The table lists
 * all sections, but the sidebar gets only those for which a loader is offered at the time of the
 * call. The same loaders serve to fetch a section's code early.
 */
import {
  Blocks,
  Bot,
  Brain,
  Cookie,
  Globe,
  type LucideIcon,
  MessagesSquare,
  Plug,
  Puzzle,
  Settings,
  Sparkles,
} from 'lucide-react';
import type { SettingsSectionId } from '#page/foundation/settings-request.ts';
import { getSettingsSectionLoader } from '#page/foundation/settings-sections.ts';

/**
 * `as const` keeps the literal ids and label keys for the types below, while `satisfies` still
 * checks each entry, such as that its id is a known section.
 */
const NAVIGATION = [
  {
    scope: 'global',
    labelKey: 'layout.global-setting',
    items: [
      { id: 'models', labelKey: 'setting.models', icon: Sparkles },
      { id: 'sub-agents', labelKey: 'setting.sub-agents', icon: Bot },
      { id: 'skills', labelKey: 'agents.skills', icon: Blocks },
      { id: 'connectors', labelKey: 'layout.connectors', icon: Plug },
      { id: 'channels', labelKey: 'layout.channels', icon: MessagesSquare },
      { id: 'memory', labelKey: 'agents.memory', icon: Brain },
    ],
  },
  {
    scope: 'device',
    labelKey: 'layout.device',
    items: [
      { id: 'browser-connections', labelKey: 'layout.browser', icon: Globe },
      { id: 'browser-plugins', labelKey: 'layout.browser-extension', icon: Puzzle },
      { id: 'cookies', labelKey: 'layout.browser-cookie', icon: Cookie },
    ],
  },
  {
    scope: 'settings',
    labelKey: 'layout.settings',
    items: [{ id: 'settings', labelKey: 'layout.settings', icon: Settings }],
  },
] as const satisfies {
  scope: string;
  labelKey: string;
  items: { id: SettingsSectionId; labelKey: string; icon: LucideIcon }[];
}[];

type Group = (typeof NAVIGATION)[number];
export type SettingsNavItem = Group['items'][number];
/**
 * Filtering can leave out entries, so `items` becomes a plain list instead of the fixed tuple of
 * the table.
 */
export type SettingsNavGroup = Omit<Group, 'items'> & { items: SettingsNavItem[] };

/** The sections in the order of the sidebar. */
export function settingsNavigation(): SettingsNavGroup[] {
  // Reads the loaders on each call and copies the groups, so the table itself doesn't change.
  // Empty groups go last, after their items have been filtered.
  return NAVIGATION.map((group) => ({
    ...group,
    items: group.items.filter(({ id }) => getSettingsSectionLoader(id)),
  })).filter(({ items }) => items.length > 0);
}

/**
 * Searches the whole table, including sections without a loader. An unknown id gives the first
 * entry, 'models', so callers needn't handle a missing one.
 */
export function findSettingsNavItem(id: string): SettingsNavItem {
  const items: SettingsNavItem[] = NAVIGATION.flatMap((group) => [...group.items]);
  return items.find((item) => item.id === id) ?? NAVIGATION[0].items[0];
}

/** Loads a section's code before the user opens it. If that fails, the section itself will report it. */
export function prefetchSettingsSection(id: SettingsSectionId): void {
  // Without a loader the whole chain stops at `?.`, including `catch`.
  getSettingsSectionLoader(id)?.().catch(() => {});
}
