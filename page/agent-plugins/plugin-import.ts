/*
 * Takes an agent plugin from a folder or archive on this computer, through inspection by the local
 * backend, to a conversion into a Space's draft configuration. A vanilla store holds what a screen
 * can show, while `intent` and `generation` stay in the closure and decide about retries and late
 * answers. The calls go in order: `choose`, `setReviewed`, then `convert`, which returns silently
 * while something it needs is lacking. If the target already has content, the first `convert` ends
 * after filling `replaced`, and a second one is needed after `allowReplacement`.
 */
import { createStore } from 'zustand/vanilla';
import type { AgentPluginConversion, AgentPluginReview } from '#api/agent-plugins.ts';
import type { DesktopApi } from '#bridge/contract.ts';
import { actorIdOf, currentUser } from '#page/foundation/account/current-user.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { localPost } from '#page/foundation/requests/local-backend.ts';
import { RequestError, reasonOf } from '#page/foundation/requests/service-response.ts';
import { listActiveSpaces } from '#page/foundation/spaces/listed-spaces.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { scratchSpaceWorkspace } from '#page/foundation/spaces/working-folder.ts';
import { fetchWorkspaceConfiguration } from '#page/foundation/spaces/workspace-configuration.ts';
import { translate } from '#page/foundation/texts/translation.ts';

/** Where the plugin goes: into a Space of the user's, or into one that is made for it. */
export type PluginTargetMode = 'existing' | 'create-space';

interface PluginSource {
  path: string;
  name: string;
  kind: 'directory' | 'archive';
}

/** Stays the same for all attempts with one target, so that the backend converts only once. */
interface ConvertIntent {
  clientRequestId: string;
  targetSpaceId: string;
  /**
   * The draft's version when it was read, sent along so that a draft changed since then leads to a
   * conflict instead of being overwritten.
   */
  expectedVersion: number;
}

interface ImportState {
  source: PluginSource | null;
  review: AgentPluginReview | null;
  conversion: AgentPluginConversion | null;
  /**
   * Null while nothing is chosen. With `create-space` the id is filled in by `convert`, once the
   * Space exists.
   */
  targetSpaceId: string | null;
  newSpaceName: string;
  /**
   * A new plugin resets this, a new target does not, since the review describes the plugin alone.
   */
  isReviewed: boolean;
  isReplacementAllowed: boolean;
  /** What the conversion would replace. */
  replaced: { name: string; version: number } | null;
  /**
   * Also serves as a lock: `choose` and `convert` both return while it is set, so they never
   * overlap.
   */
  busy: 'inspect' | 'convert' | null;
  error: string;
}

interface ImportOptions {
  mode: PluginTargetMode;
  initialTargetSpaceId?: string | null;
  desktopApi: DesktopApi | undefined;
}

export type PluginImport = ReturnType<typeof createPluginImport>;

