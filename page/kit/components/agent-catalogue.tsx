/*
 * Describes the built-in agents: their icons, translated names and, for those of a workforce,
 * colour classes. One builder makes the plain option and another adds the colours; the catalogue
 * keeps the coloured entries by type, and the pickers' list puts the single agent before them. A
 * type from elsewhere is any string, so it can be normalized for comparison, and looking it up may
 * find nothing.
 */
import type { ParseKeys } from 'i18next';
import {
  Bot,
  FileText,
  Globe,
  Images,
  type LucideIcon,
  Megaphone,
  SquareTerminal,
} from 'lucide-react';
import type { ReactElement } from 'react';
import { translate } from '#page/foundation/texts/translation.ts';

export const SINGLE_AGENT_TYPE = 'single_agent';

/** The built-in agents of a workforce. The type of a worker that the user made is its name. */
export type WorkforceAgentType =
  | 'developer_agent'
  | 'browser_agent'
  | 'document_agent'
  | 'multi_modal_agent'
  | 'social_media_agent';
export type AgentType = typeof SINGLE_AGENT_TYPE | WorkforceAgentType;

interface AgentTypeOption {
  id: AgentType;
  readonly name: string;
  icon: ReactElement;
}

/** Classes for the agent's colour. */
interface AgentColors {
  textColor: string;
  bgColor: string;
  shapeColor: string;
  borderColor: string;
  bgColorLight: string;
}

type AgentTypeDisplay = AgentTypeOption & AgentColors;

/**
 * The `Record` type makes a new agent type fail to compile until it has an icon.
 */
export const AGENT_ICONS: Record<AgentType, LucideIcon> = {
  single_agent: Bot,
  developer_agent: SquareTerminal,
  browser_agent: Globe,
  document_agent: FileText,
  multi_modal_agent: Images,
  social_media_agent: Megaphone,
};

function optionOf(id: AgentType, nameKey: ParseKeys): AgentTypeOption {
  // The capital letter matters: JSX would take a lower-case name for an HTML tag.
  const Icon = AGENT_ICONS[id];
  return {
    id,
    // A getter, because the language may change.
    get name() {
      return translate(nameKey);
    },
    icon: <Icon aria-hidden className="size-icon-md text-ds-ink-default-default" />,
  };
}

function displayOf(id: AgentType, nameKey: ParseKeys, colors: AgentColors): AgentTypeDisplay {
  // The option has to be the target. `Object.assign` reads the getters of its sources, so copying
  // the option into another object would freeze the name in the language of that moment, while a
  // target keeps its getter.
  return Object.assign(optionOf(id, nameKey), colors);
}

/**
 * The order here is also the order in the pickers. The class names are written out in full because
 * Tailwind finds them only as whole strings in the source.
 */
export const AgentTypeCatalog: Record<WorkforceAgentType, AgentTypeDisplay> = {
  developer_agent: displayOf('developer_agent', 'layout.developer-agent', {
    textColor: 'text-ds-text-terminal-default-default',
    bgColor: 'bg-ds-bg-terminal-default-default',
    shapeColor: 'bg-ds-bg-terminal-subtle-default',
    borderColor: 'border-ds-border-terminal-default-default',
    bgColorLight: 'bg-emerald-200 dark:bg-emerald-950',
  }),
  browser_agent: displayOf('browser_agent', 'layout.browser-agent', {
    textColor: 'text-blue-700 dark:text-blue-300',
    bgColor: 'bg-ds-bg-browser-default-default',
    shapeColor: 'bg-ds-bg-browser-subtle-default',
    borderColor: 'border-ds-border-browser-default-default',
    bgColorLight: 'bg-blue-200 dark:bg-blue-950',
  }),
  document_agent: displayOf('document_agent', 'layout.document-agent', {
    textColor: 'text-yellow-700 dark:text-yellow-300',
    bgColor: 'bg-ds-bg-document-default-default',
    shapeColor: 'bg-ds-bg-document-subtle-default',
    borderColor: 'border-ds-border-document-default-default',
    bgColorLight: 'bg-yellow-200 dark:bg-yellow-950',
  }),
  multi_modal_agent: displayOf('multi_modal_agent', 'layout.multi-modal-agent', {
    textColor: 'text-fuchsia-700 dark:text-fuchsia-300',
    bgColor: 'bg-ds-neutral-default-default',
    shapeColor: 'bg-ds-neutral-subtle-default',
    borderColor: 'border-ds-hairline-default-default',
    bgColorLight: 'bg-fuchsia-200 dark:bg-fuchsia-950',
  }),
  social_media_agent: displayOf('social_media_agent', 'layout.social-media-agent', {
    textColor: 'text-purple-700 dark:text-purple-300',
    bgColor: 'bg-violet-700',
    shapeColor: 'bg-violet-300',
    borderColor: 'border-violet-700 dark:border-violet-400',
    bgColorLight: 'bg-purple-50 dark:bg-purple-950',
  }),
};

/** Undefined for a worker that the user made. */
export function findAgentType(type: string): AgentTypeDisplay | undefined {
  // Looks at own properties only: a worker named `constructor` would otherwise find what the
  // object inherits.
  return Object.hasOwn(AgentTypeCatalog, type)
    ? AgentTypeCatalog[type as WorkforceAgentType]
    : undefined;
}

/** For pickers. */
export const AGENT_TYPE_OPTIONS: readonly AgentTypeOption[] = [
  optionOf(SINGLE_AGENT_TYPE, 'layout.workspace-session-single-agent'),
  ...Object.values(AgentTypeCatalog),
];

/** Prepares a type for comparison. A worker's type is its name. */
export function normalizeAgentType(value: unknown): string {
  // Null and undefined become an empty string rather than the words "null" and "undefined".
  const type = String(value ?? '').trim();
  // Only the single agent is recognized in any case and with an optional prefix:
  // `Agents.SINGLE_agent` gives `single_agent`. Other types are just trimmed and keep their case,
  // since `My Worker` is a name.
  return /^(?:agents\.)?single_agent$/i.test(type) ? SINGLE_AGENT_TYPE : type;
}
