/*
 * Loads the history of a Space for the dialog and finds session names for its branches. Opening
 * the dialog, or the end of a save while it is open, starts a load, and `load` is also returned so
 * that a caller can start one. Loads are numbered, so an older answer doesn't replace a newer one.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type { GitBranch, GitHistory } from '#api/git.ts';
import type { User } from '#api/user.ts';
import { fetchSpaceGitHistory } from '#page/foundation/spaces/space-git.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { listVisibleSpaceProjects } from '#page/foundation/spaces/visible-projects.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';

/**
 * The history of a Space, loaded each time the dialog opens. What is being saved is waited for, so that it
 * is never missing.
 */
export function useVersionHistory(spaceId: string, user: User, isOpen: boolean, isSaving: boolean) {
  const [history, setHistory] = useState<GitHistory | null>(null);
  const [loading, setLoading] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const loads = useRef(0);

  const load = useCallback(async () => {
    const number = ++loads.current;
    setLoading(true);
    try {
      const answer = await fetchSpaceGitHistory(spaceId, user);
      if (number !== loads.current) return;
      setHistory(answer);
      setHasFailed(false);
    } catch (error) {
      setHasFailed(true);
      console.warn('[WorkspaceVersionHistory] Failed to load history:', error);
      toast.error(translate('layout.workspace-version-history-load-failed'));
    } finally {
      // An older load must not end the loading state while a newer one is still waiting.
      if (number === loads.current) setLoading(false);
    }
  }, [spaceId, user]);

  useEffect(() => {
    // `isSaving` is a dependency, so the load that was held back starts when the save ends.
    if (isOpen && !isSaving) void load();
  }, [isOpen, isSaving, load]);
  return { history, loading: loading || isSaving, hasFailed, load };
}

/** Returns a function that finds the name of the session that a branch belongs to. */
export function useSessionNames(spaceId: string, projectVersions: GitBranch[]) {
  const projects = useSpaceStore((state) =>
    listVisibleSpaceProjects(state.projectsBySpaceId, spaceId),
  );
  const names = new Map(projects.map(({ id, name }) => [id, name]));
  // Lets a branch without a known project take the name of a project version at the same commit.
  // If two project versions share a commit, the later one in the list counts.
  const namesByCommit = new Map(
    projectVersions.map(({ oid, project_id }) => [oid, names.get(project_id ?? '')]),
  );
  return ({ project_id, oid }: GitBranch) => names.get(project_id ?? '') ?? namesByCommit.get(oid);
}
