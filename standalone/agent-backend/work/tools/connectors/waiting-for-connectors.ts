import type { McpServer } from '#api/backend.ts';
import { say } from '../../../../texts/index.ts';
import { createTool, type Tool } from '../tool.ts';
import { toolName } from './connector-tool.ts';
import {
  type Connectors,
  describeDelay,
  describeFailure,
  type ServerProblem,
} from './connectors-of-account.ts';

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
  /** Why connectors aren't there that an agent wanted to use, by their names. */
  private readonly needed = new Map<string, string>();
  /** Why connectors aren't there that nobody has asked for, by their names. */
  private readonly others = new Map<string, string>();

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

  /** Call this when an agent has to do without the connector. */
  miss(name: string, reason: string): void {
    this.others.set(name, reason);
  }

  /** Call this when agents have the tools of these connectors. */
  noteReady(names: string[]): void {
    for (const name of names) this.others.delete(name);
  }

  /** Call this when an agent has called a tool of the connector. */
  noteCall(name: string, problem?: ServerProblem): void {
    this.forget(name);
    if (problem?.isLasting) this.note(name, problem.reason);
    else if (problem) this.miss(name, problem.reason);
  }

  /** Returns why there is no tool of this name, if it belongs to one of the connectors. */
  explainCall(tool: string): string | undefined {
    const one = [...this.others].find(([name]) => tool.startsWith(toolName(name, '')));
    return one && `${this.note(...one).message} wait_for_connector waits until it is ready.`;
  }

  /**
   * Returns why an automation hasn't done its work, if a connector was missing for it to the end. `findNeeded` returns
   * which of these connectors the work needed. Many agents just give up without one.
   */
  async findFailure(
    findNeeded: (names: string[]) => Promise<string | undefined>,
  ): Promise<string | undefined> {
    if (!this.isAutomation) return undefined;
    const [known] = this.needed.values();
    if (known || this.others.size === 0) return known;
    const name = await findNeeded([...this.others.keys()]);
    return name && this.others.get(name);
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
      .catch((error: Error) => {
        throw this.note(name, describeFailure(name, error));
      });
    if (!isReady) throw this.note(name, describeDelay(name));
    this.forget(name);
  }

  private note(name: string, reason: string): Error {
    this.needed.set(name, reason);
    return new Error(reason);
  }

  private forget(name: string): void {
    this.needed.delete(name);
    this.others.delete(name);
  }
}
