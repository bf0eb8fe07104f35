/*
 * Provides the HTTP routes that take a published bundle from the cloud into a Space. Creating a
 * proposal downloads and verifies the bundle, stores its files under the proposal's id and records
 * a plan; the user then decides, binds folders, connections, approvals and values, and finally
 * materializes. Changes to an existing proposal name the version they are based on, and Proposals
 * refuses an outdated one. Handlers that have to wait check that version after their last wait,
 * directly before they write. Repeating the first request, a change of values or the
 * materialization returns the stored result instead of doing the work twice.
 */
import type { AccountId, User } from '#api/user.ts';
import { mcpStartAction, stripBundleScheme } from '#api/workspace-bundles.ts';
import type { WorkspaceConfiguration } from '#api/workspace-configuration.ts';
import {
  checkAssetPath,
  checkConfiguration,
  digestOfRecord,
  LARGEST_BUNDLE,
  sha256,
} from '../../bundles/manifest.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import type { Configurations } from '../profiles/configurations.ts';
import { isApprovable, readDestination } from '../profiles/destinations.ts';
import type { AssetFile, ProfileAssets } from '../profiles/profile-assets.ts';
import type { Secrets } from '../profiles/secrets.ts';
import { findFolder, userOf } from '../spaces/workspaces.ts';
import { type Coordinate, openCloudBundles } from './cloud-bundles.ts';
import { type Proposals, planInstallation, type StoredProposal } from './proposals.ts';

/**
 * What the routes need from the rest of the backend. The two functions are passed in because they
 * act on a Space and on running servers, which the routes don't manage themselves.
 */
interface InstallPlaces {
  proposals: Proposals;
  configurations: Configurations;
  assets: ProfileAssets;
  secrets: Secrets;
  serverUrl: string | null;
  /** Applies the profile's permissions and versioning to the Space, and returns the result. */
  applyProfile(
    spaceId: string,
    user: User,
    document: WorkspaceConfiguration,
  ): Promise<WorkspaceConfiguration>;
  /** Ends these MCP servers of the account. The next task starts them again. */
  endServers(account: AccountId, names: string[]): void;
}

const PROPOSALS = '/workspace-bundles/install-proposals';
/**
 * States in which bindings and values may be changed. It includes materialized, so a folder or a
 * secret can still be replaced after the installation, but neither proposed nor materializing:
 * nothing can be bound before the user's approval or while files are being installed.
 */
const OPEN = ['approved', 'needs_attention', 'materialized'] as const;

/**
 * Installs published profiles in Spaces on this computer, asking the user for approval at each
 * step.
 */
