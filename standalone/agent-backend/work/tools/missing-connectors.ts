import type { McpServer } from '#api/backend.ts';
import { say } from '../../../texts/index.ts';
import type { Connectors } from './mcp-tools.ts';
import { createTool, type Tool } from './tool.ts';

/** How long an automation waits for its connectors before it begins. */
const LONGEST_DELAY_MS = 2 * 60_000;
/** Users' own tasks never wait that long. */
const SILENT_MS = 10_000;

interface MissingServer {
  name: string;
  server: McpServer;
  isUsers: boolean;
}

/** What a run's agents do about connectors that are still starting, or have failed. */
export class MissingConnectors {
  private begin: number | undefined;
  /** Why connectors that an agent needed weren't there, by their names. */
  private readonly reasons = new Map<string, string>();

  constructor(
    private readonly connectors: () => Connectors,
    /** Nobody sits waiting for an automation, and nobody would notice that it lacked something. */
    private readonly isAutomation: boolean,
  ) {}

  /** Until when agents wait before they begin without a connector, if that is longer than usual. */
  get until(): number | undefined {
    if (!this.isAutomation) return undefined;
    this.begin ??= Date.now();
    return this.begin + LONGEST_DELAY_MS;
  }

  /** Tells whoever looks at an automation what it is waiting for. */
  async explain<Found>(looking: Promise<Found>, tell: (notice: string) => void): Promise<Found> {
    const notice = say('Waiting for connectors that are still starting.');
    const timer = setTimeout(() => tell(notice), SILENT_MS);
    try {
      return await looking;
    } finally {
      clearTimeout(timer);
    }
  }

  /** Returns why an automation hasn't done its work, if a connector was missing for it to the end. */
  get failure(): string | undefined {
    return this.isAutomation ? [...this.reasons.values()][0] : undefined;
  }

  /** Returns the tool with which an agent waits for these servers. */
  tools(missing: MissingServer[]): Record<string, Tool> {
    if (missing.length === 0) return {};
    const wait = createTool('wait_for_connector', {
      label: ({ name }) => ({ kit: `${name} MCP`, method: 'wait for connector', input: '' }),
      use: async ({ name }) => {
        const one = missing.find((server) => server.name === name);
        if (!one) {
          const names = missing.map((server) => server.name).join(', ');
          throw new Error(`It isn't missing. These are: ${names}`);
        }
        await this.wait(one);
        return `${name} is ready. You have its tools now.`;
      },
      canBeginAgain: true,
    });
    return { wait_for_connector: wait };
  }

  private async wait({ name, server, isUsers }: MissingServer): Promise<void> {
    const isReady = await this.connectors()
      .wait(name, server, isUsers)
      .catch(({ message: reason }: Error) => {
        throw this.note(name, say("The connector {name} doesn't work: {reason}", { name, reason }));
      });
    if (!isReady) throw this.note(name, say('The connector {name} has not started yet.', { name }));
    this.reasons.delete(name);
  }

  private note(name: string, reason: string): Error {
    this.reasons.set(name, reason);
    return new Error(reason);
  }
}
