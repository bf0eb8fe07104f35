/*
 * Stores the installations of bundles and works out what each still lacks before a Space can use
 * it. planInstallation derives from a manifest the slots and actions that the user has to settle;
 * bindings and values are then recorded against those names. Changes go through Proposals.change,
 * which raises the version that expect compares with the caller's. What is missing isn't stored
 * but computed by view on each call, from the plan, the bindings and the present state of the
 * secret store.
 */
import type {
  InstallPlan,
  InstallProposal,
  InstallProposalView,
  LocalValueBinding,
  ValueRequirement,
} from '#api/bundle-installs.ts';
import { type BundleAsset, isBundleReference, mcpStartAction } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import type { Records } from '#disk/records.ts';
import { checkConfiguration } from '../../bundles/manifest.ts';
import { Refused } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import { type Destination, isApprovable } from '../profiles/destinations.ts';
import type { SecretPlace, Secrets } from '../profiles/secrets.ts';

/** A folder, a connection or an approval that the user gave. `slot_id` names what it is for. */
interface StoredBinding {
  /**
   * Folders, connections and approvals share one list, so this name alone tells them apart. A
   * proposal holds at most one binding for each.
   */
  slot_id: string;
  local_path?: string;
  connection_id?: string;
  /** Identifies exactly what was approved. */
  attestation?: string;
  /** Whether the user has also allowed the addresses in the server's environment. */
  is_address_known?: boolean;
}

/**
 * A reference to a secret or setting, not its content. The version starts at 1 and rises when the
 * value is replaced.
 */
interface StoredValue extends Omit<LocalValueBinding, 'expected_binding_version'> {
  version: number;
}

export interface StoredProposal extends InstallProposal {
  request_id: string;
  manifest: WorkspaceConfiguration;
  /** With the digests of the published versions, which are the ones that the user approves. */
  assets: Pick<BundleAsset, 'logical_path' | 'content_digest' | 'executable'>[];
  /** Connectors that the cloud doesn't offer, so the user can't connect them. */
  missing_services: string[];
  /**
   * Both lists start empty. They are replaced as a whole on a change, not altered in place.
   */
  bindings: StoredBinding[];
  values: StoredValue[];
  /** The last request that changed values, so that it isn't applied twice. */
  value_request?: string;
  created_at: number;
}

const SKILL_ACTION = 'skill.use:';

/** Installations of bundles, from the first request until the Space can use them. */
export class Proposals {
  private readonly table;
  /** Installations in progress. Any others that are stored as such were interrupted. */
  private readonly active = new Set<string>();

  constructor(
    records: Records,
    private readonly secrets: Secrets,
  ) {
    this.table = records.table<StoredProposal>('bundle_installs');
  }

  /**
   * The set of active ids lives in memory, so after a restart a stored materializing has no entry
   * there and is turned into needs_attention, from which the user can try again. A mere read can
   * therefore write and raise the version.
   */
  find(id: string): StoredProposal | undefined {
    const proposal = this.table.get(id);
    const isInterrupted = proposal?.state === 'materializing' && !this.active.has(id);
    return isInterrupted ? this.change(proposal, { state: 'needs_attention' }) : proposal;
  }

  get(id: string): StoredProposal {
    const proposal = this.find(id);
    if (proposal) return proposal;
    throw new Refused(404, say('This installation is not known on this computer'));
  }

  /** Returns the proposal. Refuses a change that is based on an older version. */
  expect(id: string, version: number, ...states: InstallProposal['state'][]): StoredProposal {
    // Reading comes first, as it may itself raise the version of an interrupted installation. The
    // version is compared before the state, so an outdated page is told to look again.
    const proposal = this.get(id);
    if (proposal.version !== version) {
      throw new Refused(409, say('This installation was changed meanwhile. Look at it again.'));
    }
    if (states.includes(proposal.state)) return proposal;
    const { state } = proposal;
    throw new Refused(409, say("This can't be done while the installation is {state}", { state }));
  }

  add(proposal: StoredProposal): StoredProposal {
    return this.table.put(proposal.proposal_id, proposal);
  }

  /**
   * Builds on the proposal given, not on the stored one, so the caller has to hold the latest
   * record. The version is written last and can't be set through the change: 3 becomes 4 whatever
   * the change contains.
   */
  change(proposal: StoredProposal, change: Partial<StoredProposal>): StoredProposal {
    const version = proposal.version + 1;
    return this.table.put(proposal.proposal_id, { ...proposal, ...change, version });
  }