export function installRoutes(places: InstallPlaces): BackendRoutes {
  const { proposals, configurations, assets, secrets, serverUrl } = places;

  /** Checks the digests, so that only what was published gets installed. */
  async function fetchBundle(coordinate: Coordinate, authorization: string | null) {
    // The manifest is checked before its digest is taken, and the digest is that of the checked
    // result. Files are fetched one after another, so a bad digest or too large a total ends the
    // work before the next download.
    const cloud = openCloudBundles(serverUrl, authorization);
    const revision = await cloud.published(coordinate);
    const manifest = checkConfiguration(revision.manifest);
    if (digestOfRecord(manifest) !== revision.manifest_digest) {
      throw new Refused(
        409,
        say('The profile of this bundle was changed on its way. Nothing was installed.'),
      );
    }
    const files = new Map<string, AssetFile>();
    let size = 0;
    for (const { id, logical_path, content_digest, executable } of revision.assets) {
      const content = await cloud.download(coordinate, id);
      size += content.length;
      if (sha256(content) !== content_digest) {
        throw new Refused(
          409,
          say('{path} was changed on its way. Nothing was installed.', { path: logical_path }),
        );
      }
      // The total counts, not the single file: with a limit of 10, files of 6 and 5 are refused at
      // the second, while 6 and 4 pass.
      if (size > LARGEST_BUNDLE) throw new Refused(413, say('This bundle is too large'));
      // The key is the path as checkAssetPath returns it. The proposal stores its paths in the
      // same form, so materialize finds each file again.
      files.set(checkAssetPath(logical_path), { content, isExecutable: executable });
    }
    return { revision, manifest, files, size };
  }

  // Downloads the bundle and records it as proposed. The Space itself isn't touched here; its id
  // is merely noted for later.
  async function start(
    given: { proposal_id: string; request_id: string; space_id: string },
    coordinate: Coordinate,
    authorization: string | null,
  ): Promise<StoredProposal> {
    const { revision, manifest, files, size } = await fetchBundle(coordinate, authorization);
    // Lets readDestination look into the files just downloaded, before they are stored anywhere. A
    // reference that matches no file gives null.
    const readAsset = async (reference: string) =>
      files.get(stripBundleScheme(reference))?.content ?? null;
    const destinations = await Promise.all(
      manifest.spec.mcpServers.map((server) => readDestination(server, readAsset)),
    );
    const { canConnect } = openCloudBundles(serverUrl, authorization);
    // Several connectors may use the same service, so each is asked about once. The answers keep
    // the order of this list, which missing_services relies on: services a and b with the answers
    // true and false give b as missing.
    const services = [...new Set(manifest.spec.connectors.map(({ connector }) => connector))];
    const connectable = await Promise.all(services.map(canConnect));
    // Another request with the same ids may have created it in the meantime.
    const known = proposals.find(given.proposal_id);
    if (known) return known;
    // The files are accepted before the record is added, so a proposal that can be found has its
    // files in place.
    const draft = await assets.replace(given.proposal_id, files);
    await draft.accept();
    return proposals.add({
      proposal_id: given.proposal_id,
      request_id: given.request_id,
      space_id: given.space_id,
      version: 1,
      revision_id: revision.revision_id,
      state: 'proposed',
      error_code: null,
      install_plan: planInstallation(
        manifest,
        {
          public_coordinate: revision.coordinate,
          asset_count: files.size,
          asset_bytes: size,
        },
        destinations,
      ),
      manifest,
      assets: revision.assets.map(({ logical_path, content_digest, executable }) => ({
        logical_path: checkAssetPath(logical_path),
        content_digest,
        executable,
      })),
      missing_services: services.filter((_, index) => !connectable[index]),
      bindings: [],
      values: [],
      created_at: Date.now(),
    });
  }

  // Moves the prepared files and the profile into the Space. The caller has to run this within
  // whileAtWork, with the state already set to materializing.
  async function materialize(proposal: StoredProposal, user: User): Promise<StoredProposal> {
    const { proposal_id, space_id, manifest, revision_id } = proposal;
    const files = new Map<string, AssetFile>();
    for (const { logical_path, content_digest, executable } of proposal.assets) {
      // Days may lie between the proposal and this step, so the files on disk are compared with
      // the digests stored at the start. What gets installed is thus what the plan was made from.
      const content = await assets.readPrepared(proposal_id, logical_path);
      if (!content || sha256(content) !== content_digest) {
        throw new Refused(
          409,
          say('{path} was changed on this computer. Install the bundle anew.', {
            path: logical_path,
          }),
        );
      }
      files.set(logical_path, { content, isExecutable: executable });
    }
    // The draft is accepted after the profile has been applied. If applyProfile throws, the draft
    // is discarded and the new files don't take effect. The configuration comes last, since it
    // refers to those files.
    const draft = await assets.replace(space_id, files);
    try {
      // The installed profile starts its own history.
      const document = { ...manifest, metadata: { ...manifest.metadata, revision: 1 } };
      const applied = await places.applyProfile(space_id, user, document);
      await draft.accept();
      configurations.install(space_id, applied, revision_id);
    } finally {
      // This runs after a success as well, when the draft has already been accepted.
      await draft.discard();
    }
    // The record is read again because its version may have risen during the waits above, for
    // example through keepKnownAddress. The id is still marked as active, so this read doesn't
    // take the installation for an interrupted one.
    const installed = proposals.change(proposals.get(proposal_id), { state: 'materialized' });
    // The Space now has its own copy.
    await assets.remove(proposal_id).catch(console.error);
    return installed;
  }

  return {
    [`POST ${PROPOSALS}` as const]: async ({ body, request }) => {
      const proposal_id = requiredText(body, 'proposal_id');
      const request_id = requiredText(body, 'request_id');
      // The caller chooses both ids. The same pair again returns the stored proposal without a new
      // download, whereas a known proposal_id with another request_id is a conflict.
      const known = proposals.find(proposal_id);
      if (known && known.request_id !== request_id) {
        throw new Refused(409, 'Another installation has this id');
      }
      const space_id = requiredText(body, 'space_id');
      const coordinate = {
        publisher: requiredText(body, 'publisher_namespace'),
        slug: requiredText(body, 'slug'),
        version: Number(body.version),
      };
      const authorization = request.headers.get('authorization');
      return proposals.view(
        known ?? (await start({ proposal_id, request_id, space_id }, coordinate, authorization)),
      );
    },
    [`GET ${PROPOSALS}/{proposalId}` as const]: ({ parameters }) =>
      proposals.view(proposals.get(parameters.proposalId)),
    [`POST ${PROPOSALS}/{proposalId}/decision` as const]: ({ parameters, body }) => {
      const proposal = proposals.expect(parameters.proposalId, body.expected_version, 'proposed');
      // Anything but a literal true rejects. Either way the proposal leaves the proposed state, so
      // a second decision is refused.
      const state = body.approved === true ? 'approved' : 'rejected';
      return proposals.view(proposals.change(proposal, { state }));
    },
    [`POST ${PROPOSALS}/{proposalId}/connector-bindings` as const]: ({ parameters, body }) => {
      const proposal = proposals.expect(parameters.proposalId, body.expected_version, ...OPEN);
      const slot_id = requiredText(body, 'slot_id');
      requireSlot(
        proposal.install_plan.connector_slots.map((slot) => slot.slot_id),
        slot_id,
      );
      const connection_id = requiredText(body, 'connection_id');
      return proposals.view(proposals.bind(proposal, { slot_id, connection_id }));
    },
    [`POST ${PROPOSALS}/{proposalId}/local-path-bindings` as const]: async ({
      parameters,
      body,
    }) => {
      const slot_id = requiredText(body, 'slot_id');
      // The folder is looked up first because that takes a wait. From the version check to the
      // stored binding nothing else can run, so no other change gets lost.
      const local_path = await findFolder(requiredText(body, 'local_path'));
      const proposal = proposals.expect(parameters.proposalId, body.expected_version, ...OPEN);
      requireSlot(proposal.install_plan.local_path_slots, slot_id);
      return proposals.view(proposals.bind(proposal, { slot_id, local_path }));
    },
    [`POST ${PROPOSALS}/{proposalId}/script-approvals` as const]: ({ parameters, body }) => {
      const proposal = proposals.expect(parameters.proposalId, body.expected_version, ...OPEN);
      const { script_actions, mcp_destinations = [] } = proposal.install_plan;
      const slot_id = requiredText(body, 'action_id');
      requireSlot(script_actions, slot_id);
      // Start actions of MCP servers have a destination, but skill actions have none. For a skill
      // the attestation stays undefined, and the binding alone is the approval.
      const destination = mcp_destinations.find(({ mcp_id }) => mcpStartAction(mcp_id) === slot_id);
      if (destination && !isApprovable(destination)) {
        throw new Refused(
          409,
          say("{name} can't be started, so it can't be approved", { name: destination.mcp_id }),
        );
      }
      // Stores which destination the user saw, so the approval can be told apart from one for a
      // changed server.
      const attestation = destination?.attestation_digest;
      return proposals.view(proposals.bind(proposal, { slot_id, attestation }));
    },
    [`PUT ${PROPOSALS}/{proposalId}/local-values` as const]: async ({
      caller,
      parameters,
      body,
    }) => {
      const { proposalId } = parameters;
      const request = requiredText(body, 'client_request_id');
      const current = proposals.get(proposalId);
      // This comes before the version check on purpose: the first attempt has raised the version,
      // so a repeated request would otherwise be refused as outdated.
      if (current.value_request === request) return proposals.view(current);
      // The result isn't used. This refuses an outdated request early, before the secret store is
      // asked, and the same check follows again after the waits.
      proposals.expect(proposalId, body.expected_version, ...OPEN);
      const known = (await proposals.view(current)).value_requirements;
      const added = body.bindings.map(({ expected_binding_version, ...binding }) => {
        const requirement = known.find((one) => one.requirement_key === binding.requirement_key);
        if (!requirement) throw new Refused(422, 'The bundle asks for no such value');
        // Each value has its own version, apart from that of the proposal. A value not yet bound
        // counts as 0, so the first binding gets 1; replacing it requires an expected version of 1
        // and gives 2.
        const version = requirement.binding_version ?? 0;
        if (version !== (expected_binding_version ?? 0)) {
          throw new Refused(409, say('This value was changed meanwhile. Look at it again.'));
        }
        return { ...binding, version: version + 1 };
      });
      // All new values are checked before any is stored, so one missing secret leaves the proposal
      // as it was.
      for (const value of added) {
        if (await secrets.isAvailable(proposals.placeOf(current, value))) continue;
        throw new Refused(409, say("The value can't be found in this computer's secret store"));
      }
      // Other values may have been bound while this request waited for the vault.
      const proposal = proposals.expect(proposalId, body.expected_version, ...OPEN);
      const isReplaced = ({ requirement_key }: { requirement_key: string }) =>
        added.some((value) => value.requirement_key === requirement_key);
      // The references of the replaced values go back to the caller as cleanup_secret_refs.
      // Nothing is deleted from the secret store here.
      const replaced = proposal.values.filter(isReplaced).map(({ secret_ref }) => secret_ref);
      const kept = proposal.values.filter((value) => !isReplaced(value));
      const values = [...kept, ...added];
      // Servers that are running still have the old values, so they are ended for the new ones to
      // be picked up.
      places.endServers(
        caller,
        proposal.manifest.spec.mcpServers.map(({ id }) => id),
      );
      return proposals.view(
        proposals.change(proposal, { values, value_request: request }),
        replaced,
      );
    },
    [`POST ${PROPOSALS}/{proposalId}/materialize` as const]: async ({ parameters, body }) => {
      const { proposalId } = parameters;
      const current = proposals.get(proposalId);
      // The page repeats the request when it got no answer.
      if (current.state === 'materialized') return proposals.view(current);
      // The state of the secrets is looked up anew, so one that was removed since it was bound
      // blocks the installation here.
      const { missing_requirements } = (await proposals.view(current)).readiness;
      if (missing_requirements.length > 0) {
        throw new Refused(
          409,
          say('Still required: {list}', { list: missing_requirements.join(', ') }),
        );
      }
      const user = userOf(body);
      const states = ['approved', 'needs_attention'] as const;
      const proposal = proposals.expect(proposalId, body.expected_version, ...states);
      // The id has to be active before materializing is stored, or the next read would set the
      // proposal to needs_attention.
      return proposals.whileAtWork(proposalId, async () => {
        const begun = proposals.change(proposal, { state: 'materializing' });
        try {
          return await proposals.view(await materialize(begun, user));
        } catch (error) {
          // This state is among those accepted above, so the user can try again after a failure.
          // The version has risen by then, so the page needs the new one.
          proposals.change(begun, { state: 'needs_attention' });
          throw error;
        }
      });
    },
  };
}

/**
 * Keeps bindings to slots that the plan names. A stray one would be stored without ever meeting a
 * requirement.
 */
function requireSlot(slots: string[], asked: string): void {
  if (!slots.includes(asked)) throw new Refused(422, `The bundle doesn't ask for ${asked}`);
}
