/*
 * Holds the fixed tables from which the settings page is built. One gives the sections in their
 * order, which serves both the navigation and the editor's lists; the other gives the icon and
 * text words for each kind of resource. A section with a `kind` gets a count in the navigation and
 * a list in the editor, while one without is rendered by a component of its own.
 */
import {
  Bot,
  Cable,
  FileText,
  KeyRound,
  type LucideIcon,
  Package,
  ScrollText,
  Server,
} from 'lucide-react';
import type { ResourceKind } from './document.ts';

/**
 * The order of these entries matters beyond display: the navigation finds the active section by
 * assuming that each one begins below the one before.
 */
interface Section {
  /** Also the id of its element. */
  id: string;
  /**
   * Completes the translation key of the navigation's label, so a new name needs a text too.
   */
  name:
    | 'identity'
    | 'model'
    | 'environment'
    | 'instructions'
    | 'context'
    | 'agents'
    | 'skills'
    | 'connectors'
    | 'mcp-servers';
  /** The kind of resource that it lists, if any. */
  kind?: ResourceKind;
}

/** In the order of the page. */
export const SPACE_SETTINGS_SECTIONS: Section[] = [
  { id: 'space-settings-identity', name: 'identity' },
  { id: 'space-settings-model', name: 'model' },
  { id: 'space-settings-environment', name: 'environment', kind: 'environment' },
  { id: 'space-settings-instructions', name: 'instructions', kind: 'instruction' },
  { id: 'space-settings-context', name: 'context', kind: 'context' },
  { id: 'space-settings-agents', name: 'agents', kind: 'agent' },
  { id: 'space-settings-skills', name: 'skills', kind: 'skill' },
  { id: 'space-settings-connectors', name: 'connectors', kind: 'connector' },
  { id: 'space-settings-mcp-servers', name: 'mcp-servers', kind: 'mcp' },
];

/** Each list's icon, and the words in the keys of its texts. */
export const COLLECTIONS = {
  environment: { plural: 'environment', single: 'variable', Icon: KeyRound },
  instruction: { plural: 'instructions', single: 'instruction', Icon: ScrollText },
  context: { plural: 'context', single: 'context', Icon: FileText },
  agent: { plural: 'agents', single: 'agent', Icon: Bot },
  skill: { plural: 'skills', single: 'skill', Icon: Package },
  connector: { plural: 'connectors', single: 'connector', Icon: Cable },
  mcp: { plural: 'mcp', single: 'mcp', Icon: Server },
} as const satisfies Record<ResourceKind, { plural: string; single: string; Icon: LucideIcon }>;
