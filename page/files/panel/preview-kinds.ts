/*
 * Lists the kinds of preview that the user can choose and finds the icon for a tab of any type.
 * Tab types outside the list get their icon in the function.
 */
import {
  FileText,
  GitCompareArrows,
  Globe,
  LayoutGrid,
  type LucideIcon,
  SquareTerminal,
  Workflow,
} from 'lucide-react';
import type { MenuCommandId } from '#bridge/menus-and-shortcuts.ts';
import type { PreviewTabType } from '#page/foundation/tabs/preview-tabs.ts';

interface PreviewKind {
  type: 'browser' | 'file' | 'review' | 'terminal';
  Icon: LucideIcon;
  shortcutId?: MenuCommandId;
}

/** What the user can open, in this order. */
export const PREVIEW_KINDS: PreviewKind[] = [
  { type: 'browser', Icon: Globe, shortcutId: 'open-preview-browser' },
  { type: 'file', Icon: FileText },
  { type: 'review', Icon: GitCompareArrows },
  { type: 'terminal', Icon: SquareTerminal, shortcutId: 'open-preview-terminal' },
];

/**
 * A canvas can't be chosen from the list, so its icon is named here. Any other type that isn't
 * listed gets the grid.
 */
export function getPreviewTabIcon(type: PreviewTabType): LucideIcon {
  const kind = PREVIEW_KINDS.find((one) => one.type === type);
  return kind?.Icon ?? (type === 'canvas' ? Workflow : LayoutGrid);
}
