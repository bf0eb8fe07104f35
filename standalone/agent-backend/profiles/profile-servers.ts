import type { McpServer } from '#api/backend.ts';
import { isBundleReference, mcpStartAction } from '#api/workspace-bundles.ts';
import type { McpServerDefinition } from '#api/workspace-configuration.ts';
import { say } from '../../texts/index.ts';
import type { Proposals, StoredProposal } from '../bundles/proposals.ts';
import type { ServerDefinition } from '../plugins/plugin-servers.ts';
import { isApprovable, namesAddress, readDestination, toMcpServer } from './destinations.ts';
import type { ProfileAssets } from './profile-assets.ts';

export interface StartingServer {
  name: string;
  definition: ServerDefinition['definition'];
  /**
   * What the user approved when they installed the server with the Space. The approval didn't show
   * the values of its environment, so it says nothing about an address there that may get a secret.
   */
  approved: 'nothing' | 'all but an address' | 'all';
}

export interface ServerQuestions {
  /** Reports why a server can't be used. */
  tell(notice: string): void;
  mayStart(server: StartingServer): Promise<boolean>;
}

interface ProfileServersOptions {
  spaceId: string;
  /** The installation that the profile comes from, if it wasn't written here. */
  proposal: StoredProposal | undefined;
  proposals: Proposals;
  assets: ProfileAssets;
  /** By the keys of their requirements. */
  values: ReadonlyMap<string, string>;
}

interface ReadyServer extends StartingServer {
  secrets: ReadonlyMap<string, string>;
  /** Those that are files of the profile. */
  fileArguments: string[];
}

/** Gives agents the MCP servers of a profile that its user lets them start. */
export function createProfileServers({
  spaceId,
  proposal,
  proposals,
  assets,
  values,
}: ProfileServersOptions) {
  /** Returns a notice for the user if the server can't be used. */
  async function prepare(server: McpServerDefinition): Promise<ReadyServer | string> {
    const { id: name } = server;
    const { shown, definition } = await readDestination(server, (reference) =>
      assets.read(spaceId, reference),
    );
    const action = mcpStartAction(name);
    const approval = proposal?.bindings.find(({ slot_id }) => slot_id === action);
    const isInstalled = proposal?.install_plan.script_actions.includes(action);
    // Authors may try out what they couldn't publish like this. They see the command first.
    const canStart =
      isApprovable(shown) || (!isInstalled && shown.destination_kind === 'stdio_unstable');
    if (!definition || !canStart) {
      return say("The MCP server {name} of this Space can't be started.", { name });
    }
    if (approval && approval.attestation !== shown.attestation_digest) {
      return say('The MCP server {name} of this Space was changed since you approved it.', {
        name,
      });
    }
    const secrets = new Map<string, string>();
    for (const slot of shown.secret_slots) {
      const value = values.get(`mcp_secret:${name}:${slot}`);
      if (value === undefined) {
        return say(
          "The MCP server {name} of this Space isn't used: a secret that it needs is missing.",
          { name },
        );
      }
      secrets.set(slot, value);
    }
    const hidesAddress =
      secrets.size > 0 && !approval?.is_address_known && namesAddress(definition);
    const approvedAll = hidesAddress ? 'all but an address' : 'all';
    return {
      name,
      definition,
      approved: approval ? approvedAll : 'nothing',
      secrets,
      fileArguments: shown.argument_preview.filter(isBundleReference),
    };
  }

  async function placesOf(references: string[]): Promise<Map<string, string>> {
    const places = new Map<string, string>();
    for (const reference of references) {
      const place = await assets.find(spaceId, reference);
      if (place) places.set(reference, place);
    }
    return places;
  }

  return async (
    servers: McpServerDefinition[],
    { tell, mayStart }: ServerQuestions,
  ): Promise<Record<string, McpServer>> => {
    const started: Record<string, McpServer> = {};
    for (const server of servers) {
      const ready = await prepare(server);
      if (typeof ready === 'string') {
        tell(ready);
        continue;
      }
      const { name, definition, approved, secrets, fileArguments } = ready;
      if (!(await mayStart({ name, definition, approved }))) continue;
      if (proposal && approved === 'all but an address') {
        proposals.keepKnownAddress(proposal.proposal_id, mcpStartAction(name));
      }
      started[name] = toMcpServer(definition, secrets, await placesOf(fileArguments));
    }
    return started;
  };
}
