/*
 * Drives the installation of a bundle around one zustand store that the views read. A handle is
 * parsed and its published revision fetched, a Space is prepared and a proposal posted; from then
 * on, changes name the proposal's version and the answered view goes back into the store. The
 * operations pass through run, which tracks busy keys, records failures and remembers what a retry
 * should repeat. A shared generation counter lets late answers be dropped after the user starts
 * over. Records kept per actor let open continue where the last dialog stopped.
 */
import { createStore } from 'zustand/vanilla';
import type { InstallProposalView, ValueRequirement } from '#api/bundle-installs.ts';
import type { GatewayProvider } from '#api/connector-gateway.ts';
import { createTurns } from '#api/turns.ts';
import type { CatalogRevision } from '#api/workspace-bundles.ts';
import type { DesktopApi } from '#bridge/contract.ts';
import { fetchConnectedGatewayProviders } from '#page/connectors/index.ts';
import { actorIdOf, currentUser } from '#page/foundation/account/current-user.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { localGet, localPost, localPut } from '#page/foundation/requests/local-backend.ts';
import { at } from '#page/foundation/requests/paths.ts';
import { noticePermissionChange } from '#page/foundation/spaces/permission-profile.ts';
import { TranslatedError, translate } from '#page/foundation/texts/translation.ts';
import { accountScopeDigest } from './account-scope.ts';
import {
  type BundleCoordinate,
  fetchPublishedRevision,
  parseBundleCoordinate,
} from './bundle-coordinate.ts';
import {
  clearInstallSeed,
  type InstallSeed,
  readActiveInstall,
  readInstallSeed,
  writeActiveInstall,
} from './install-records.ts';
import { discardSpace, prepareSpace } from './install-space.ts';

/**
 * The values are also the keys of the table in retry, so each must name an operation that works
 * without arguments.
 */
type RetryAction = 'review' | 'resume' | 'start' | 'materialize';

interface InstallState {
  /** As typed. */
  handle: string;
  coordinate: BundleCoordinate | null;
  /**
   * Stays null when an installation is resumed in a fresh store, since resume loads a view and no
   * revision.
   */
  revision: CatalogRevision | null;
  view: InstallProposalView | null;
  /** The services that the user has connected. */
  providers: GatewayProvider[];
  /** The keys of all requests in progress. */
  busy: ReadonlySet<string>;
  /** What failed last. Its text is made when it is shown. */
  error: unknown;
  /**
   * Replaced when work with a retry option fails and cleared when such work succeeds. Work without
   * one, such as binding a folder, leaves it as it is.
   */
  retryAction: RetryAction | null;
  /** Set once an attempt has created its Space. */
  seed: InstallSeed | null;
}

interface InstallOptions {
  initialHandle?: string;
  initialProposalId?: string;
  /**
   * The host may lack some of these methods, so each is checked before it is called.
   */
  desktopApi: Partial<DesktopApi> | undefined;
}

const PROPOSALS = '/workspace-bundles/install-proposals';

export type BundleInstall = ReturnType<typeof createBundleInstall>;

/**
 * Installs a bundle in a new Space, starting from its handle. The backend stores the progress, so the
 * installation continues after the dialog was closed.
 */
