/*
 * Builds the backend requests for the git repository of a Space and for the file changes of a run.
 * Each exported function fills an id into a path, adds the user's fields and renames its own
 * values to the snake_case that the backend takes. Reads go through `localGet` or `localGetBlob`,
 * the rest through `localPost`. Nothing is caught or reshaped here, so callers get what those
 * helpers give.
 */
import type { GitOperation, SavePoint } from '#api/git.ts';
import type { User } from '#api/user.ts';
import { localGet, localGetBlob, localPost } from '../requests/local-backend.ts';
import { at } from '../requests/paths.ts';
import { translate } from '../texts/translation.ts';

export function fetchSpaceGitStatus(spaceId: string, user: User) {
  return localGet(at('/spaces/{spaceId}/git/status', { spaceId }), user);
}

export function bootstrapSpaceGit(
  spaceId: string,
  user: User,
  allowInit: boolean,
  quelixOwnedSpace = false,
) {
  return localPost(at('/spaces/{spaceId}/git/bootstrap', { spaceId }), {
    ...user,
    allow_init: allowInit,
    quelix_owned_space: quelixOwnedSpace,
  });
}

/** `operationRequestId` is new for each operation and stays the same when one is retried. */
export interface NewSavePoint {
  operationRequestId: string;
  expectedRepoStateDigest: SavePoint['expected_repo_state_digest'];
  actorId: string;
  message?: string;
}

/**
 * An empty message counts as none: `||` puts a translated default in its place, so that text
 * follows the language of the page.
 */
export function createSavePoint(spaceId: string, user: User, savePoint: NewSavePoint) {
  return localPost(at('/spaces/{spaceId}/git/save-point', { spaceId }), {
    ...user,
    operation_request_id: savePoint.operationRequestId,
    expected_repo_state_digest: savePoint.expectedRepoStateDigest,
    actor_id: savePoint.actorId,
    message: savePoint.message || translate('layout.workspace-save-progress'),
  });
}

export function fetchSpaceGitHistory(spaceId: string, user: User, limit = 50) {
  const path = at('/spaces/{spaceId}/git/history', { spaceId });
  return localGet(path, { ...user, limit });
}

/**
 * Comes before `runSpaceGitOperation` where the user has to confirm: the digest of this preview
 * goes in there as `confirmedActionDigest`.
 */
export function previewSpaceGitOperation(
  spaceId: string,
  user: User,
  operation: { operationRequestId: string; argv: string[] },
) {
  return localPost(at('/spaces/{spaceId}/git/operations:preview', { spaceId }), {
    ...user,
    operation_request_id: operation.operationRequestId,
    argv: operation.argv,
  });
}

export interface NewGitOperation {
  operationRequestId: string;
  argv: GitOperation['argv'];
  expectedRepoStateDigest?: string | null;
  /** The digest of the preview that the user confirmed. */
  confirmedActionDigest?: string | null;
  actorId: string;
}

/**
 * Absent and empty digests both go out as null. Left undefined, their keys would drop out of the
 * JSON.
 */
export function runSpaceGitOperation(spaceId: string, user: User, operation: NewGitOperation) {
  return localPost(at('/spaces/{spaceId}/git/operations', { spaceId }), {
    ...user,
    operation_request_id: operation.operationRequestId,
    argv: operation.argv,
    expected_repo_state_digest: operation.expectedRepoStateDigest || null,
    confirmed_action_digest: operation.confirmedActionDigest || null,
    actor_id: operation.actorId,
  });
}

/** One file between two commits. */
export interface GitFileVersions {
  path: string;
  baseCommit: string;
  targetCommit: string;
}

/**
 * Names one side only, so showing a file before and after takes two requests.
 */
export interface GitFileVersion extends GitFileVersions {
  side: 'before' | 'after';
}

export function fetchRunChanges(runId: string, spaceId: string, user: User) {
  // The path names only the run, so the Space goes along as a parameter.
  const path = at('/runs/{runId}/git/changes', { runId });
  return localGet(path, { ...user, space_id: spaceId });
}

export function fetchRunChangeContent(
  runId: string,
  spaceId: string,
  user: User,
  file: GitFileVersions,
) {
  const path = at('/runs/{runId}/git/changes/content', { runId });
  return localGet(path, fileParams(spaceId, user, file));
}

export function fetchRunChangeBlob(
  runId: string,
  spaceId: string,
  user: User,
  file: GitFileVersion,
) {
  const path = at('/runs/{runId}/git/changes/blob', { runId });
  return localGetBlob(path, { ...fileParams(spaceId, user, file), side: file.side });
}

/**
 * Shared by text and blob requests, so both name a file alike. The user's fields come first and
 * can't replace the ones below.
 */
function fileParams(spaceId: string, user: User, file: GitFileVersions) {
  return {
    ...user,
    space_id: spaceId,
    path: file.path,
    base_commit: file.baseCommit,
    target_commit: file.targetCommit,
  };
}
