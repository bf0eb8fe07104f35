/*
 * Builds a tooltip's line of label and keycap, with an optional description below it. The keys
 * come from the caller's text or are looked up for the current platform.
 */
import type { ReactNode } from 'react';
import type { MenuCommandId } from '#bridge/menus-and-shortcuts.ts';
import { detectPlatform } from '../platform.ts';
import { Keycap } from './keycap.tsx';
import { findShortcut, formatShortcutKeys } from './shortcut-keys.ts';

interface Props {
  label: ReactNode;
  description?: ReactNode;
  shortcutId?: MenuCommandId;
  /** Overrides the keys of `shortcutId`. */
  shortcutLabel?: string;
}

/** The content of a tooltip that shows an action and its keys. */
export function ShortcutTooltipContent({ label, description, shortcutId, shortcutLabel }: Props) {
  const shortcut = shortcutId && findShortcut(detectPlatform(), shortcutId);
  // `||` also lets an empty `shortcutLabel` fall back to the keys that were looked up. When there
  // are none either, `keys` is falsy and the keycap is left out.
  const keys = shortcutLabel || (shortcut && formatShortcutKeys(shortcut.keys));
  const topLine = (
    <div className="flex h-4 items-center justify-between gap-3 text-ds-text-meta">
      <span className="min-w-0">{label}</span>
      {keys && <Keycap size="compact">{keys}</Keycap>}
    </div>
  );
  if (!description) return topLine;
  return (
    <div className="flex flex-col gap-1">
      {topLine}
      <p className="max-w-[224px] text-ds-ink-muted-default text-ds-text-meta">{description}</p>
    </div>
  );
}
