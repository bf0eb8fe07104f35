/*
 * Supplies the built-in agents and the short tags shown for an agent. Both the default agents and
 * the capability table are keyed by agent type, and a type missing from that table is treated as a
 * custom worker, described by its tools.
 */
import { translate } from '#page/foundation/texts/translation.ts';
import {
  AgentTypeCatalog,
  type WorkforceAgentType,
} from '#page/kit/components/agent-catalogue.tsx';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';

/** The agents that every workforce has, even before a plan gives them work. */
export const DEFAULT_WORKFORCE_AGENTS: readonly TaskAgent[] = [
  builtInAgent('developer_agent', ['Human Toolkit', 'Terminal Toolkit', 'Note Taking Toolkit']),
  builtInAgent('browser_agent', [
    'Search Toolkit',
    'Browser Toolkit',
    'Human Toolkit',
    'Note Taking Toolkit',
    'Terminal Toolkit',
  ]),
  builtInAgent('multi_modal_agent', [
    'Video Downloader Toolkit',
    'Audio Analysis Toolkit',
    'Screenshot Toolkit',
    'Open AI Image Toolkit',
    'Human Toolkit',
    'Terminal Toolkit',
    'Note Taking Toolkit',
    'Search Toolkit',
  ]),
  builtInAgent('document_agent', [
    'File Write Toolkit',
    'Pptx Toolkit',
    'Human Toolkit',
    'Mark It Down Toolkit',
    'Excel Toolkit',
    'Note Taking Toolkit',
    'Terminal Toolkit',
    'Google Drive Mcp Toolkit',
  ]),
];

/**
 * The type doubles as the id, since no run has given the agent one yet. These objects are made
 * once and shared, so a caller must copy them before changing their lists. A spread copy also
 * fixes the name in the language of that moment.
 */
function builtInAgent(type: WorkforceAgentType, tools: string[]): TaskAgent {
  return {
    agent_id: type,
    type,
    // A getter, because the language may change.
    get name() {
      return AgentTypeCatalog[type].name;
    },
    tools,
    tasks: [],
    log: [],
    activeWebviewIds: [],
  };
}

const AGENT_CAPABILITIES = {
  developer_agent: ['terminal', 'screen'],
  browser_agent: ['browser', 'search'],
  multi_modal_agent: ['images', 'video', 'audio', 'drawing'],
  document_agent: ['files', 'data', 'documents'],
} as const;

/** The tags under an agent's name: what it can do, or the tools of a custom worker. */
export function getAgentCapabilityTags({
  type,
  tools = [],
}: Pick<TaskAgent, 'type' | 'tools'>): string[] {
  // Looks at own keys only, so a custom worker called "constructor" isn't mistaken for a built-in
  // agent.
  if (Object.hasOwn(AGENT_CAPABILITIES, type)) {
    return AGENT_CAPABILITIES[type as keyof typeof AGENT_CAPABILITIES].map(
      (capability) => `# ${translate(`agents.capability-${capability}`)} `,
    );
  }
  // Empty names go first, so ['web_search', ''] gives just "# web search", and a list of nothing
  // but empty names ends in the fallback.
  const tags = tools.filter(Boolean).map((tool) => `# ${tool.replaceAll('_', ' ')}`);
  return tags.length > 0 ? tags : [translate('agents.no-toolkits')];
}