  /**
   * A new binding replaces the earlier one of its slot completely. Approving a server again thus
   * drops is_address_known, and the addresses have to be allowed anew.
   */
  bind(proposal: StoredProposal, binding: StoredBinding): StoredProposal {
    const others = proposal.bindings.filter(({ slot_id }) => slot_id !== binding.slot_id);
    return this.change(proposal, { bindings: [...others, binding] });
  }

  /**
   * Adds to an approval that exists and keeps its attestation. Without a proposal or a binding for
   * this action it does nothing, so it can't create an approval.
   */
  keepKnownAddress(id: string, action: string): void {
    const proposal = this.find(id);
    const binding = proposal?.bindings.find(({ slot_id }) => slot_id === action);
    if (proposal && binding) this.bind(proposal, { ...binding, is_address_known: true });
  }

  /** Marks the installation as in progress until `work` has ended. */
  async whileAtWork<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
    this.active.add(id);
    try {
      return await work();
    } finally {
      // Also runs when the work fails. An id left behind would keep a stuck installation from
      // being seen as interrupted.
      this.active.delete(id);
    }
  }

  /** Returns the installation that the Space's current profile came from. */
  ofSpace(spaceId: string): StoredProposal | undefined {
    // A Space can have had several bundles installed. The one created last wins: of 100 and 200 in
    // created_at, it is 200. Without a materialized one the result is undefined.
    return this.inSpace(spaceId)
      .filter(({ state }) => state === 'materialized')
      .sort((a, b) => a.created_at - b.created_at)
      .at(-1);
  }

  inSpace(spaceId: string): StoredProposal[] {
    return this.table.all().filter(({ space_id }) => space_id === spaceId);
  }

  remove(id: string): void {
    this.table.remove(id);
  }

  /**
   * The requirement key serves as the slot of the secret. Together with Space and revision it ties
   * the secret to this use, so checking and reading have to build the place in the same way.
   */
  placeOf({ space_id, revision_id }: StoredProposal, value: StoredValue): SecretPlace {
    const { secret_ref, account_scope_digest, requirement_key: slot_id } = value;
    return { secret_ref, account_scope_digest, space_id, revision_id, slot_id };
  }

  async view(proposal: StoredProposal, cleanup?: string[]): Promise<InstallProposalView> {
    // Takes out what the page doesn't get as it is stored, such as the manifest and the values. A
    // new field of StoredProposal is shown unless it is taken out here too.
    const { manifest, bindings, values, request_id, value_request, created_at, ...rest } = proposal;
    const { missing_services, assets, ...shown } = rest;
    // Earlier versions began to install damaged profiles, too.
    checkConfiguration(manifest);
    const requirements = await Promise.all(
      listRequirements(manifest, proposal.install_plan).map(async (one) => {
        const value = values.find(({ requirement_key }) => requirement_key === one.requirement_key);
        // A value can be configured and yet not available, when its secret has gone from the store
        // since. Such a value counts as missing if it is required.
        const available =
          value !== undefined && (await this.secrets.isAvailable(this.placeOf(proposal, value)));
        return {
          ...one,
          configured: value !== undefined,
          available,
          binding_version: value?.version ?? null,
        };
      }),
    );
    // The list is made of messages for the user, and an empty one means ready.
    const missing = findMissing(proposal, requirements);
    return {
      proposal: shown,
      bindings: bindings.map(({ slot_id }) => ({ slot_id, current: true })),
      value_requirements: requirements,
      readiness: { ready: missing.length === 0, missing_requirements: missing },
      ...(proposal.state === 'materialized' && runtimeReadiness(proposal, missing)),
      ...(cleanup && { cleanup_secret_refs: cleanup }),
    };
  }
}

/**
 * Fixes what the user is asked for. Later steps compare slots and actions with this plan and don't
 * derive them from the manifest again.
 */
export function planInstallation(
  { spec }: WorkspaceConfiguration,
  bundle: Pick<InstallPlan, 'public_coordinate' | 'asset_count' | 'asset_bytes'>,
  destinations: Destination[],
): InstallPlan {
  // Only context entries of this kind that name a slot need a folder. Two entries with the slot
  // "docs" lead to one question, because duplicates are dropped below.
  const slots = spec.context.flatMap(({ kind, slot }) =>
    kind === 'local_path_slot' && slot ? [slot] : [],
  );
  // Skills from elsewhere get no action to approve, since the bundle doesn't bring their files.
  const skills = spec.skills.map(({ ref }) => ref).filter(isBundleReference);
  return {
    ...bundle,
    permission_profile: spec.permissions.profile,
    connector_slots: spec.connectors.map(({ connectionSlot, connector, requiredGrants }) => ({
      slot_id: connectionSlot,
      connector_id: connector,
      required_grants: requiredGrants,
    })),
    local_path_slots: [...new Set(slots)],
    script_actions: [
      ...spec.mcpServers.map(({ id }) => mcpStartAction(id)),
      ...skills.map((ref) => SKILL_ACTION + ref),
    ],
    mcp_destinations: destinations.map(({ shown }) => shown),
  };
}

