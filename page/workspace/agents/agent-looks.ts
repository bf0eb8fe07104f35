import { CodeXml, FileText, Globe, Images, type LucideIcon, Share2 } from 'lucide-react';

interface AgentLook {
  /** Also in other languages. */
  name: string;
  nameKey: `layout.${string}-agent`;
  icon: LucideIcon;
  /** Classes: of its name, of a chip behind the name, of its frame while it is at work. */
  text: string;
  chip: string;
  border: string;
}

/** How the built-in agents are shown. A user's worker goes by its own name, without a colour. */
export const AGENT_LOOKS = {
  developer_agent: {
    name: 'Developer Agent',
    nameKey: 'layout.developer-agent',
    icon: CodeXml,
    text: 'text-ds-text-terminal-default-default',
    chip: 'bg-ds-bg-terminal-subtle-default',
    border: 'border-ds-border-terminal-default-default',
  },
  browser_agent: {
    name: 'Browser Agent',
    nameKey: 'layout.browser-agent',
    icon: Globe,
    text: 'text-ds-text-browser-default-default',
    chip: 'bg-ds-bg-browser-subtle-default',
    border: 'border-ds-border-browser-default-default',
  },
  document_agent: {
    name: 'Document Agent',
    nameKey: 'layout.document-agent',
    icon: FileText,
    text: 'text-ds-text-document-default-default',
    chip: 'bg-ds-bg-document-subtle-default',
    border: 'border-ds-border-document-default-default',
  },
  multi_modal_agent: {
    name: 'Multi Modal Agent',
    nameKey: 'layout.multi-modal-agent',
    icon: Images,
    text: 'text-fuchsia-600',
    chip: 'bg-ds-neutral-subtle-default',
    border: 'border-ds-hairline-default-default',
  },
  social_media_agent: {
    name: 'Social Media Agent',
    nameKey: 'layout.social-media-agent',
    icon: Share2,
    text: 'text-purple-600',
    chip: 'bg-purple-500/15',
    border: 'border-violet-500',
  },
} as const satisfies Record<string, AgentLook>;

export type BuiltInAgentType = keyof typeof AGENT_LOOKS;

export function findAgentLook(type: string) {
  return Object.hasOwn(AGENT_LOOKS, type) ? AGENT_LOOKS[type as BuiltInAgentType] : undefined;
}
