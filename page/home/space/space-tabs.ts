/*
 * Defines the tabs of a Space and the ids that tie each tab button to its panel.
 */
import {
  Brain,
  FolderOpen,
  ListTodo,
  type LucideIcon,
  MessagesSquare,
  Settings2,
} from 'lucide-react';
import type { SpaceTabId } from '#page/foundation/spaces/space-detail-path.ts';
import { AutomationIcon } from '#page/kit/automation-icon.ts';

/**
 * The order is that of the row and of the arrow keys; Home and End go to its first and last entry.
 */
export const SPACE_TABS = [
  { id: 'projects', label: 'layout.projects', icon: MessagesSquare },
  { id: 'tasks', label: 'layout.tasks-heading', icon: ListTodo },
  { id: 'triggers', label: 'layout.triggers', icon: AutomationIcon },
  { id: 'context', label: 'layout.context', icon: FolderOpen },
  { id: 'memory', label: 'layout.memory', icon: Brain },
  { id: 'workspace-profile', label: 'layout.space-settings', icon: Settings2 },
] as const satisfies { id: SpaceTabId; label: string; icon: LucideIcon }[];

/**
 * Also used to find the button to focus, so build this id only here.
 */
export function spaceTabButtonId(id: SpaceTabId): string {
  return `space-detail-tab-${id}`;
}

export function spaceTabPanelId(id: SpaceTabId): string {
  return `space-detail-panel-${id}`;
}