/**
 * Gives the same string that the plan lists, so an approval can be found by the skill's reference.
 */
export function skillAction(reference: string): string {
  return SKILL_ACTION + reference;
}

type Requirement = Omit<ValueRequirement, 'configured' | 'available' | 'binding_version'>;

function listRequirements({ spec }: WorkspaceConfiguration, plan: InstallPlan): Requirement[] {
  const variables = (spec.environment?.variables ?? []).map(
    ({ name, description, example, required }): Requirement => ({
      requirement_key: `environment:${name}`,
      requirement_kind: 'environment',
      name,
      description,
      example,
      required,
    }),
  );
  // A server that can't be started doesn't need anything.
  const servers = (plan.mcp_destinations ?? []).filter(isApprovable);
  // The server's id is part of the key, so two servers can each have a slot "token":
  // mcp_secret:a:token and mcp_secret:b:token are separate values.
  const secrets = servers.flatMap(({ mcp_id, secret_slots }) =>
    secret_slots.map(
      (slot_id): Requirement => ({
        requirement_key: `mcp_secret:${mcp_id}:${slot_id}`,
        requirement_kind: 'mcp_secret',
        slot_id,
        mcp_id,
        required: true,
      }),
    ),
  );
  return [...variables, ...secrets];
}

/** Returns messages for the user. */
function findMissing(
  { install_plan, bindings, missing_services }: StoredProposal,
  requirements: ValueRequirement[],
): string[] {
  // Looks at the name alone. Whether a folder still exists or a connection still works isn't
  // checked here.
  const isBound = (slot: string) => bindings.some(({ slot_id }) => slot_id === slot);
  // The approval of these servers is refused by the route, so listing them as missing would leave
  // an installation that could never be completed. Connectors without a service are passed over
  // below for the same reason.
  const unable = (install_plan.mcp_destinations ?? [])
    .filter((one) => !isApprovable(one))
    .map(({ mcp_id }) => mcpStartAction(mcp_id));
  return [
    ...requirements
      .filter(({ required, available }) => required && !available)
      .map(({ name, slot_id, mcp_id }) =>
        name
          ? say('Value of {name}', { name })
          : say('Secret {name} for {server}', { name: slot_id, server: mcp_id }),
      ),
    ...install_plan.local_path_slots
      .filter((slot) => !isBound(slot))
      .map((slot) => say('Folder {name}', { name: slot })),
    ...install_plan.connector_slots
      .filter(
        ({ slot_id, connector_id }) =>
          !isBound(slot_id) && !missing_services.includes(connector_id),
      )
      .map(({ connector_id }) => say('Connection to {name}', { name: connector_id })),
    ...install_plan.script_actions
      .filter((action) => !isBound(action) && !unable.includes(action))
      .map((action) => say('Approval of {name}', { name: action })),
  ];
}

/**
 * Tells what may keep an installed profile from running. Unlike the missing requirements, most of
 * these issues don't stop the installation, so a bundle can be installed and still be unavailable.
 */
function runtimeReadiness(proposal: StoredProposal, missing: string[]) {
  const { manifest, install_plan, missing_services } = proposal;
  const { skills, mcpServers } = manifest.spec;
  const references = [
    ...skills.map(({ ref }) => ref),
    ...mcpServers.map(({ definition }) => definition),
  ];
  // Servers passed over by findMissing come up again here, but only if their definition is part of
  // the bundle.
  const unable = (install_plan.mcp_destinations ?? []).filter((one) => !isApprovable(one));
  const issues = [
    ...(missing.length > 0 ? ['local_setup_incomplete'] : []),
    ...(missing_services.length > 0 ? ['connector_runtime_adapter_unavailable'] : []),
    ...(references.some((one) => one.startsWith('registry://'))
      ? ['registry_dependencies_unmaterialized']
      : []),
    ...(unable.some(({ definition_ref }) => isBundleReference(definition_ref))
      ? ['mcp_destination_confirmation_required']
      : []),
  ];
  return {
    runtime_readiness: issues.length > 0 ? 'unavailable' : 'ready',
    runtime_readiness_issues: issues,
  };
}
