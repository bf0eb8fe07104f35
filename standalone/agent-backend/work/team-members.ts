import type { ChatRunRequest } from '#api/backend.ts';
import type { ProfileAtWork } from '../profiles/profile-at-work.ts';
import type { Member } from './briefing.ts';
import { ALL_KITS } from './toolbox.ts';

/** One agent with two names, because the page and stored teams know both. */
const OFFICE = {
  description:
    'runs commands, writes code, reads and compares documents, writes texts, tables, reports and web pages.',
  tools: ['Terminal Toolkit', 'File Toolkit'],
};
const MEMBERS: (Member & { tools: string[] })[] = [
  { name: 'developer_agent', ...OFFICE },
  {
    name: 'browser_agent',
    description: 'opens web pages, reads them, clicks and fills in forms; also writes files.',
    tools: ALL_KITS,
  },
  { name: 'document_agent', ...OFFICE },
];

/** Who can work in a team, and with what. */
export class Members {
  constructor(
    private readonly request: ChatRunRequest,
    private readonly profile: ProfileAtWork,
    private readonly canBrowse: boolean,
  ) {}

  get all(): typeof MEMBERS {
    const builtIn = MEMBERS.filter(({ name }) => this.canBrowse || name !== 'browser_agent');
    const others = [...builtIn, ...this.request.new_agents];
    // If an agent with this name already exists, the profile only adds to what that agent has.
    const own = this.profile.members.filter(
      (member) => !others.some(({ name }) => name === member.name),
    );
    return [...own.map((member) => ({ ...member, tools: ALL_KITS })), ...others];
  }

  /** Returns what the coordinator knows of them. Workers don't have the `shared` connectors. */
  withConnectors(shared: string[]): Member[] {
    const workers = this.request.new_agents;
    return this.all.map(({ name, description }) => {
      const isWorker = workers.some((one) => one.name === name);
      const connectors = isWorker ? this.connectorsOf(name) : shared;
      if (connectors.length === 0) return { name, description };
      return { name, description: `${description} (connectors: ${connectors.join(', ')})` };
    });
  }

  /** Returns those that the user chose for this worker. */
  connectorsOf(name: string): string[] {
    const { new_agents, installed_mcp } = this.request;
    const worker = new_agents.find((one) => one.name === name);
    // Every agent has the others, even if the user has connected nothing.
    const others = installed_mcp?.mcpServers ?? {};
    return Object.keys(worker?.mcp_tools?.mcpServers ?? {}).filter((one) => !(one in others));
  }
}