/** From the choice of an agent plugin to the draft of a Space's profile. */
export function createPluginImport({ mode, initialTargetSpaceId, desktopApi }: ImportOptions) {
  const store = createStore<ImportState>(() => ({
    source: null,
    review: null,
    conversion: null,
    targetSpaceId: mode === 'existing' ? firstTarget(initialTargetSpaceId) : null,
    newSpaceName: '',
    isReviewed: false,
    isReplacementAllowed: false,
    replaced: null,
    busy: null,
    error: '',
  }));
  const { getState, setState } = store;
  let intent: ConvertIntent | null = null;
  /** Increases with each new plugin or target, so that late answers for the previous one are dropped. */
  let generation = 0;

  // The permission goes together with the intent, because it was given for the content of one
  // target at one version. The next `convert` then reads the draft anew and gets a new request id.
  function forgetIntent(): void {
    intent = null;
    setState({ replaced: null, isReplacementAllowed: false });
  }
  // Without a path, or with undefined, the path of the current source is the one hidden.
  const showError = (message: string, path = getState().source?.path) =>
    setState({ error: hideSourcePath(message, path) });
  const showFailure = (error: unknown, path?: string) =>
    showError(reasonOf(error, translate('layout.agent-plugin-import-read-failed')), path);

  async function choose(): Promise<void> {
    setState({ error: '' });
    const user = currentUser();
    if (!user) return showError(translate('layout.agent-plugin-import-sign-in-required'));
    if (!desktopApi) return showError(translate('layout.agent-plugin-import-desktop-required'));
    if (getState().busy) return;
    // Set before the dialog opens, so that a second click cannot open another one.
    setState({ busy: 'inspect' });
    let path: string | undefined;
    try {
      const chosen = await desktopApi.selectAgentPluginSource();
      // Cancelling keeps the previous plugin with its review; the `finally` block still releases
      // the lock.
      if (chosen.canceled) return;
      path = chosen.source_path;
      if (!path) throw new Error(translate('layout.agent-plugin-import-no-source-selected'));
      generation += 1;
      forgetIntent();
      const name = chosen.display_name || translate('layout.agent-plugin-import-selected-source');
      const source = { path, name, kind: chosen.source_kind ?? 'directory' };
      // The old review has to go before the new inspection starts. If that fails, the source stays
      // visible but `convert` refuses to run, as there is no review for it.
      setState({ source, review: null, conversion: null, isReviewed: false });

      const review = await localPost('/workspace-bundles/agent-plugins:inspect', {
        source_path: path,
        ...user,
      });
      // The plugin's name is proposed only while no Space has been made, and replaces what was
      // typed before. A name of blanks is trimmed to nothing and gives way to the default.
      setState({
        review,
        ...(mode === 'create-space' &&
          !getState().targetSpaceId && {
            newSpaceName:
              review.metadata.name?.trim() ||
              translate('layout.agent-plugin-import-default-space-name'),
          }),
      });
    } catch (error) {
      showFailure(error, path);
    } finally {
      setState({ busy: null });
    }
  }

  async function convert(): Promise<void> {
    const { source, review, isReviewed, busy } = getState();
    const user = currentUser();
    if (!source || !review || !isReviewed || busy || !user || !hasTarget()) return;
    setState({ busy: 'convert', error: '' });
    const started = generation;
    try {
      // A Space is made here at most once per target, because a retry finds the id that the next
      // statement stores.
      const target =
        getState().targetSpaceId ?? (await createSpace(getState().newSpaceName.trim()));
      setState({ targetSpaceId: target });
      // A further attempt with the same target skips this block and so repeats the same request id
      // and version.
      if (intent?.targetSpaceId !== target) {
        const draft = await fetchWorkspaceConfiguration(target, user);
        if (generation !== started) return;
        const { version, persisted, base_revision_id, document } = draft;
        const clientRequestId = `agentplugin_${uniqueId()}`;
        intent = { clientRequestId, targetSpaceId: target, expectedVersion: version };
        // A Space with neither has nothing to lose, so its conversion goes on without a question.
        if (persisted || base_revision_id) {
          const name =
            document.metadata.name ||
            getSpaceStore().getSpaceById(target)?.name ||
            translate('layout.agent-plugin-import-selected-workspace');
          setState({ replaced: { name, version } });
        }
      }
      // The user has to allow it first.
      if (getState().replaced && !getState().isReplacementAllowed) return;
      // The digest ties the request to the review that the user confirmed, not just to a path
      // whose content may change.
      const conversion = await localPost('/workspace-bundles/agent-plugins:convert', {
        ...user,
        source_path: source.path,
        expected_review_digest: review.review_digest,
        target_space_id: target,
        expected_target_draft_version: intent.expectedVersion,
        client_request_id: intent.clientRequestId,
        updated_by: actorIdOf(user),
      });
      if (generation === started) setState({ conversion });
    } catch (error) {
      if (generation !== started) return;
      // After a conflict the version is out of date, so the next attempt must start over and ask
      // for permission again. Other failures keep the intent, so that a retry counts as the same
      // request.
      if (isWorkspaceDraftConflict(error)) forgetIntent();
      showFailure(error);
    } finally {
      setState({ busy: null });
    }
  }

  function hasTarget(): boolean {
    const { targetSpaceId, newSpaceName } = getState();
    return targetSpaceId !== null || (mode === 'create-space' && newSpaceName.trim() !== '');
  }

  return {
    store,
    choose,
    convert,
    hasTarget,
    setTarget(targetSpaceId: string | null): void {
      generation += 1;
      forgetIntent();
      setState({ targetSpaceId });
    },
    setNewSpaceName: (newSpaceName: string) => setState({ newSpaceName }),
    setReviewed: (isReviewed: boolean) => setState({ isReviewed }),
    allowReplacement: (isReplacementAllowed: boolean) => setState({ isReplacementAllowed }),
  };
}

function firstTarget(asked: string | null | undefined): string | null {
  // An id that was asked for but is not listed gives null, not a substitute, so the user has to
  // choose. Without one, the active Space is preferred: with a and b listed and b active, the
  // result is b.
  const ids = listActiveSpaces(getSpaceStore()).map(({ id }) => id);
  if (asked) return ids.includes(asked) ? asked : null;
  const { activeSpaceId } = getSpaceStore();
  return ids.find((id) => id === activeSpaceId) ?? ids[0] ?? null;
}

/** A Space without a folder is useless, so it is deleted again. */
async function createSpace(name: string): Promise<string> {
  const { createSpaceOnServer, deleteSpaceOnServer } = getSpaceStore();
  const id = await createSpaceOnServer({
    name,
    sourceType: 'blank',
    setActive: false,
    metadata: { createdFrom: 'agent_plugin_import', autoCreatedPlaceholder: false },
  });
  if (await scratchSpaceWorkspace(id)) return id;
  // A failed deletion is ignored, so that the user still gets the message about the folder.
  await deleteSpaceOnServer(id).catch(() => {});
  throw new Error(translate('layout.agent-plugin-import-workspace-folder-failed'));
}

/**
 * A 409 without a code counts as a draft conflict too; one with a different code does not.
 */
function isWorkspaceDraftConflict(error: unknown): boolean {
  if (!(error instanceof RequestError) || error.status !== 409) return false;
  const { data } = error.response as { data?: { detail?: { code?: string } } };
  const code = data?.detail?.code;
  return !code || code === 'workspace_configuration_changed';
}

/** Messages of the backend name the place on this computer. */
function hideSourcePath(message: string, path: string | undefined): string {
  // Splitting at an empty path would put the replacement between all characters.
  if (!path) return message;
  // Split and join replace each occurrence and take the path literally, where a regular expression
  // would trip over backslashes and dots.
  return message
    .split(path)
    .join(translate('layout.agent-plugin-import-selected-source-lowercase'));
}
