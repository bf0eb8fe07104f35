/*
 * Builds the grouped list of shortcuts for the dialog from a fixed table of commands. The keys
 * themselves come from `findShortcut`, so the table decides just the grouping and the order.
 */
import type { MenuCommandId } from '#bridge/menus-and-shortcuts.ts';
import type { DesktopPlatform } from '#bridge/records.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { findShortcut } from '#page/kit/components/shortcut-keys.ts';

/**
 * The literal types are kept, so the translation keys derived from these ids are checked by the
 * compiler; `satisfies` rejects a name that isn't a menu command.
 */
const GROUPS = [
  {
    id: 'general',
    commands: [
      'navigate-home',
      'open-settings',
      'keyboard-shortcuts',
      'global-search',
      'toggle-workspace-sidebar',
      'save-point',
    ],
  },
  {
    id: 'workspace',
    commands: [
      'navigate-workspace',
      'navigate-files',
      'navigate-scheduled',
      'navigate-dispatch',
      'navigate-configuration',
      'new-project',
    ],
  },
  {
    id: 'project',
    commands: [
      'toggle-timeline-view',
      'toggle-preview-panel',
      'open-preview-browser',
      'open-preview-terminal',
      'toggle-session-side-panel',
    ],
  },
  {
    id: 'editing',
    commands: ['undo', 'redo', 'cut', 'copy', 'paste', 'paste-match-style', 'select-all'],
  },
  { id: 'window', commands: ['close-window', 'full-screen', 'minimize', 'quit'] },
] as const satisfies { id: string; commands: MenuCommandId[] }[];

/** Every key combination that the user can learn, in the order in which the list shows them. */
export function getShortcutGroups(platform: DesktopPlatform) {
  return GROUPS.map(({ id, commands }) => ({
    id,
    labelKey: `layout.shortcuts.group-${id}` as const,
    shortcuts: commands.flatMap((command) => {
      // Only the timeline has the two views.
      if (command === 'toggle-timeline-view' && !buildSettings.eventNativeTimelineEnabled)
        return [];
      // One translation key differs from its command: `open-settings` is looked up as
      // `layout.shortcuts.settings`.
      const name = command === 'open-settings' ? 'settings' : command;
      const shortcut = findShortcut(platform, command);
      // A command without keys on this platform yields an empty array, which `flatMap` removes.
      // Its group stays, even if nothing is left in it.
      return shortcut ? [{ ...shortcut, labelKey: `layout.shortcuts.${name}` as const }] : [];
    }),
  }));
}
