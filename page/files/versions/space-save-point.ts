/*
 * Keeps the version status of one Space in a store, with the actions that load it, turn versions
 * on and save. A save fetches a fresh status, goes over to enabling if versions are off, and
 * otherwise sends the pending changes with the digest of the repository state it has just seen.
 * Numbered loads keep an older answer out of the store, and flags stop a second save or enabling
 * from starting while one is under way. Failures are shown as toasts.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { GitStatus } from '#api/git.ts';
import type { User } from '#api/user.ts';
import { actorIdOf } from '#page/foundation/account/current-user.ts';
import { uniqueId } from '#page/foundation/ids.ts';
import { RequestError, reasonOf } from '#page/foundation/requests/service-response.ts';
import {
  bootstrapSpaceGit,
  createSavePoint,
  fetchSpaceGitStatus,
} from '#page/foundation/spaces/space-git.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';

/** Of files that couldn't be saved. */
const MOST_NAMES = 5;

interface VersionedSpace {
  id: string;
  /** Quelix made its folder. */
  isFolderOurs: boolean;
}

interface WorkspaceSavePointState {
  spaceId: string;
  user: User;
  /** Null until it is known. */
  status: GitStatus | null;
  loading: boolean;
  saving: boolean;
  /** The user is asked whether a repository may be created. */
  enableConfirmOpen: boolean;
}

interface WorkspaceSavePointActions {
  loadStatus(): Promise<GitStatus | null>;
  /** `allowInit` only after the user agreed to a new repository. */
  enable(allowInit: boolean): Promise<void>;
  /** Asks the user first where that is needed. */
  requestEnable(): Promise<void>;
  save(): Promise<void>;
  setEnableConfirmOpen(open: boolean): void;
}

export type WorkspaceSavePoint = StoreApi<WorkspaceSavePointState & WorkspaceSavePointActions>;

/**
 * Keeps versions of one Space's files. Each Space has its own, so that no late answer is taken for
 * another Space's.
 */
export function createWorkspaceSavePoint(space: VersionedSpace, user: User): WorkspaceSavePoint {
  return createStore((set, get) => {
    // Number of the latest load. An answer is stored only if its load still has this number.
    let loads = 0;
    // Blocks a second `enable`, and keeps `loading` true when the status load inside it ends.
    let isEnabling = false;

    async function loadStatus(): Promise<GitStatus | null> {
      const load = ++loads;
      set({ loading: true });
      // A failed load gives null instead of rejecting, so callers needn't catch it.
      const status = await fetchSpaceGitStatus(space.id, user).catch((error) => {
        console.warn('[WorkspaceSavePoint] Failed to load version status:', error);
        return null;
      });
      // A later question has the newer answer.
      if (load === loads) set({ status, loading: isEnabling });
      // The caller gets the answer to its own question, even if a later load kept it out of the
      // store.
      return status;
    }

    async function enable(allowInit: boolean): Promise<void> {
      if (isEnabling) return;
      isEnabling = true;
      set({ loading: true });
      try {
        await bootstrapSpaceGit(space.id, user, allowInit, space.isFolderOurs);
        const status = await loadStatus();
        if (status?.enabled === false)
          toast.error(translate('layout.workspace-version-enable-failed'));
        else toast.success(translate('layout.workspace-version-enabled'));
      } catch (error) {
        console.warn('[WorkspaceSavePoint] Failed to enable version history:', error);
        // Such as that Git isn't installed.
        const description = reasonOf(error, '');
        toast.error(translate('layout.workspace-version-enable-failed'), { description });
      } finally {
        // Cleared on failure too, or versions could not be turned on again from this store.
        isEnabling = false;
        set({ loading: false });
      }
    }

    async function requestEnable(): Promise<void> {
      // Reads the stored status, so whoever calls this must have put a current one there first, as
      // `save` does.
      if (get().status?.consent_required) set({ enableConfirmOpen: true });
      else await enable(false);
    }

    async function save(): Promise<void> {
      if (get().saving) return;
      // Set before the first `await`, so a second call made right after this one already sees it.
      set({ saving: true });
      try {
        // Not `loadStatus`, which would turn a failure into null: here it has to reach the
        // `catch`.
        const status = await fetchSpaceGitStatus(space.id, user);
        set({ status });
        // The `await` keeps `saving` true until enabling has ended, because `finally` would
        // otherwise run at once. Nothing is saved in this call.
        if (!status.enabled) return await requestEnable();
        if (needsAttention(status)) {
          toast.warning(translate('layout.workspace-version-needs-attention'));
          return;
        }
        if (!status.pending_managed_paths?.length) {
          toast.info(translate('layout.workspace-save-point-no-changes'));
          return;
        }
        const digest = status.diagnostics.repo_state?.digest;
        // The save must name the state it builds on. Without a digest nothing is sent and the
        // general failure notice appears.
        if (!digest) throw new Error('The state of the repository is unknown');
        const { paths, left_out: leftOut = [] } = await createSavePoint(space.id, user, {
          operationRequestId: `user-save-${uniqueId()}`,
          expectedRepoStateDigest: digest,
          actorId: actorIdOf(user),
        });
        if (paths.length > 0) {
          toast.success(translate('layout.workspace-save-point-saved', { count: paths.length }));
        }
        // Both notices can appear after one save, when some files were saved and others left out.
        if (leftOut.length > 0) {
          const shown = leftOut.slice(0, MOST_NAMES).join(', ');
          // Seven files left out give the first five names and `, …`; five or fewer are all named.
          const files = leftOut.length > MOST_NAMES ? `${shown}, …` : shown;
          toast.warning(translate('layout.workspace-save-point-left-out', { files }));
        }
        // The saved paths are no longer pending, so the count in the menu needs a new status.
        await loadStatus();
      } catch (error) {
        console.warn('[WorkspaceSavePoint] Failed to save progress:', error);
        // Such as that the disk is full.
        const description = error instanceof RequestError ? reasonOf(error, '') : '';
        toast.error(translate('layout.workspace-save-point-failed'), { description });
        await loadStatus();
      } finally {
        set({ saving: false });
      }
    }

    return {
      spaceId: space.id,
      user,
      status: null,
      loading: false,
      saving: false,
      enableConfirmOpen: false,
      loadStatus,
      enable,
      requestEnable,
      save,
      setEnableConfirmOpen: (enableConfirmOpen) => set({ enableConfirmOpen }),
    };
  });
}

/** Whether something must be fixed before versions can be saved, such as an unfinished merge. */
export function needsAttention({ enabled, state, diagnostics }: GitStatus): boolean {
  // Off with the state `off` gives false, while on with `merging` gives true. A missing health
  // report doesn't count as damage.
  return enabled && (state !== 'ready' || diagnostics?.healthy === false);
}
