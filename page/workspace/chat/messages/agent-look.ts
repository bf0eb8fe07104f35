import { Bot, CodeXml, FileText, Globe, Images, type LucideIcon, Share2 } from 'lucide-react';

const BUILT_IN: Record<string, { name: string; icon: LucideIcon }> = {
  developer_agent: { name: 'Developer Agent', icon: CodeXml },
  browser_agent: { name: 'Browser Agent', icon: Globe },
  document_agent: { name: 'Document Agent', icon: FileText },
  multi_modal_agent: { name: 'Multi Modal Agent', icon: Images },
  social_media_agent: { name: 'Social Media Agent', icon: Share2 },
};

export function builtInAgentName(type: string): string | undefined {
  return BUILT_IN[type]?.name;
}

export function agentIcon(type: string): LucideIcon {
  return BUILT_IN[type]?.icon ?? Bot;
}