export function createBundleInstall({
  initialHandle = '',
  initialProposalId = '',
  desktopApi,
}: InstallOptions) {
  const store = createStore<InstallState>(() => ({
    handle: initialHandle,
    coordinate: null,
    revision: null,
    view: null,
    providers: [],
    busy: new Set(),
    error: null,
    retryAction: null,
    seed: null,
  }));
  const { getState, setState } = store;
  const user = currentUser();
  // Read once, so the installer stays tied to the account of that moment. With an empty actor,
  // start, change and saveLocalValue send nothing.
  const actor = user ? actorIdOf(user) : '';
  /** Increases when the user starts over, so that late answers about the last bundle are ignored. */
  let generation = 0;
  // What refresh asks for while the store holds no view, as on the first resume.
  let lastProposalId = initialProposalId;

  const complain = (text: () => string) => setState({ error: new TranslatedError(text) });

  function markBusy(key: string, isBusy: boolean): void {
    // Copied instead of changed in place, so that states already handed out keep their content.
    const busy = new Set(getState().busy);
    if (isBusy) busy.add(key);
    else busy.delete(key);
    setState({ busy });
  }

  interface Work {
    /** What the button "Retry" does after a failure. */
    retry?: RetryAction;
    /** Brings the state of the installation up to date after a failure. */
    reloads?: boolean;
    /** Waits for the changes before it, because each names the version that the last one led to. */
    inTurn?: boolean;
  }
  const CHANGE: Work = { reloads: true, inTurn: true };
  // One queue for all slots: their busy keys differ, but they share the version of one proposal.
  const inTurn = createTurns();

  /** Resolves to whether the work succeeded. Does nothing while work with the same key is in progress. */
  async function run(key: string, work: () => Promise<void>, options: Work = {}): Promise<boolean> {
    // Checked and marked without an await in between, so a double click can't start the same work
    // twice. Queued work counts as busy from the start.
    if (getState().busy.has(key)) return false;
    markBusy(key, true);
    setState({ error: null });
    // The key is released after tryTo has finished its reload, so the button stays busy until the
    // fresh view had its chance to arrive.
    const attempt = () => tryTo(work, options).finally(() => markBusy(key, false));
    // Queued work is called when its turn comes, so change reads the version that the previous
    // answer left. If two folders are chosen at version 4 and the first answer brings 5, the
    // second request names 5.
    return options.inTurn ? inTurn(attempt) : attempt();
  }

  // Turns a rejection into state and false, so callers of run needn't catch anything.
  async function tryTo(work: () => Promise<void>, options: Work): Promise<boolean> {
    const started = generation;
    try {
      await work();
      if (options.retry && generation === started) setState({ retryAction: null });
      return true;
    } catch (error) {
      // A failure of the abandoned bundle must not appear under the next one.
      if (generation !== started) return false;
      setState({ error, ...(options.retry && { retryAction: options.retry }) });
      // A failure of the reload itself is dropped, so the first error stays in view.
      if (options.reloads) await refresh().catch(() => {});
      return false;
    }
  }

  // Callers pass the generation they read before their request. Reading it here instead would
  // compare it with itself.
  function show(view: InstallProposalView, started: number): void {
    if (generation !== started) return;
    // Versions are compared within one proposal. With version 7 shown, a late answer with 6 is
    // dropped, while another 7 replaces the view.
    const known = getState().view;
    // Answers may arrive out of order; the newest version counts.
    const isOlder =
      known?.proposal.proposal_id === view.proposal.proposal_id &&
      known.proposal.version > view.proposal.version;
    if (isOlder) return;
    // True on the step into setup, for example from "proposed" to "approved" or from no view at
    // all. Going from "approved" to "needs_attention" doesn't load the providers again.
    const isOpened = isOpenForSetup(view) && !(known && isOpenForSetup(known));
    setState({ view });
    if (isOpened) void loadProviders();
  }

  async function loadProviders(): Promise<void> {
    // A failed request gives an empty list, and bindConnection then asks the user to connect the
    // service first.
    const providers = await fetchConnectedGatewayProviders().catch(() => []);
    setState({ providers });
  }

  // Null means that no proposal is known; a failed request rejects. The view is returned even if
  // show dropped it as outdated.
  async function refresh(): Promise<InstallProposalView | null> {
    const proposalId = getState().view?.proposal.proposal_id ?? lastProposalId;
    if (!proposalId) return null;
    const started = generation;
    const view = await localGet(at(`${PROPOSALS}/{proposalId}`, { proposalId }));
    show(view, started);
    return view;
  }

  async function review(text = getState().handle): Promise<void> {
    const coordinate = parseBundleCoordinate(text);
    if (!coordinate) {
      complain(() => translate('layout.workspace-bundle-use-published-handle'));
      // Repeating the same unreadable text can't help, so no retry is offered.
      setState({ retryAction: null });
      return;
    }
    const started = generation;
    const { handle } = getState();
    const fetchRevision = async () => {
      const revision = await fetchPublishedRevision(coordinate);
      // The user may be writing another handle by now.
      if (generation !== started || getState().handle !== handle) return;
      // A seed from an earlier attempt at this handle lets importAnother find the Space to
      // discard, even without a proposal.
      const seed = readInstallSeed(actor, coordinate.coordinate);
      setState({ coordinate, revision, seed });
      writeActiveInstall(actor, { proposalId: '', handle: coordinate.coordinate });
    };
    await run('review', fetchRevision, { retry: 'review' });
  }

  async function resume(proposalId = lastProposalId): Promise<void> {
    // Set before the request, because refresh falls back to it and a retry calls resume without an
    // argument.
    lastProposalId = proposalId;
    const load = async () => {
      const view = await refresh();
      if (!view) return;
      // importAnother needs the coordinate to clear the seed, and no review has set it on this
      // path.
      const coordinate = parseBundleCoordinate(view.proposal.install_plan.public_coordinate);
      setState({ coordinate });
    };
    await run('resume', load, { retry: 'resume' });
  }

  async function start(): Promise<void> {
    const { revision, coordinate } = getState();
    // Needs a finished review and a signed-in user; otherwise nothing happens.
    if (!revision || !coordinate || !actor) return;
    const started = generation;
    const prepareAndStart = async () => {
      setState({ seed: null });
      const seed = await prepareSpace(actor, revision);
      if (generation === started) setState({ seed });
      const view = await localPost(PROPOSALS, {
        proposal_id: seed.proposalId,
        request_id: seed.requestId,
        space_id: seed.spaceId,
        publisher_namespace: coordinate.publisher,
        slug: coordinate.slug,
        version: coordinate.version,
        config_placement: 'sidecar',
      });
      // A failed post doesn't get here, so the stored ids remain for the next attempt. It comes
      // before the generation check because the proposal now exists, whatever the user is looking
      // at.
      clearInstallSeed(actor, coordinate.coordinate);
      if (generation !== started) return;
      lastProposalId = view.proposal.proposal_id;
      writeActiveInstall(actor, { proposalId: lastProposalId, handle: coordinate.coordinate });
      show(view, started);
    };
    await run('start', prepareAndStart, { retry: 'start' });
  }

  // Each value is the last segment of the request's path.
  type Change = 'decision' | 'connector-bindings' | 'local-path-bindings' | 'script-approvals';

  /** Sends a change of the installation as the user sees it now. */
  async function change(action: Change | 'materialize', more: object): Promise<void> {
    const { view } = getState();
    if (!view || !actor) return;
    const started = generation;
    const { proposal_id: proposalId, version: expected_version } = view.proposal;
    const path = at(`${PROPOSALS}/{proposalId}/${action}`, { proposalId });
    // The cast turns off type checking of the body, which differs by action, so a misspelled field
    // in more isn't caught when compiling. Being spread last, more wins over a shared field of the
    // same name.
    const body = { expected_version, actor_id: actor, ...more } as never;
    show(await localPost(path, body), started);
  }

  async function materialize(): Promise<void> {
    if (!user) return;
    const install = () => change('materialize', { ...user, allow_content_repository_init: false });
    await run('materialize', install, { ...CHANGE, retry: 'materialize' });
    // Read again, because the answer or the reload may have replaced the view. This runs after a
    // failure too, since run resolves either way.
    const { view } = getState();
    if (view) noticePermissionChange(view.proposal.space_id);
  }

  /** Stores the value in the host's vault. The backend only gets a reference to it. */
  async function saveLocalValue(requirement: ValueRequirement, value: string): Promise<boolean> {
    // Works in two steps: the vault returns a secret_ref, then the backend binds it to the
    // requirement. If the second step fails, the new entry is deleted unless it may be in use.
    const { view } = getState();
    const { workspaceSecretPut, workspaceSecretDelete } = desktopApi ?? {};
    if (!view || !workspaceSecretPut || !actor) {
      complain(() => translate('layout.workspace-bundle-secure-storage-unavailable'));
      return false;
    }
    const { proposal_id: proposalId, space_id, revision_id } = view.proposal;
    const { requirement_key, requirement_kind, binding_version } = requirement;
    const started = generation;

    const storeAndBind = async () => {
      const account_scope_digest = await accountScopeDigest(actor);
      const scope = { account_scope_digest, space_id, revision_id, slot_id: requirement_key };
      // Swallows failures, so that a cleanup can't turn a completed binding into an error. Without
      // a delete method in the host it does nothing.
      const forget = async (secret_ref: string) =>
        workspaceSecretDelete?.({ ...scope, secret_ref }).catch(() => {});
      // Outside the try block, because there is no reference to clean up if storing fails.
      const { secret_ref } = await workspaceSecretPut({ ...scope, value });
      try {
        // A binding version of 0 is sent too; the field is left out just for null and undefined.
        const bound = await localPut(at(`${PROPOSALS}/{proposalId}/local-values`, { proposalId }), {
          client_request_id: `local-value:${proposalId}:${uniqueId()}`,
          // Another value may have been bound since.
          expected_version: getState().view?.proposal.version ?? view.proposal.version,
          actor_id: actor,
          bindings: [
            {
              requirement_key,
              requirement_kind,
              secret_ref,
              account_scope_digest,
              ...(binding_version != null && { expected_binding_version: binding_version }),
            },
          ],
        });
        show(bound, started);
        // Runs after the new value is bound, so the entries named for cleanup last until then.
        await Promise.all((bound.cleanup_secret_refs ?? []).map(forget));
      } catch (error) {
        const fresh = await refresh().catch(() => null);
        const now = fresh?.value_requirements.find(
          (one) =>
            one.requirement_key === requirement_key && one.requirement_kind === requirement_kind,
        );
        // The version must have passed the one the user saw, as from 2 to 3 or from none to 1. A
        // configured requirement still at 2 holds the old value.
        const isBound =
          now?.configured && now.available && (now.binding_version ?? 0) > (binding_version ?? 0);
        // If the backend didn't answer, the value may have been bound.
        const isKnown = fresh !== null || (error as { status?: number }).status !== undefined;
        // Deleting an entry that the backend refers to would leave a binding without its value, so
        // it is kept in doubt. An error with status 409 counts as known even if the refresh
        // failed, and the entry goes.
        if (isKnown && !isBound) await forget(secret_ref);
        throw error;
      }
    };
    // Needs no reloads option, since the catch block above has already refreshed.
    return run(requirement_key, storeAndBind, { inTurn: true });
  }

  // These methods use the variables above and not "this", so they can be passed directly as event
  // handlers.
  return {
    store,
    review,
    resume,
    start,
    materialize,
    saveLocalValue,
    setHandle: (handle: string) => setState({ handle }),

    /** Continues the last installation, unless another one is requested. */
    async open(): Promise<void> {
      if (initialProposalId) return resume(initialProposalId);
      const active = readActiveInstall(actor);
      // The page's address may name the bundle that is already being installed.
      if (initialHandle && active?.handle !== initialHandle.trim()) return review(initialHandle);
      if (!active) return;
      // Set before review starts, because review drops its result if the field changes during the
      // fetch.
      setState({ handle: active.handle });
      if (active.proposalId) await resume(active.proposalId);
      else await review(active.handle);
    },
    async approve(): Promise<void> {
      // A retry loads the proposal instead of approving again, which shows whether the decision
      // has arrived.
      await run('approval', () => change('decision', { approved: true }), { retry: 'resume' });
    },
    async approveAction(action_id: string): Promise<void> {
      await run(action_id, () => change('script-approvals', { action_id }), CHANGE);
    },
    async chooseFolder(slot_id: string): Promise<void> {
      const selectFile = desktopApi?.selectFile;
      if (!selectFile) {
        complain(() => translate('layout.workspace-folder-binding-local-only'));
        return;
      }
      // The picker opens before run, so the queue isn't held up while the user browses. A failed
      // picker ends like a cancelled one, without a message.
      const picked = await selectFile({ properties: ['openDirectory'] }).catch(() => null);
      const local_path = picked?.success ? picked.files[0]?.filePath : undefined;
      if (!local_path) return;
      await run(slot_id, () => change('local-path-bindings', { slot_id, local_path }), CHANGE);
    },
    async bindConnection(slot_id: string, connector_id: string): Promise<void> {
      const provider = findProvider(getState().providers, connector_id);
      // An empty id also falls back to the connection's name, which "??" would not do.
      const connection_id = provider?.connection?.id || provider?.connection?.connectionName;
      if (!connection_id) {
        const name = connector_id;
        complain(() => translate('layout.workspace-bundle-connect-before-binding', { name }));
        return;
      }
      const binding = { slot_id, connector_id, connection_id: String(connection_id) };
      await run(slot_id, () => change('connector-bindings', binding), CHANGE);
    },
    async retry(): Promise<void> {
      // Called without arguments, so review takes the text now in the field and resume the last
      // proposal.
      const again = { review, resume, start, materialize };
      const { retryAction } = getState();
      if (retryAction) await again[retryAction]();
    },
    /** Call this when the user opens the installed Space. */
    finish: () => writeActiveInstall(actor, null),
    importAnother(): void {
      const { view, seed, coordinate } = getState();
      // Without a view, the seed names the Space and the state counts as "proposed", so a Space
      // whose proposal was never made is discarded too.
      const { space_id = seed?.spaceId, state = 'proposed' } = view?.proposal ?? {};
      const isInstalled = state === 'materialized' || state === 'materializing';
      if (coordinate) clearInstallSeed(actor, coordinate.coordinate);
      if (space_id && !isInstalled) void discardSpace(space_id);
      // Requests begun before this line now fail their comparison with started.
      generation += 1;
      lastProposalId = '';
      writeActiveInstall(actor, null);
      const nothing = { coordinate: null, revision: null, view: null, seed: null };
      // The providers stay, as they belong to the user and not to the bundle. Busy keys are
      // removed by the work that set them.
      setState({ handle: '', error: null, retryAction: null, ...nothing });
    },
  };
}

/** Whether the user can enter values, folders, connections and approvals. */
export function isOpenForSetup({ proposal }: InstallProposalView): boolean {
  // "materialized" is included, so setup stays open after the installation; "proposed" and
  // "materializing" are not.
  return ['approved', 'needs_attention', 'materialized'].includes(proposal.state);
}

/** Returns the connected service with this name. */
export function findProvider(
  providers: readonly GatewayProvider[],
  connector: string,
): GatewayProvider | undefined {
  // Ignores case, so "Mail" finds "mail". The first match wins.
  return providers.find(({ service }) => service.toLowerCase() === connector.toLowerCase());
}
